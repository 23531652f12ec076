import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PGlite } from '@electric-sql/pglite';
import { btree_gist } from '@electric-sql/pglite/contrib/btree_gist';
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm';
import { expect, it, vi } from 'vitest';
import { buildIndexes, migrate, migrations } from './migrate.ts';

const log = vi.spyOn(console, 'log').mockImplementation(() => undefined);

/** Creates an empty database. Returns the function that `migrate` runs its statements with. */
function newDatabase() {
  const database = new PGlite({ extensions: { btree_gist, pg_trgm } });
  return async (statements: string) => {
    const results = await database.exec(statements);
    return (results.at(-1)?.rows ?? []) as Record<string, unknown>[];
  };
}

it('keeps all data stored by the first version', { timeout: 60_000 }, async () => {
  const run = newDatabase();
  const [first] = migrations();
  await run(first.statements);
  await run(readFileSync(join(import.meta.dirname, '../testing/first-schema-rows.sql'), 'utf8'));
  // The first version stored only the names of applied migrations, and its first file once had other columns.
  await run(`
    CREATE TABLE migrations (name text PRIMARY KEY, applied_at timestamptz(3) NOT NULL DEFAULT now());
    INSERT INTO migrations (name) VALUES ('${first.name}');
    ALTER TABLE waitlist_entries RENAME locale TO language`);
  const refusal = 'missing: waitlist_entries.locale text required preset\nunknown: waitlist_entries.language';
  await expect(migrate(run)).rejects.toThrow(refusal);
  await run('ALTER TABLE waitlist_entries RENAME language TO locale');
  // A cancelled appointment whose deposit was paid, although its proposal no longer asks for one.
  await run(`
    INSERT INTO calendar_entries (person_id, kind, submission_id, status, starts_at, ends_at, deposit_state, deposit_cents)
    SELECT user_id, 'BOOKING', submissions.id, 'CANCELLED', '2027-03-04 15:00', '2027-03-04 16:00', 'PAID_VERIFIED', 5000
    FROM submissions JOIN artists ON artists.id = artist_id WHERE state = 'QUOTED'`);

  await migrate(run);
  expect(await run('SELECT deposit_cents FROM proposals')).toEqual([{ deposit_cents: 5000 }]);
  for (const [, table] of first.statements.matchAll(/CREATE TABLE (\w+)/g)) {
    expect(await run(`SELECT FROM ${table}`), table).not.toEqual([]);
  }
});

it('sets the place of existing appointments, at home and on a guest spot', { timeout: 60_000 }, async () => {
  const run = newDatabase();
  const places = migrations().findIndex(({ name }) => name.endsWith('_places_of_appointments.sql'));
  await migrate(run, migrations().slice(0, places));
  await run(readFileSync(join(import.meta.dirname, '../testing/first-schema-rows.sql'), 'utf8'));
  await run(`
    UPDATE artists SET city = 'Milano', studio_name = 'Da Ada';
    INSERT INTO calendar_entries (person_id, kind, starts_at, ends_at)
    SELECT user_id, 'BOOKING', '2027-03-04 15:00', '2027-03-04 16:00' FROM artists`);
  await migrate(run);
  const entries = await run(
    'SELECT venue, city, journey_id IS NULL AS home FROM calendar_entries ORDER BY starts_at',
  );
  expect(entries).toEqual([
    { venue: 'Da Ada', city: 'Milano', home: true },
    { venue: null, city: 'Roma', home: false },
  ]);
});

it('links existing artists and signed consents to their studio', { timeout: 60_000 }, async () => {
  const run = newDatabase();
  const first = migrations().findIndex(({ name }) => name.endsWith('_studios_on_pages.sql'));
  await migrate(run, migrations().slice(0, first));
  await run(readFileSync(join(import.meta.dirname, '../testing/first-schema-rows.sql'), 'utf8'));
  await run(`
    UPDATE artists SET studio_name = 'Ago';
    UPDATE calendar_entries SET studio_id = (SELECT id FROM studios);
    UPDATE consents SET state = 'SIGNED'`);
  await migrate(run);
  const studio = await run('SELECT id FROM studios');
  expect(await run('SELECT studio_id AS id FROM artists')).toEqual(studio);
  expect(await run(`SELECT studio_id AS id FROM consents WHERE state = 'SIGNED'`)).toEqual(studio);
});

it(
  'names a migration that fails, has changed or is newer, and stores nothing',
  { timeout: 60_000 },
  async () => {
    const run = newDatabase();
    const file = (name: string, statements: string) => ({ name, statements });
    const one = file('0001_one.sql', 'CREATE TABLE one (id integer)');
    const two = file('0002_two.sql', 'CREATE TABLE two (id integer)');
    await migrate(run, [one]);
    const failing = migrate(run, [one, two, file('0003_three.sql', 'DROP TABLE three')]);
    await expect(failing).rejects.toThrow('0003_three.sql could not be applied: table "three"');
    const changed = migrate(run, [two, file(one.name, 'CREATE TABLE one (id bigint)')]);
    await expect(changed).rejects.toThrow('0001_one.sql has changed');
    expect(await run('SELECT name FROM migrations')).toEqual([{ name: one.name }]);
    log.mockClear();
    await migrate(run, [one, two]);
    await migrate(run, [one, two]);
    expect(log).toHaveBeenCalledTimes(1);
    await expect(migrate(run, [one])).rejects.toThrow(
      'A newer version has changed this database (0002_two.sql)',
    );
  },
);

it('builds indexes outside the transaction, and rebuilds those that were interrupted', async () => {
  const run = newDatabase();
  const file = (name: string, statements: string) => ({ name, statements });
  const tables = file('0001_tables.sql', 'CREATE TABLE one (id integer, at date)');
  const index = (name: string, column: string) =>
    `CREATE INDEX CONCURRENTLY IF NOT EXISTS ${name} ON one (${column});\n`;
  const indexes = file(
    '0002_indexes.sql',
    `-- To find them.\n${index('by_id', 'id')}${index('by_day', 'at')}`,
  );
  await migrate(run, [tables]);
  await run(index('by_id', 'id'));
  await run("UPDATE pg_index SET indisvalid = false WHERE indexrelid = 'by_id'::regclass");
  await migrate(run, [tables, indexes]);
  expect(await run('SELECT name FROM migrations')).toHaveLength(1);
  await buildIndexes(run, [tables, indexes]);
  const valid = await run(
    "SELECT indexrelid::regclass::text AS name FROM pg_index WHERE indisvalid AND indrelid = 'one'::regclass ORDER BY 1",
  );
  expect(valid).toEqual([{ name: 'by_day' }, { name: 'by_id' }]);
  expect(await run('SELECT name FROM migrations')).toHaveLength(2);
});
