import { AsyncLocalStorage } from 'node:async_hooks';
import type { Database } from './connect.ts';

/** A call that is one transaction. */
interface WholeCall {
  /** Null once it is through: what goes on after it is no part of it. */
  tx: Database | null;
  readonly lastSteps: (() => Promise<void>)[];
}

const calls = new AsyncLocalStorage<WholeCall>();

/** Whatever the work asks of `withinCalls(db)` becomes a part of one transaction. */
export function inOneTransaction<Result>(
  db: Database,
  work: (tx: Database) => Promise<Result>,
): Promise<Result> {
  return db.transaction((tx) => {
    const call: WholeCall = { tx, lastSteps: [] };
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

export const isOneTransaction = (): boolean => Boolean(calls.getStore()?.tx);

/** Does this when all else in the call is done, for the sake of others who need the same rows. */
export function doLast(step: () => Promise<void>): void {
  calls.getStore()?.lastSteps.push(step);
}

/**
 * The database as rules know it. Within a call that is one transaction, their own transactions are parts of that: a
 * refusal undoes all of them, so none may be caught to go on.
 */
export function withinCalls(db: Database): Database {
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
