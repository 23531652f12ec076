import { AsyncLocalStorage } from 'node:async_hooks';
import type { Database } from './connect.ts';

interface RequestTransaction {
  /** Null once the transaction has ended: work that outlives it must not use it. */
  tx: Database | null;
  readonly lastSteps: (() => Promise<void>)[];
}

const calls = new AsyncLocalStorage<RequestTransaction>();

/**
 * Runs `work` in one transaction. Everything that it does through `requestScoped(db)` becomes part of that
 * transaction.
 */
export function runInRequestTransaction<Result>(
  db: Database,
  work: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction((tx) => {
    const call: RequestTransaction = { tx, lastSteps: [] };
    return calls.run(call, async () => {
      try {
        const result = await work(tx);
        for (const step of call.lastSteps) await step();
        return result;
      } finally {
        call.tx = null;
      }
    });
  });
}

export const isInRequestTransaction = (): boolean => Boolean(calls.getStore()?.tx);

/** Runs `step` at the end of the request's transaction, so that the rows it locks are locked only briefly. */
export function beforeCommit(step: () => Promise<void>): void {
  calls.getStore()?.lastSteps.push(step);
}

/**
 * The database as routes use it. In a request that runs in one transaction, nested transactions become part
 * of it. An error rolls back all of them, so never catch one and continue.
 */
export function requestScoped(db: Database): Database {
  return new Proxy(db, {
    get(_, name) {
      const tx = calls.getStore()?.tx;
      if (tx && name === 'transaction') return (work: (tx: Database) => Promise<unknown>) => work(tx);
      const current = tx ?? db;
      const value: unknown = Reflect.get(current, name, current);
      return typeof value === 'function' ? value.bind(current) : value;
    },
  });
}
