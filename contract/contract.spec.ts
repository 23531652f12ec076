import { readdirSync } from 'node:fs';
import Fastify from 'fastify';
import type { TSchema } from 'typebox';
import { beforeAll, describe, expect, it } from 'vitest';
import { AccountPatch } from './account.ts';
import { BlockTimeBody, CalendarQuery } from './calendar.ts';
import { AlertRequest } from './discovery.ts';
import { DraftPatch } from './projects.ts';

/** Loads all schemas of the contract, keyed by a URL made of their file and name. */
async function allSchemas(): Promise<Map<string, TSchema>> {
  const names = readdirSync(import.meta.dirname).flatMap(
    (file) => file.match(/^(?!schema|limits)([\w-]+)\.ts$/)?.[1] ?? [],
  );
  const schemas = new Map<string, TSchema>();
  for (const name of names) {
    const { ERRORS: _, ...exported } = (await import(/* @vite-ignore */ `./${name}.ts`)) as Record<
      string,
      TSchema
    >;
    for (const key in exported) schemas.set(`/${name}/${key}`, exported[key]);
  }
  return schemas;
}

const NOON = '2026-05-04T12:00:00.000Z';
const block = { startsAt: NOON, durationMin: 60, note: null };

describe('the contract', () => {
  const app = Fastify();
  let schemas: Map<string, TSchema>;

  // Fastify doesn't start if its validator or serializer can't handle a schema.
  beforeAll(async () => {
    schemas = await allSchemas();
    for (const [url, schema] of schemas) {
      app.post(url, { schema: { body: schema, response: { 200: schema } } }, async ({ body }) => body);
    }
    await app.ready();
  });

  it('sets a maximum for every number in a query, because larger ones fail in the database', () => {
    const queries = [...schemas].filter(([url]) => url.endsWith('Query'));
    const numbers = queries.flatMap(([url, { properties = {} }]: [string, { properties?: object }]) =>
      Object.entries(properties).flatMap(([name, field]: [string, { type?: string }]) =>
        field.type === 'integer' || field.type === 'number' ? { at: `${url}.${name}`, ...field } : [],
      ),
    );
    expect(numbers.length).toBeGreaterThan(0);
    expect(numbers.filter((field) => !('maximum' in field) && !('enum' in field))).toEqual([]);
  });

  /**
   * Sends a value through a schema, as a request and as a response. Returns the resulting value, or the status code if
   * it was rejected.
   */
  async function pass(schema: TSchema, payload: object): Promise<unknown> {
    const url = [...schemas].find(([, known]) => known === schema)?.[0];
    const answer = await app.inject({ method: 'POST', url, payload });
    return answer.statusCode === 200 ? answer.json() : answer.statusCode;
  }

  it.each([
    ['drops unknown fields', AccountPatch, { name: 'Anna', isAdmin: true }, { name: 'Anna' }],
    ['keeps null, and adds no absent fields', DraftPatch, { sizeCm: null }, { sizeCm: null }],
    ['rejects a size above the maximum of a zone', DraftPatch, { sizeByZone: { collo: 301 } }, 400],
    ['accepts null where it is allowed', BlockTimeBody, block, block],
    [
      'rejects dates that don’t exist',
      BlockTimeBody,
      { ...block, startsAt: '2026-02-30T12:00:00.000Z' },
      400,
    ],
    ['rejects leap seconds', BlockTimeBody, { ...block, startsAt: '2026-02-28T23:59:60Z' }, 400],
    [
      'rejects times that aren’t in UTC',
      BlockTimeBody,
      { ...block, startsAt: '2026-05-04T12:00:00+02:00' },
      400,
    ],
    ['rejects dates in the distant past', CalendarQuery, { view: 'week', from: '1000-01-01' }, 400],
    ['rejects unknown enum values', CalendarQuery, { view: 'year', from: '2026-05-04' }, 400],
    [
      'keeps only the fields that belong to the kind of alert',
      AlertRequest,
      { kind: 'ARTIST_BOOKS', artistId: 'anna', email: 'a@example.org', userId: 'x' },
      { kind: 'ARTIST_BOOKS', artistId: 'anna', email: 'a@example.org' },
    ],
    [
      'rejects an alert without the field that its kind requires',
      AlertRequest,
      { kind: 'ARTIST_BOOKS', flashId: 'x' },
      400,
    ],
  ])('%s', async (_, schema, value, left) => {
    expect(await pass(schema, value)).toEqual(left);
  });
});
