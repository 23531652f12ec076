import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { schemaDifferences, STORED_COLUMNS } from './declared.ts';

const FOLDER = join(import.meta.dirname, 'migrations');

/** Arbitrary numbers, unique among the advisory locks of this project. */
const LOCK = 7_401_001;
const INDEX_LOCK = 7_401_006;

/** This version can't work with the database. A retry doesn't help: the operator has to act. */
export class UnfitDatabase extends Error {}

/** Runs one or more statements, always on the same connection. Returns the rows of the last one. */
type RunStatements = (statements: string) => Promise<readonly Record<string, unknown>[]>;

interface Migration {
  readonly name: string;
  readonly statements: string;
}

/** All migrations, in order. */
export function migrations(): Migration[] {
  return readdirSync(FOLDER)
    .filter((name) => name.endsWith('.sql'))
    .sort()
    .map((name) => ({ name, statements: readFileSync(join(FOLDER, name), 'utf8') }));
}

/**
 * Whether a migration builds indexes without locking the table. PostgreSQL can't do that in a transaction.
 */
const comesLater = ({ statements }: Migration) => statements.includes('INDEX CONCURRENTLY');

const fingerprintOf = ({ statements }: Migration) => createHash('sha256').update(statements).digest('hex');

/**
 * Brings a database to the current schema, completely or not at all. If several servers start at once, one
 * migrates and the others wait. Indexes that only make queries faster are left to `buildIndexes`.
 */
export async function migrate(run: RunStatements, files = migrations()): Promise<void> {
  await run(`BEGIN; SELECT pg_advisory_xact_lock(${LOCK})`);
  try {
    const rows = await run(`
      CREATE TABLE IF NOT EXISTS migrations (
        name text PRIMARY KEY,
        applied_at timestamptz(3) NOT NULL DEFAULT now()
      );
      -- Any ALTER TABLE waits for the end of a backup, also when there is nothing to change.
      DO $$ BEGIN
        IF NOT EXISTS (SELECT FROM pg_attribute WHERE attrelid = 'migrations'::regclass AND attname = 'fingerprint') THEN
          ALTER TABLE migrations ADD COLUMN fingerprint text;
        END IF;
      END $$;
      SELECT name, fingerprint FROM migrations`);
    const applied = new Map(rows.map(({ name, fingerprint }) => [name, fingerprint]));
    // An older version must not run on a newer schema: it would delete images that only the newer columns
    // refer to.
    const unknown = [...applied.keys()].find((each) => !files.some(({ name }) => name === each));
    if (unknown) {
      throw new UnfitDatabase(
        `A newer version has changed this database (${unknown}). Start that version, or restore the backup from before the update.`,
      );
    }
    if (applied.size && files.some((file) => !applied.has(file.name) && !comesLater(file))) {
      console.log('Updating the database. This can take minutes, and waits for a running backup to finish.');
    }
    for (const file of files) {
      const { name, statements } = file;
      const known = applied.get(name);
      if (known === fingerprintOf(file)) continue;
      if (known) {
        throw new UnfitDatabase(
          `${name} has changed since it was applied to this database. Restore the file, and put the change into a new one.`,
        );
      }
      if (known === undefined && comesLater(file)) continue;
      if (known === undefined) await run(statements).catch((error) => tellFile(name, error));
      await noteApplied(run, file);
    }
    // Old versions stored no fingerprints, and the first file once had other columns. So compare the columns
    // themselves.
    if ([...applied.values()].includes(null)) await refuseOtherColumns(run);
    await run('COMMIT');
  } catch (error) {
    await run('ROLLBACK');
    throw error;
  }
}

function noteApplied(run: RunStatements, file: Migration) {
  return run(`INSERT INTO migrations (name, fingerprint) VALUES ('${file.name}', '${fingerprintOf(file)}')
    ON CONFLICT (name) DO UPDATE SET fingerprint = excluded.fingerprint`);
}

/**
 * Builds the indexes that `migrate` has left out, one after the other, however long it takes. Only one server
 * does so at a time. If it stops, its lock stays until the database has finished the current statement.
 */
export async function buildIndexes(run: RunStatements, files = migrations()): Promise<void> {
  const [{ free }] = await run(`SELECT pg_try_advisory_lock(${INDEX_LOCK}) AS free`);
  if (!free) return;
  const applied = (await run('SELECT name FROM migrations')).map(({ name }) => name);
  const missing = files.filter((file) => comesLater(file) && !applied.includes(file.name));
  if (!missing.length) return;
  // An interrupted build leaves an invalid index, which no query can use.
  const broken = await run('SELECT indexrelid::regclass::text AS name FROM pg_index WHERE NOT indisvalid');
  for (const { name } of broken) await run(`DROP INDEX CONCURRENTLY ${String(name)}`);
  for (const file of missing) {
    for (const statement of file.statements.split(/;\s*\n/).filter((each) => each.trim())) {
      await run(statement).catch((error) => tellFile(file.name, error));
    }
    await noteApplied(run, file);
  }
}

/**
 * Adds the file's name to the error. Throws the same error object, because the caller retries if the database
 * was only unreachable.
 */
function tellFile(name: string, error: unknown): never {
  if (error instanceof Error) error.message = `${name} could not be applied: ${error.message}`;
  throw error;
}

async function refuseOtherColumns(run: RunStatements): Promise<void> {
  const differences = schemaDifferences(await run(STORED_COLUMNS));
  if (!differences.length) return;
  throw new UnfitDatabase(
    `This database is too old to be updated by this version. Nothing in it has changed, so the version that created it can still use it. To use this version, correct these columns by hand first:\n${differences.join('\n')}`,
  );
}
