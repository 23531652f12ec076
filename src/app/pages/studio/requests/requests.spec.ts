import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { MAX_AGE_MS } from '../../../core/server-state/polling.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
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

it('assigns the request named in the URL to the best-matching artist', async () => {
  const server = studio()
    .on('GET /studios/s1/requests', [detail])
    .on('GET /studios/s1/requests/r1', detail)
    .on('POST /studios/s1/requests/r1/assign', 500, taken);
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', assegna: 'r1' } });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Da assegnare · 1', 'Assegnate', 'Chiuse · 1']);
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView');
  await page.tap('Assegna a Nina Ferri');
  expect(page.text()).toContain('Non è stata assegnata');
  expect(shown.mock.contexts).toEqual(page.all('vl-callout'));
  await page.tap('Assegna a Nina Ferri');
  expect(server.bodies.at(server.calls.lastIndexOf('POST /studios/s1/requests/r1/assign'))).toEqual({
    memberId: 'm2',
    from: null,
  });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Da assegnare', 'Assegnate · 1', 'Chiuse · 1']);
  expect(page.text()).toContain('Nessuna richiesta da assegnare.');
  expect(page.find('Assegna a')).toBeUndefined();
});

it('confirms an assignment, and moves the focus to the next request', async () => {
  const [before, next] = ['r0', 'r2'].map((id) => fakeRequest({ id }));
  const server = studio()
    .on('GET /studios/s1', () => fakeStudio({ role: 'OWNER', memberId: 'm2' }))
    .on('GET /studios/s1/requests', [before, detail, next])
    .on('GET /studios/s1/requests/r1', detail)
    .on('POST /studios/s1/requests/r1/assign', taken);
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', assegna: 'r1' } });
  await page.tap('Assegna a Nina Ferri');
  expect(page.textsOf('[role=alert]')).toEqual(['Assegnata a Nina Ferri.']);
  expect(document.activeElement?.getAttribute('href')).toContain('/richieste/r2');
});

it('doesn’t preselect an artist if the studio has turned off suggestions', async () => {
  const others = [
    { ...candidate, memberId: 'm3', name: 'Zoe Riva', fit: 'EXCELLENT', availabilityLabel: '' },
  ];
  const { preferences } = fakeStudio();
  const server = studio()
    .on('GET /studios/s1', fakeStudio({ preferences: { ...preferences, autoSuggestArtist: false } }))
    .on('GET /studios/s1/requests', [detail])
    .on('GET /studios/s1/requests/r1', { ...detail, candidates: [...detail.candidates, ...others] });
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', assegna: 'r1' } });
  expect(page.textsOf('[role=radio] strong')).toEqual(['Nina Ferri', 'Zoe Riva']);
  expect(page.all('vl-studio-assign-sheet [aria-checked=true]')).toEqual([]);
  await page.tap('Zoe Riva');
  expect(page.find('Assegna a Zoe Riva')).toBeDefined();
});

it('lets an artist reopen their own closed request', async () => {
  const server = studio('ARTIST')
    .on('GET /studios/s1/requests', [fakeRequest({ state: 'ARCHIVED', assignee: nina })])
    .on('POST /studios/s1/requests/r1/reopen', taken);
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', stato: 'chiuse' } });
  expect(page.textsOf('vl-chip-strip button')).toEqual(['Assegnate', 'Chiuse · 1']);
  await page.tap('Riapri');
  expect(page.text()).toContain('Nessuna richiesta chiusa.');
});

it('loads more requests while scrolling, but after a failure only with the retry button', async () => {
  const closed = (first: number, count: number) =>
    Array.from({ length: count }, (_, index) => fakeRequest({ id: `r${first + index}`, state: 'ARCHIVED' }));
  const server = studio().on('GET /studios/s1/requests', closed(0, 100), 500, closed(99, 31));
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', stato: 'chiuse' } });
  const pages = () =>
    server.queries.filter((_, index) => server.calls[index] === 'GET /studios/s1/requests').slice(1);
  const container = document.createElement('main');
  TestBed.inject(ScrollService).attach(container);
  const scroll = async () => {
    container.dispatchEvent(new Event('scroll'));
    await page.settle();
  };
  await scroll();
  await scroll();
  expect(pages()).toEqual(['stato=ARCHIVED&skip=99&take=101']);
  await page.tap('Riprova');
  await scroll();
  expect(pages()).toHaveLength(2);
  expect(page.all('vl-studio-request-card')).toHaveLength(130);
});

it('shows that a colleague has closed the request', async () => {
  const server = studio().on('GET /studios/s1/requests/r1', detail, fakeRequest({ state: 'ARCHIVED' }));
  const page = await openPage(StudioRequestPage, server, { inputs: { id: 's1', requestId: 'r1' } });
  expect(page.find('Archivia la richiesta')).toBeDefined();
  vi.setSystemTime(Date.now() + MAX_AGE_MS);
  document.dispatchEvent(new Event('visibilitychange'));
  vi.useRealTimers();
  await page.settle();
  expect(page.find('Archivia la richiesta')).toBeUndefined();
});

it('archives a request, and can reopen it if undo fails', async () => {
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

it('hides a request that was assigned to another artist in the meantime', async () => {
  const gone = { statusCode: 404, code: 'NOT_FOUND', message: 'Risorsa non trovata' };
  const server = studio('ARTIST')
    .on('GET /studios/s1/requests/r1', taken, gone)
    .on('POST /studios/s1/requests/r1/archive', gone);
  const page = await openPage(StudioRequestPage, server, { inputs: { id: 's1', requestId: 'r1' } });
  await page.tap('Archivia la richiesta');
  expect(page.text()).toContain('Questa richiesta non è più assegnata a te, oppure non c’è più.');
  expect(page.text()).not.toMatch(/Risorsa|NINA FERRI/);
});

it('shows who a request was assigned to in the meantime, before reassigning it', async () => {
  const bruno = { id: 'm3', name: 'Bruno Sala' };
  const zoe = { ...candidate, memberId: 'm4', name: 'Zoe Riva', fit: 'LOW', availabilityLabel: '' };
  const waiting = { ...detail, candidates: [...detail.candidates, zoe] };
  const given = { ...waiting, state: 'ASSIGNED', assignee: bruno };
  const changed = {
    statusCode: 409,
    code: 'STATE_CHANGED',
    message: 'Nel frattempo è cambiato qualcosa: ricarica e riprova.',
  };
  const server = studio()
    .on('GET /studios/s1/requests', [detail], [])
    .on('GET /studios/s1/requests/r1', waiting, given)
    .on('POST /studios/s1/requests/r1/assign', changed, {
      ...taken,
      assignee: { id: 'm4', name: 'Zoe Riva' },
    });
  const page = await openPage(StudioRequestsPage, server, { inputs: { id: 's1', assegna: 'r1' } });
  await page.tap('Zoe Riva');
  await page.tap('Assegna a Zoe Riva');
  expect(page.text()).toContain('Nel frattempo è stata assegnata a Bruno Sala.');
  await page.tap('Assegna a Zoe Riva');
  const sent = server.bodies.filter((_, index) => server.calls[index].endsWith('/assign'));
  expect(sent).toEqual([
    { memberId: 'm4', from: null },
    { memberId: 'm4', from: 'm3' },
  ]);
  expect(page.find('Assegna a')).toBeUndefined();
});
