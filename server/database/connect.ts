import { Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { sql } from 'drizzle-orm';
import { drizzle as drizzleServer } from 'drizzle-orm/node-postgres';
import type { PgDatabase, PgQueryResultHKT } from 'drizzle-orm/pg-core';
import { drizzle as drizzleEmbedded } from 'drizzle-orm/pglite';
import pg from 'pg';
import { SECOND } from '../base/clock.ts';
import { databaseCode } from '../base/errors.ts';
import type { Settings } from '../base/settings.ts';
import { EmbeddedDatabase, lockFolder, shortageIn } from './embedded.ts';
import { buildIndexes, migrate, UnfitDatabase } from './migrate.ts';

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
  /** Does the work unless another server on the same database is doing work of this kind. */
  alone(work: () => Promise<void>, kind?: Work): Promise<void>;
  /**
   * Builds the indexes that an update has brought, unless another server is at it. That takes minutes in large tables, and
   * waits for the end of a backup. With `end` it stops waiting.
   */
  buildIndexes(end?: AbortSignal): Promise<void>;
  close(): Promise<void>;
}

/**
 * Between the pieces of long work: the embedded database answers so directly that the server would take in nothing else
 * until all of it was done.
 */
export const othersTurn = (): Promise<void> => new Promise(setImmediate);

/**
 * Lets new rows take the room of those that were changed or deleted. A server does so by itself; the embedded database would
 * grow with every write.
 */
export async function reuseRoom(db: Database): Promise<void> {
  const { rows } = await db.execute<{ name: string }>(sql`SELECT relname AS name FROM pg_stat_user_tables`);
  for (const { name } of rows) {
    await db.execute(sql`VACUUM ${sql.identifier(name)}`);
    await othersTurn();
  }
}

/** Codes of PostgreSQL: two waited for each other, a row that was named has gone, a time was just taken. */
const OVERTAKEN = ['40P01', '23503', '23P01'];
const MOST_RUNS = 4;

/** Does the work anew when another one was quicker: the next run reads what that one has left, and answers as it should. */
async function patiently<T>(work: () => Promise<T>): Promise<T> {
  for (let run = 1; ; run++) {
    try {
      return await work();
    } catch (error) {
      if (run === MOST_RUNS || !OVERTAKEN.includes(databaseCode(error) ?? '')) throw error;
    }
  }
}

/** A transaction may run more than once. So what happens in it touches nothing but the database. */
function patient(db: Database): Database {
  const runOnce = db.transaction.bind(db);
  db.transaction = (work, config) => patiently(() => runOnce(work, config));
  return db;
}

/** Any numbers that no other advisory lock here has. */
const WORK_LOCKS = { jobs: 7_401_003, calendars: 7_401_004, thorough: 7_401_005 };
export type Work = keyof typeof WORK_LOCKS;

const CASING = { casing: 'snake_case' } as const;

// Counts and sequence numbers come as texts from a server but as numbers from the embedded database.
pg.types.setTypeParser(pg.types.builtins.INT8, Number);

/** Which database the settings name, as people are told. A misspelled variable shows there. */
export function placeOf({ databaseUrl, dataDir }: Pick<Settings, 'databaseUrl' | 'dataDir'>): string {
  return databaseUrl ? placeOnServer(databaseUrl) : `the embedded database in ${dataDir}`;
}

function placeOnServer(databaseUrl: string): string {
  const { host, pathname } = new URL(databaseUrl);
  return `the database ${host}${pathname}`;
}

/** Opens the database that the settings name, at the current schema. */
export function connect(settings: Pick<Settings, 'databaseUrl' | 'dataDir'>): Promise<Connection> {
  return settings.databaseUrl ? connectToServer(settings.databaseUrl) : openFolder(settings.dataDir);
}

async function openFolder(dataDir: string): Promise<Connection> {
  const lock = lockFolder(dataDir);
  try {
    const shortage = shortageIn(dataDir);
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
    db: patient(drizzleEmbedded(database, CASING)),
    embedded: true,
    alone: (work) => work(),
    // It was opened with them.
    buildIndexes: () => Promise.resolve(),
    close: () => database.close(),
  };
}

