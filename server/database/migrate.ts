import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { schemaDifferences, STORED_COLUMNS } from './declared.ts';

const FOLDER = join(import.meta.dirname, 'migrations');

/** Any number for PostgreSQL's advisory locks, as long as nothing else here uses the same. */
const LOCK = 7_401_001;

/** The database isn't what this version can work with. Only a person can change that. */
export class UnfitDatabase extends Error {}

/** Runs one or more statements on one and the same connection. Answers the rows of the last one. */
type RunStatements = (statements: string) => Promise<readonly Record<string, unknown>[]>;

interface Migration {
  readonly name: string;
  readonly statements: string;
}

/** The schema as it is written: every migration in its order. */
export function migrations(): Migration[] {
  return readdirSync(FOLDER)
    .filter((name) => name.endsWith('.sql'))
    .sort()
    .map((name) => ({ name, statements: readFileSync(join(FOLDER, name), 'utf8') }));
}

/**
 * Brings a database to the current schema, wholly or not at all. Of several servers that start at once one
 * does the work and the others wait for it.
 */
export async function migrate(run: RunStatements, files = migrations()): Promise<void> {
  await run(`BEGIN; SELECT pg_advisory_xact_lock(${LOCK})`);
  try {
    const rows = await run(`
      CREATE TABLE IF NOT EXISTS migrations (
        name text PRIMARY KEY,
        applied_at timestamptz(3) NOT NULL DEFAULT now()
      );
      ALTER TABLE migrations ADD COLUMN IF NOT EXISTS fingerprint text;
      SELECT name, fingerprint FROM migrations`);
    const applied = new Map(rows.map(({ name, fingerprint }) => [name, fingerprint]));
    // This version would run on it, and delete the pictures that only newer columns name.
    const unknown = [...applied.keys()].find((each) => !files.some(({ name }) => name === each));
    if (unknown) {
      throw new UnfitDatabase(
        `A newer version has changed this database (${unknown}). Start that one, or bring back the backup from before the update.`,
      );
    }
    for (const { name, statements } of files) {
      const fingerprint = createHash('sha256').update(statements).digest('hex');
      const known = applied.get(name);
      if (known === fingerprint) continue;
      if (known) {
        throw new UnfitDatabase(
          `${name} has changed since it made this database. Put it back as it was, and write the change into a new file.`,
        );
      }
      if (known === undefined) await run(statements).catch((error) => tellFile(name, error));
      await run(`INSERT INTO migrations (name, fingerprint) VALUES ('${name}', '${fingerprint}')
        ON CONFLICT (name) DO UPDATE SET fingerprint = excluded.fingerprint`);
    }
    // Nobody wrote down what these files contained, and the first one was another one once.
    if ([...applied.values()].includes(null)) await refuseOtherColumns(run);
    await run('COMMIT');
  } catch (error) {
    await run('ROLLBACK');
    throw error;
  }
}

/** The error stays what it is: whoever opens the database waits for one that has only gone away. */
function tellFile(name: string, error: unknown): never {
  if (error instanceof Error) error.message = `${name} could not be applied: ${error.message}`;
  throw error;
}

async function refuseOtherColumns(run: RunStatements): Promise<void> {
  const differences = schemaDifferences(await run(STORED_COLUMNS));
  if (!differences.length) return;
  throw new UnfitDatabase(
    `This database was made by a version that is too old to be updated by this one. Nothing in it has changed: the version that made it still opens it. To go on with this one, mend these columns by hand first.\n${differences.join('\n')}`,
  );
}
