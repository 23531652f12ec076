/** Requests a URL many times. Runs in a process of its own, so that its cost isn't counted as the server's. */
import autocannon from 'autocannon';

const [address, times, cookie = ''] = process.argv.slice(2);
const { origin } = new URL(address);
const requests = [{ path: address.slice(origin.length), headers: { cookie } }];
const load = { url: origin, requests, amount: Number(times), connections: 16, idReplacement: true };
const { non2xx, errors } = await autocannon(load);
if (non2xx || errors) throw new Error(`${address}: ${non2xx} failed responses, ${errors} connection errors`);
