import { AsyncLocalStorage } from 'node:async_hooks';
import { mkdirSync, statfsSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { PGlite, type PGliteOptions, type Results, type Transaction } from '@electric-sql/pglite';
import { btree_gist } from '@electric-sql/pglite/contrib/btree_gist';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { buildIndexes, migrate } from './migrate.ts';

/**
 * PostgreSQL inside this process. It has a single connection, so transactions run one after the other. Inside
 * a transaction, a query that bypasses it would wait forever, so it throws at once.
 */
export class EmbeddedDatabase extends PGlite {
  readonly #current = new AsyncLocalStorage<{ open: boolean }>();

  /** Opens a folder, or a database in memory if there is none, and brings it to the current schema. */
  static async open(options: PGliteOptions): Promise<EmbeddedDatabase> {
    const database = new EmbeddedDatabase({ ...options, extensions: { btree_gist, pg_trgm } });
    await database.waitReady.catch((error) => {
      throw new Error(
        `The embedded database doesn't open: check that all files in ${options.dataDir} belong to the user who runs the server, or restore a backup. (${error})`,
      );
    });
    const run = async (statements: string) => (await database.exec(statements)).at(-1)?.rows ?? [];
    await migrate(run);
    await buildIndexes(run);
    return database;
  }

  override query<T>(...parameters: Parameters<PGlite['query']>): Promise<Results<T>> {
    this.#refuseInsideTransaction();
    return super.query<T>(...parameters);
  }

  override transaction<T>(work: (tx: Transaction) => Promise<T>): Promise<T> {
    this.#refuseInsideTransaction();
    const transaction = { open: true };
    return super.transaction((tx) =>
      this.#current.run(transaction, () => work(tx).finally(() => (transaction.open = false))),
    );
  }

  #refuseInsideTransaction(): void {
    if (this.#current.getStore()?.open) {
      throw new Error('Inside a transaction only its own `tx` may be used, not the database.');
    }
  }
}

/**
 * Prevents a second process from opening the folder, because two writers would destroy it. The lock belongs
 * to the operating system (taken through an empty SQLite file), so it ends even if this process is killed.
 */
export function lockFolder(folder: string): { release: () => void } {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = new DatabaseSync(join(folder, 'db.lock'));
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    throw new Error(`Another server already uses the data folder ${folder}.`, { cause: error });
  }
  return { release: () => lock.close() };
}

/** Room for eight write-ahead log files, enough to shut down properly even during heavy writing. */
const LEAST_ROOM_MB = 8 * 16;

/**
 * Returns a message if the disk is nearly full. When the next log file no longer fits, the embedded database
 * kills the whole process without an error, so it must not be used any more.
 */
export function diskShortage(folder: string): string | null {
  const roomMb = freeDiskSpace(folder);
  if (roomMb >= LEAST_ROOM_MB) return null;
  return `The disk with ${folder} is nearly full: the embedded database needs ${LEAST_ROOM_MB} MB, and ${roomMb} are left. Make room, then start again.`;
}

/** Free disk space in megabytes. Infinite for network folders that don't report their size. */
export function freeDiskSpace(folder: string): number {
  const { blocks, bavail, bsize } = statfsSync(folder);
  return blocks ? Math.floor((bavail * bsize) / 2 ** 20) : Infinity;
}
