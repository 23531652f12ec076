import { createHash, randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import pg from 'pg';
import { afterAll } from 'vitest';
import { buildApp } from './app.ts';
import type { RoutePlugin } from './base/services.ts';
import { readSettings, type Settings } from './base/settings.ts';
import { connectToServer, embeddedConnection, type Connection } from './database/connect.ts';
import { EmbeddedDatabase } from './database/embedded.ts';
import { migrations } from './database/migrate.ts';

/**
 * Opens a fresh database at the current schema for one test file, and closes it after the last test. The
 * database is embedded or, with `TEST_DATABASE_URL`, on that PostgreSQL server. Both are copies of a template
 * created once.
 */
export async function openTestDatabase(): Promise<Connection> {
  const server = process.env['TEST_DATABASE_URL'];
  const connection = server ? await copyOnServer(server) : await copyInMemory();
  afterAll(() => connection.close());
  return connection;
}

/** Settings of a test server: no rate limits, no log, and a data folder of its own. */
export function testSettings(changes: Partial<Settings> = {}): Settings {
  const dataDir = mkdtempSync(join(tmpdir(), 'vellora-'));
  afterAll(() => rmSync(dataDir, { recursive: true, force: true }));
  const env = { DATA_DIR: dataDir, SESSION_SECRET: 'a secret for tests, and only for tests' };
  return { ...readSettings(env), rateLimits: false, logLevel: 'silent', ...changes };
}

/** The whole server on a fresh database, called with `app.inject`. */
export async function openTestApp({
  plugins,
  ...changes
}: Partial<Settings> & { plugins?: RoutePlugin[] } = {}) {
  const { db } = await openTestDatabase();
  const settings = testSettings(changes);
  const app = await buildApp({ settings, db, plugins });
  afterAll(() => app.close());
  return { app, db, settings };
}

/** Hash of the migrations and `parts`. A new hash means a new template. */
function fingerprint(...parts: string[]): string {
  const hash = createHash('sha256');
  for (const part of [...parts, ...migrations().map(({ statements }) => statements)]) hash.update(part);
  return hash.digest('hex').slice(0, 16);
}

async function copyInMemory(): Promise<Connection> {
  const engine = dirname(createRequire(import.meta.url).resolve('@electric-sql/pglite'));
  const version = readFileSync(join(engine, '../package.json'), 'utf8');
  const folder = join(import.meta.dirname, '../node_modules/.cache/vellora');
  const template = join(folder, `${fingerprint(version)}.tar`);
  if (!existsSync(template)) {
    const database = await EmbeddedDatabase.open({});
    const dump = await database.dumpDataDir('none');
    await database.close();
    mkdirSync(folder, { recursive: true });
    // Write to a temporary file and rename it, because several test files may create the template at the same
    // time.
    const draft = `${template}.${randomUUID()}`;
    writeFileSync(draft, Buffer.from(await dump.arrayBuffer()));
    renameSync(draft, template);
  }
  const loadDataDir = new Blob([readFileSync(template)]);
  return embeddedConnection(await EmbeddedDatabase.open({ loadDataDir }));
}

async function copyOnServer(server: string): Promise<Connection> {
  const template = `vellora_template_${fingerprint()}`;
  const name = `vellora_test_${randomUUID().replaceAll('-', '')}`;
  await withPgClient(server, async (client) => {
    await client.query('SELECT pg_advisory_lock(7401002)');
    const { rowCount } = await client.query('SELECT FROM pg_database WHERE datname = $1', [template]);
    if (!rowCount) {
      await client.query(`DROP DATABASE IF EXISTS ${template}_draft WITH (FORCE)`);
      await client.query(`CREATE DATABASE ${template}_draft`);
      const draft = await connectToServer(addressOf(server, `${template}_draft`));
      await draft.buildIndexes().finally(draft.close);
      await client.query(`ALTER DATABASE ${template}_draft RENAME TO ${template}`);
    }
    await client.query(`CREATE DATABASE ${name} TEMPLATE ${template}`);
  });
  const connection = await connectToServer(addressOf(server, name));
  const close = async () => {
    await connection.close();
    await withPgClient(server, (client) => client.query(`DROP DATABASE ${name} WITH (FORCE)`));
  };
  return { ...connection, close };
}

export async function withPgClient<Result>(
  server: string,
  work: (client: pg.Client) => Promise<Result>,
): Promise<Result> {
  const client = new pg.Client({ connectionString: server });
  await client.connect();
  return work(client).finally(() => client.end());
}

function addressOf(server: string, database: string): string {
  const address = new URL(server);
  address.pathname = `/${database}`;
  return address.href;
}
