import { Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { sql } from 'drizzle-orm';
import { drizzle as drizzleServer } from 'drizzle-orm/node-postgres';
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core';
import { drizzle as drizzleEmbedded } from 'drizzle-orm/pglite';
import pg from 'pg';
import { SECOND } from '../base/clock.ts';
import { sqlState } from '../base/errors.ts';
import type { Settings } from '../base/settings.ts';
import { EmbeddedDatabase, diskShortage, lockFolder } from './embedded.ts';
import { buildIndexes, migrate, UnfitDatabase } from './migrate.ts';

interface Result<Row> {
  rows: Row[];
}
interface ResultKind extends PgQueryResultHKT {
  type: Result<this['row']>;
}

/** The database itself, or the transaction that the calling code is part of. */
export type Database = PgDatabase<ResultKind>;

export interface Connection {
  readonly db: Database;
  /** Whether the database runs in this process instead of on a server. */
  readonly embedded: boolean;
  /** Runs `work`, unless another server on the same database is running work of the same kind. */
  alone(work: () => Promise<void>, kind?: Work): Promise<void>;
  /**
   * Builds the indexes that an update has added, unless another server is building them. In large tables this
   * takes minutes, and it waits for a running backup to end. Aborting `end` stops the wait.
   */
  buildIndexes(end?: AbortSignal): Promise<void>;
  close(): Promise<void>;
}

/**
 * Lets the event loop run between the batches of long work. The embedded database responds so directly that
 * the server would otherwise handle no request until all batches were done.
 */
export const yieldToEventLoop = (): Promise<void> => new Promise(setImmediate);

/**
 * Frees the space of changed and deleted rows for new ones, and updates the statistics for the query planner.
 * A database server does both automatically. The embedded database would grow with every write, and scan
 * large tables for a few rows.
 */
export async function vacuum(db: Database): Promise<void> {
  const { rows } = await db.execute<{ name: string }>(sql`SELECT relname AS name FROM pg_stat_user_tables`);
  for (const { name } of rows) {
    await db.execute(sql`VACUUM (ANALYZE) ${sql.identifier(name)}`);
    await yieldToEventLoop();
  }
}

/**
 * PostgreSQL error codes that are worth a retry: a deadlock, a referenced row that was deleted, a time that
 * was just taken.
 */
const RETRYABLE_CODES = ['40P01', '23503', '23P01'];
const MAX_ATTEMPTS = 4;

/**
 * Retries work that lost a race against another transaction. The retry sees what the other transaction has
 * stored, and returns the right result or error.
 */
async function retryConflicts<T>(work: () => Promise<T>): Promise<T> {
  for (let run = 1; ; run++) {
    try {
      return await work();
    } catch (error) {
      if (run === MAX_ATTEMPTS || !RETRYABLE_CODES.includes(sqlState(error) ?? '')) throw error;
    }
  }
}

/** A transaction may run more than once, so it must have no side effects outside the database. */
function withRetries(db: Database): Database {
  const runOnce = db.transaction.bind(db);
  db.transaction = (work, config) => retryConflicts(() => runOnce(work, config));
  return db;
}

/** Arbitrary numbers, unique among the advisory locks of this project. */
const WORK_LOCKS = { jobs: 7_401_003, calendars: 7_401_004, thorough: 7_401_005 };
export type Work = keyof typeof WORK_LOCKS;

const CASING = { casing: 'snake_case' } as const;

// Parse 64-bit integers into numbers, as the embedded database does. By default they are strings.
pg.types.setTypeParser(pg.types.builtins.INT8, Number);

/**
 * Describes the configured database in messages to the operator, so that a misspelt variable is easy to spot.
 */
export function describeDatabase({
  databaseUrl,
  dataDir,
}: Pick<Settings, 'databaseUrl' | 'dataDir'>): string {
  return databaseUrl ? describeServer(databaseUrl) : `the embedded database in ${dataDir}`;
}

function describeServer(databaseUrl: string): string {
  const { host, pathname } = new URL(databaseUrl);
  return `the database ${host}${pathname}`;
}

/** Opens the configured database and brings it to the current schema. */
export function connect(settings: Pick<Settings, 'databaseUrl' | 'dataDir'>): Promise<Connection> {
  return settings.databaseUrl ? connectToServer(settings.databaseUrl) : openFolder(settings.dataDir);
}

async function openFolder(dataDir: string): Promise<Connection> {
  const lock = lockFolder(dataDir);
  try {
    const shortage = diskShortage(dataDir);
    if (shortage) throw new Error(shortage);
    const connection = embeddedConnection(await EmbeddedDatabase.open({ dataDir: join(dataDir, 'db') }));
    return { ...connection, close: () => connection.close().finally(lock.release) };
  } catch (error) {
    lock.release();
    throw error;
  }
}

export function embeddedConnection(database: EmbeddedDatabase): Connection {
  return {
    db: withRetries(drizzleEmbedded(database, CASING)),
    embedded: true,
    alone: (work) => work(),
    // `EmbeddedDatabase.open` has built them already.
    buildIndexes: () => Promise.resolve(),
    close: () => database.close(),
  };
}

export async function connectToServer(connectionString: string): Promise<Connection> {
  await whenReady(describeServer(connectionString), () =>
    onOwnConnection({ connectionString }, (client) => migrate(runOn(client))),
  );
  const pool = new pg.Pool({
    connectionString,
    max: 20,
    // The database must time out before we do. A statement that nobody waits for any more would keep its
    // connection, or be stored after we have reported a failure.
    statement_timeout: SOCKET_TIMEOUT - SECOND,
    connectionTimeoutMillis: SOCKET_TIMEOUT,
    stream: socketThatGivesUp,
    onConnect: prepare,
  });
  // The pool replaces broken connections. Without a listener, the event would end the process.
  pool.on('error', ignore).on('connect', (client) => client.on('error', ignore));
  // Retry single statements too: each is a transaction. The ORM always uses promises here, never callbacks.
  const query: (...statement: unknown[]) => Promise<unknown> = pool.query.bind(pool);
  pool.query = ((...statement: unknown[]) => retryConflicts(() => query(...statement))) as typeof pool.query;

  const db: Database = drizzleServer(pool, CASING);
  // Release the connection here. If it breaks just as a transaction begins, the ORM would never return it to
  // the pool.
  db.transaction = async (work, config) => {
    const client = await pool.connect();
    const own: Database = drizzleServer(inTurn(client), CASING);
    return own.transaction(work, config).finally(() => client.release());
  };
  return {
    db: withRetries(db),
    embedded: false,
    alone: (work, kind = 'jobs') =>
      onOwnConnection({ connectionString, query_timeout: SOCKET_TIMEOUT }, (client) =>
        workAlone(client, work, WORK_LOCKS[kind]),
      ),
    buildIndexes: (end) =>
      onOwnConnection({ connectionString, ...whileAlive(end) }, (client) =>
        buildIndexes(runOn(client)),
      ).catch((error) => {
        if (!end?.aborted) throw error;
      }),
    close: () => pool.end(),
  };
}

/** Queues concurrent queries, because a connection can run only one at a time. */
function inTurn(client: pg.PoolClient): pg.PoolClient {
  const query: (...statement: unknown[]) => Promise<unknown> = client.query.bind(client);
  let last: Promise<unknown> = Promise.resolve();
  const askNext = (...statement: unknown[]) => (last = last.catch(ignore).then(() => query(...statement)));
  return Object.create(client, { query: { value: askNext } });
}

/**
 * Timeout for responses of the database. None of our queries takes that long, so the connection must be dead.
 */
const SOCKET_TIMEOUT = 10 * SECOND;

function socketThatGivesUp(): Socket {
  const socket = new Socket();
  return socket.setTimeout(SOCKET_TIMEOUT, () => {
    socket.destroy(new Error('The database has stopped responding.'));
  });
}

/** For statements that may take long: gives up only if the connection is dead. */
const whileAlive = (end?: AbortSignal): pg.ClientConfig => ({
  stream: () => new Socket({ signal: end }),
  keepAlive: true,
  keepAliveInitialDelayMillis: 10 * SECOND,
});

const ignore = () => undefined;

/**
 * Tunes a connection. Compiling a query takes longer than running any of ours, and parallel workers need 20
 * ms to start, which only the largest queries make up for. The timeouts let the database notice that we are
 * gone.
 */
async function prepare(client: pg.ClientBase): Promise<void> {
  await client.query(`SET jit = off; SET parallel_setup_cost = 5000;
    SET idle_in_transaction_session_timeout = ${SOCKET_TIMEOUT};
    SET tcp_keepalives_idle = 10; SET tcp_keepalives_interval = 5; SET tcp_keepalives_count = 3`);
}

async function onOwnConnection(
  config: pg.ClientConfig,
  work: (client: pg.Client) => Promise<void>,
): Promise<void> {
  const client = new pg.Client({ ...config, connectionTimeoutMillis: SOCKET_TIMEOUT });
  client.on('error', ignore);
  await client.connect();
  try {
    await prepare(client);
    await work(client);
  } finally {
    await client.end();
  }
}

/** PostgreSQL error codes for a failed login, a missing database and missing privileges. */
const NOT_OURS = /^(28|3D|42501)/;

/** Waits for the database. It often starts together with the server, and takes longer. */
async function whenReady(place: string, work: () => Promise<void>): Promise<void> {
  for (let told = ''; ; await wait(SECOND)) {
    try {
      return await work();
    } catch (error) {
      // Retrying doesn't help if the database itself refuses, unless it was shut down or another server
      // caused a deadlock.
      const isRefusal = error instanceof pg.DatabaseError && !/^(57P|40P)/.test(error.code ?? '');
      if (isRefusal && NOT_OURS.test(error.code ?? '')) {
        error.message = `DATABASE_URL isn't usable: ${error.message}. It must name a user with their password, and a database that belongs to them: CREATE DATABASE … OWNER …, or ALTER DATABASE … OWNER TO …`;
      }
      if (isRefusal || error instanceof UnfitDatabase) throw error;
      const reason = sqlState(error) ?? String(error);
      const advice = reason === '40P01' ? ': other servers block its update, stop them' : '';
      if (reason !== told) console.log(`Waiting for ${place} (${reason})${advice}`);
      told = reason;
    }
  }
}

/** Several statements at once return several results, of which the last one counts. */
const runOn = (client: pg.Client) => async (statements: string) => {
  const results: pg.QueryResult | pg.QueryResult[] = await client.query(statements);
  return [results].flat().at(-1)?.rows ?? [];
};

/**
 * Runs `work` if the lock is free. The lock is released when the work ends or the connection closes, so a
 * crash of this server releases it too.
 */
async function workAlone(client: pg.Client, work: () => Promise<void>, lock: number): Promise<void> {
  const { rows } = await client.query(`SELECT pg_try_advisory_lock(${lock}) AS free`);
  if (!rows[0].free) return;
  await work().finally(() => client.query(`SELECT pg_advisory_unlock(${lock})`));
}
