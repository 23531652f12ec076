import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const FOLDER = join(import.meta.dirname, 'migrations');

/** Any number for PostgreSQL's advisory locks, as long as nothing else here uses the same. */
const LOCK = 7_401_001;

/** Runs one or more statements on one and the same connection. Answers the rows of the last one. */
type RunStatements = (statements: string) => Promise<readonly Record<string, unknown>[]>;

/** The schema as it is written: every migration in its order. */
export function migrations(): { name: string; statements: string }[] {
  return readdirSync(FOLDER)
    .filter((name) => name.endsWith('.sql'))
    .sort()
    .map((name) => ({ name, statements: readFileSync(join(FOLDER, name), 'utf8') }));
}

/**
 * Brings a database to the current schema, wholly or not at all. Of several servers that start at once one
 * does the work and the others wait for it.
 */
export async function migrate(run: RunStatements): Promise<void> {
  await run(`BEGIN; SELECT pg_advisory_xact_lock(${LOCK})`);
  try {
    const applied = await run(`
      CREATE TABLE IF NOT EXISTS migrations (
        name text PRIMARY KEY,
        applied_at timestamptz(3) NOT NULL DEFAULT now()
      );
      SELECT name FROM migrations`);
    for (const { name, statements } of migrations()) {
      if (applied.some((row) => row['name'] === name)) continue;
      await run(`${statements}; INSERT INTO migrations (name) VALUES ('${name}')`);
    }
    await run('COMMIT');
  } catch (error) {
    await run('ROLLBACK');
    throw error;
  }
}