export async function connectToServer(connectionString: string): Promise<Connection> {
  await whenReady(placeOnServer(connectionString), () =>
    onOwnConnection({ connectionString }, (client) => migrate(runOn(client))),
  );
  const pool = new pg.Pool({
    connectionString,
    max: 20,
    // The server gives up before we do: what nobody waits for any more would hold its connection, or be stored after all.
    statement_timeout: LONGEST_SILENCE - SECOND,
    connectionTimeoutMillis: LONGEST_SILENCE,
    stream: socketThatGivesUp,
    onConnect: prepare,
  });
  // The pool replaces a connection that breaks. Unheard, the event would end the process.
  pool.on('error', ignore).on('connect', (client) => client.on('error', ignore));
  // A statement on its own is a transaction too. The ORM calls for answers, never with a callback.
  const query: (...statement: unknown[]) => Promise<unknown> = pool.query.bind(pool);
  pool.query = ((...statement: unknown[]) => patiently(() => query(...statement))) as typeof pool.query;

  const db: Database = drizzleServer(pool, CASING);
  // Left to the ORM, a connection that breaks just as a transaction begins would never come back to the pool.
  db.transaction = async (work, config) => {
    const client = await pool.connect();
    const own: Database = drizzleServer(inTurn(client), CASING);
    return own.transaction(work, config).finally(() => client.release());
  };
  return {
    db: patient(db),
    embedded: false,
    alone: (work, kind = 'jobs') =>
      onOwnConnection({ connectionString, query_timeout: LONGEST_SILENCE }, (client) =>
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

/** What rules ask at the same time, one connection can only answer one after the other. */
function inTurn(client: pg.PoolClient): pg.PoolClient {
  const query: (...statement: unknown[]) => Promise<unknown> = client.query.bind(client);
  let last: Promise<unknown> = Promise.resolve();
  const askNext = (...statement: unknown[]) => (last = last.catch(ignore).then(() => query(...statement)));
  return Object.create(client, { query: { value: askNext } });
}

/** None of our queries takes that long: the network has lost it, or its answer, without a word. */
const LONGEST_SILENCE = 10 * SECOND;

function socketThatGivesUp(): Socket {
  const socket = new Socket();
  return socket.setTimeout(LONGEST_SILENCE, () => {
    socket.destroy(new Error('The database has stopped answering.'));
  });
}

/** An answer may take its time: only a line without a sign of life is given up. */
const whileAlive = (end?: AbortSignal): pg.ClientConfig => ({
  stream: () => new Socket({ signal: end }),
  keepAlive: true,
  keepAliveInitialDelayMillis: 10 * SECOND,
});

const ignore = () => undefined;

/**
 * Compiling a query takes longer than any of ours runs, and only the largest make up for the 20 ms in which the server
 * starts more processes for them. And it must notice, too, that we are gone.
 */
async function prepare(client: pg.ClientBase): Promise<void> {
  await client.query(`SET jit = off; SET parallel_setup_cost = 5000;
    SET idle_in_transaction_session_timeout = ${LONGEST_SILENCE};
    SET tcp_keepalives_idle = 10; SET tcp_keepalives_interval = 5; SET tcp_keepalives_count = 3`);
}

async function onOwnConnection(
  config: pg.ClientConfig,
  work: (client: pg.Client) => Promise<void>,
): Promise<void> {
  const client = new pg.Client({ ...config, connectionTimeoutMillis: LONGEST_SILENCE });
  client.on('error', ignore);
  await client.connect();
  try {
    await prepare(client);
    await work(client);
  } finally {
    await client.end();
  }
}

/** Codes of PostgreSQL: it doesn't let this user in, has no such database, or grants too little there. */
const NOT_OURS = /^(28|3D|42501)/;

/** Server and database often start together, and the database takes longer. */
async function whenReady(place: string, work: () => Promise<void>): Promise<void> {
  for (let told = ''; ; await wait(SECOND)) {
    try {
      return await work();
    } catch (error) {
      // It answers, and says no: waiting changes nothing, unless it was shut down or another server was in the way.
      const isRefusal = error instanceof pg.DatabaseError && !/^(57P|40P)/.test(error.code ?? '');
      if (isRefusal && NOT_OURS.test(error.code ?? '')) {
        error.message = `DATABASE_URL isn't usable: ${error.message}. It must name a user with their password, and a database that belongs to them: CREATE DATABASE … OWNER …, or ALTER DATABASE … OWNER TO …`;
      }
      if (isRefusal || error instanceof UnfitDatabase) throw error;
      const reason = databaseCode(error) ?? String(error);
      const advice = reason === '40P01' ? ': other servers hold up its update, stop them' : '';
      if (reason !== told) console.log(`Waiting for ${place} (${reason})${advice}`);
      told = reason;
    }
  }
}

/** Several statements at once have several results, of which the last one counts. */
const runOn = (client: pg.Client) => async (statements: string) => {
  const results: pg.QueryResult | pg.QueryResult[] = await client.query(statements);
  return [results].flat().at(-1)?.rows ?? [];
};

/** The lock ends with the work, with its connection, or with this server. */
async function workAlone(client: pg.Client, work: () => Promise<void>, lock: number): Promise<void> {
  const { rows } = await client.query(`SELECT pg_try_advisory_lock(${lock}) AS free`);
  if (!rows[0].free) return;
  await work().finally(() => client.query(`SELECT pg_advisory_unlock(${lock})`));
}
