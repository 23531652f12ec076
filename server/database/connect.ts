import { join } from 'node:path';
import { drizzle as drizzleServer } from 'drizzle-orm/node-postgres';
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core';
import { drizzle as drizzleEmbedded } from 'drizzle-orm/pglite';
import pg from 'pg';
import { databaseCode } from '../errors.ts';
import type { Settings } from '../settings.ts';
import { EmbeddedDatabase, lockFolder } from './embedded.ts';
import { migrate } from './migrate.ts';

interface Result<Row> {
  rows: Row[];
}
interface ResultKind extends PgQueryResultHKT {
  type: Result<this['row']>;
}

/** What every rule takes: the database itself or the transaction that the rule is a part of. */
export type Database = PgDatabase<ResultKind>;

export interface Connection {
  readonly db: Database;
  /** In this process, not on a server. */
  readonly embedded: boolean;
  /** Does the work unless another server on the same database is doing it. */
  alone(work: () => Promise<void>): Promise<void>;
  close(): Promise<void>;
}

/** Codes of PostgreSQL: two waited for each other, a row that was named has gone, a time was just taken. */
const OVERTAKEN = ['40P01', '23503', '23P01'];
const MOST_RUNS = 3;

/**
 * Runs a transaction anew when another one was quicker: the next run reads what that one has left, and answers
 * as it should. So what happens in a transaction touches nothing but the database.
 */
function patient(db: Database): Database {
  const runOnce = db.transaction.bind(db);
  db.transaction = async (work, config) => {
    for (let run = 1; ; run++) {
      try {
        return await runOnce(work, config);
      } catch (error) {
        if (run === MOST_RUNS || !OVERTAKEN.includes(databaseCode(error) ?? '')) throw error;
      }
    }
  };
  return db;
}

/** Any number that no other advisory lock here has. */
const WORK_LOCK = 7_401_003;

const CASING = { casing: 'snake_case' } as const;

// Counts and sequence numbers come as texts from a server but as numbers from the embedded database.
pg.types.setTypeParser(pg.types.builtins.INT8, Number);

/** Opens the database that the settings name, at the current schema. */
export function connect(settings: Pick<Settings, 'databaseUrl' | 'dataDir'>): Promise<Connection> {
  return settings.databaseUrl ? connectToServer(settings.databaseUrl) : openFolder(settings.dataDir);
}

async function openFolder(dataDir: string): Promise<Connection> {
  const lock = lockFolder(dataDir);
  const database = await EmbeddedDatabase.open({ dataDir: join(dataDir, 'db') });
  const connection = embeddedConnection(database);
  return { ...connection, close: () => connection.close().finally(lock.release) };
}

export function embeddedConnection(database: EmbeddedDatabase): Connection {
  return {
    db: patient(drizzleEmbedded(database, CASING)),
    embedded: true,
    alone: (work) => work(),
    close: () => database.close(),
  };
}

export async function connectToServer(connectionString: string): Promise<Connection> {
  const pool = new pg.Pool({
    connectionString,
    max: 20,
    connectionTimeoutMillis: 10_000,
    // Compiling a query takes longer than any of ours runs.
    onConnect: (client) => client.query('SET jit = off'),
  });
  // The pool replaces a connection that breaks while it is idle. Unheard, the event would end the process.
  pool.on('error', () => undefined);
  const client = await pool.connect();
  try {
    await migrate(async (statements) => {
      const results: pg.QueryResult | pg.QueryResult[] = await client.query(statements);
      return [results].flat().at(-1)?.rows ?? [];
    });
  } finally {
    client.release();
  }
  return {
    db: patient(drizzleServer(pool, CASING)),
    embedded: false,
    alone: (work) => workAlone(pool, work),
    close: () => pool.end(),
  };
}

/** The lock belongs to a connection of its own: it ends with the work, or with this server. */
async function workAlone(pool: pg.Pool, work: () => Promise<void>): Promise<void> {
  const client = await pool.connect();
  try {
    const { rows } = await client.query(`SELECT pg_try_advisory_lock(${WORK_LOCK}) AS free`);
    if (!rows[0].free) return;
    await work().finally(() => client.query(`SELECT pg_advisory_unlock(${WORK_LOCK})`));
  } finally {
    client.release();
  }
}
