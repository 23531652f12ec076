import { expect, it } from 'vitest';
import { FakeServer } from '../../../core/fake-server.ts';
import { openPage } from '../../../core/fake-page.ts';
import { fakeStudio } from '../fake-studio.ts';
import { fakeRequest } from './fake-request.ts';
import { StudioRequestPage } from './request.ts';
import { StudioRequestsPage } from './requests.ts';

const nina = { id: 'm2', name: 'Nina Ferri' };
const taken = fakeRequest({ state: 'ASSIGNED', assignee: nina, submissionState: 'NEW' });
const checks = [{ ok: true, text: 'budget compatibile' }];
const candidate = { memberId: nina.id, name: nina.name, fit: 'GOOD', checks, booksStatus: 'OPEN' } as const;
const detail = fakeRequest({ candidates: [{ ...candidate, availabilityLabel: '' }] });

const studio = (role: 'OWNER' | 'ARTIST' = 'OWNER') =>
  new FakeServer()
    .on('GET /studios/s1', fakeStudio({ role, memberId: 'm2' }))
    .on('GET /studios/s1/requests/counts', { UNASSIGNED: 1, ASSIGNED: 0, ARCHIVED: 1 });

it('gives the request of the address to the artist who suits it', async () => {
  const server = studio()
    .on('GET /studios/s1/requests', [detail])
    .on('GET /studios/s1/requests/r1', detail)
    .on('POST /studios/s1/requests/r1/assign', 500, taken);
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', assegna: 'r1' } });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Da assegnare · 1', 'Assegnate', 'Chiuse · 1']);
  await page.tap('Assegna a Nina Ferri');
  expect(page.text()).toContain('Non è stata assegnata');
  await page.tap('Assegna a Nina Ferri');
  expect(server.bodies.at(server.calls.lastIndexOf('POST /studios/s1/requests/r1/assign'))).toEqual({
    memberId: 'm2',
    from: null,
  });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Da assegnare', 'Assegnate · 1', 'Chiuse · 1']);
  expect(page.text()).toContain('Nessuna richiesta da assegnare.');
  expect(page.find('Assegna a')).toBeUndefined();
});

it('lets an artist take up an own closed request', async () => {
  const server = studio('ARTIST')
    .on('GET /studios/s1/requests', [fakeRequest({ state: 'ARCHIVED', assignee: nina })])
    .on('POST /studios/s1/requests/r1/reopen', taken);
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', stato: 'chiuse' } });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Assegnate', 'Chiuse · 1']);
  await page.tap('Riapri');
  expect(page.text()).toContain('Nessuna richiesta chiusa.');
});

it('archives a request and takes that back', async () => {
  const server = studio()
    .on('GET /studios/s1/requests/r1', fakeRequest(), fakeRequest({ state: 'ARCHIVED' }), fakeRequest())
    .on('POST /studios/s1/requests/r1/archive', null)
    .on('POST /studios/s1/requests/r1/reopen', 500, fakeRequest());
  const page = await openPage(StudioRequestPage, server, { inputs: { id: 's1', requestId: 'r1' } });
  await page.tap('Archivia la richiesta');
  expect(page.text()).toContain('Richiesta archiviata');
  expect(page.text()).toContain('Una richiesta chiusa non mostra i contatti');
  await page.tap('Annulla');
  expect(page.text()).toContain('Non siamo riusciti ad annullare. La trovi in Chiuse: riaprila da qui.');
  await page.tap('Riapri la richiesta');
  expect(page.find('Archivia la richiesta')).toBeDefined();
});

it('no longer shows a request that was given to somebody else meanwhile', async () => {
  const gone = { statusCode: 404, code: 'NOT_FOUND', message: 'Risorsa non trovata' };
  const server = studio('ARTIST')
    .on('GET /studios/s1/requests/r1', taken, gone)
    .on('POST /studios/s1/requests/r1/archive', gone);
  const page = await openPage(StudioRequestPage, server, { inputs: { id: 's1', requestId: 'r1' } });
  await page.tap('Archivia la richiesta');
  expect(page.text()).toContain('Questa richiesta non è più assegnata a te, oppure non c’è più.');
  expect(page.text()).not.toMatch(/Risorsa|NINA FERRI/);
});

it('takes no request from an artist whom a colleague has just given it to', async () => {
  const bruno = { id: 'm3', name: 'Bruno Sala' };
  const changed = {
    statusCode: 409,
    code: 'STATE_CHANGED',
    message: 'Nel frattempo è cambiato qualcosa: ricarica e riprova.',
  };
  const server = studio()
    .on('GET /studios/s1/requests/r1', detail, detail, { ...detail, state: 'ASSIGNED', assignee: bruno })
    .on('POST /studios/s1/requests/r1/assign', changed);
  const page = await openPage(StudioRequestPage, server, { inputs: { id: 's1', requestId: 'r1' } });
  await page.tap('Assegna');
  await page.tap('Assegna a Nina Ferri');
  expect(page.text()).toContain('Nel frattempo è cambiato qualcosa');
  expect(page.text()).toContain('BRUNO SALA');
  expect(server.bodies.at(server.calls.indexOf('POST /studios/s1/requests/r1/assign'))).toMatchObject({
    from: null,
  });
});
