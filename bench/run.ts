/**
 * npm run bench: what must be fast, measured in one run on this machine. Ratios tell more than numbers:
 * another machine changes both sides of them.
 */
import { measureFirstLoad } from './first-load.ts';
import { measureMatches } from './matches.ts';
import { measureRates, openServer } from './rates.ts';

const database = process.env['TEST_DATABASE_URL'];
if (!database) throw new Error('Start it with "npm run bench", which brings a PostgreSQL server along.');

const server = await openServer(database);
console.table([...(await measureFirstLoad(server.url)), ...(await measureRates(server.url))]);
await server.close();
console.table(await measureMatches(database));
