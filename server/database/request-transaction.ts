import { AsyncLocalStorage } from 'node:async_hooks';
import type { Database } from './connect.ts';

interface RequestTransaction {
  /** Null once the transaction has ended: work that outlives it must not use it. */
  tx: Database | null;
  readonly lastSteps: (() => Promise<void>)[];
}

const transactions = new AsyncLocalStorage<RequestTransaction>();

/**
 * Runs `work` in one transaction. Everything that it does through `requestScoped(db)` becomes part of that
 * transaction.
 */
export function runInRequestTransaction<Result>(
  db: Database,
  work: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction((tx) => {
    const transaction: RequestTransaction = { tx, lastSteps: [] };
    return transactions.run(transaction, async () => {
      try {
        const result = await work(tx);
        for (const step of transaction.lastSteps) await step();
        return result;
      } finally {
        transaction.tx = null;
      }
    });
  });
}

export const isInRequestTransaction = (): boolean => Boolean(transactions.getStore()?.tx);

/** Runs `step` at the end of the request's transaction, so that the rows it locks are locked only briefly. */
export function beforeCommit(step: () => Promise<void>): void {
  transactions.getStore()?.lastSteps.push(step);
}

/**
 * The database as routes use it. In a request that runs in one transaction, nested transactions become part
 * of it. An error rolls back all of them, so never catch one and continue.
 */
export function requestScoped(db: Database): Database {
  return new Proxy(db, {
    get(_, name) {
      const tx = transactions.getStore()?.tx;
      if (tx && name === 'transaction') return (work: (tx: Database) => Promise<unknown>) => work(tx);
      const current = tx ?? db;
      const value: unknown = Reflect.get(current, name, current);
      return typeof value === 'function' ? value.bind(current) : value;
    },
  });
}
