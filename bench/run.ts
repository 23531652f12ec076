/**
 * npm run bench: measures everything that must be fast. Fails if a figure misses its limit. Many figures are ratios, so
 * that they hardly depend on the machine.
 */
import { measureArtistPage, measureFirstLoad } from './first-load.ts';
import { measureMatches } from './matches.ts';
import { measureCosts, openServer } from './costs.ts';
import { measureSlowPhone } from './slow-phone.ts';
import { measureWaitingList } from './waiting-list.ts';

const database = process.env['TEST_DATABASE_URL'];
if (!database) throw new Error('Run "npm run bench": it starts the PostgreSQL server that this needs.');

const marketplace = await openServer();
const artistPage = await measureArtistPage(marketplace.url);
await marketplace.close();
const server = await openServer(database);
const figures = [
  ...artistPage,
  ...(await measureFirstLoad(server.url)),
  ...(await measureSlowPhone(server.url)),
  ...(await measureWaitingList(server.url, database)),
  ...(await measureCosts(server.url)),
];
await server.close();
console.table(figures);
const queries = await measureMatches(database);
console.table(queries);

const missed = [
  ...figures.filter(({ measured, atMost = Infinity }) => measured > atMost).map(({ what }) => what),
  ...queries.filter(({ median, limit }) => median > limit).map(({ name }) => name),
];
if (missed.length) {
  console.error(`Too slow: ${missed.join('; ')}`);
  process.exitCode = 1;
}
