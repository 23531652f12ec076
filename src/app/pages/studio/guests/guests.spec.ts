import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { StudioGuest } from '../../../../../contract/studio-team.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { DEFAULT_STUDIO_PREFERENCES } from '../../../domain/studios/studio-options.ts';
import { fakeStudio } from '../fake-studio.ts';
import {
  guestBody,
  guestDateMins,
  guestForm,
  guestPatch,
  guestProblems,
  toggleGuestWork,
} from './guest-form.ts';
import { guestRow } from './guest-texts.ts';
import { StudioGuestsPage } from './guests.ts';

const ROME = 'Europe/Rome';
const luka: StudioGuest = {
  id: 'g1',
  name: 'Luka',
  city: 'Trieste',
  email: 'luka@example',
  startsAt: '2026-03-27T10:00:00.000Z',
  endsAt: '2026-03-30T21:59:00.000Z',
  stationId: 'gone',
  stationName: null,
  works: ['WALK_IN', 'CUSTOM'],
  slotsTotal: 70,
  state: 'UPCOMING',
  styles: [],
  photoUrl: null,
  memberId: 'm2',
};
const form = guestForm(luka, ROME);

it('saves whole days in the studio’s time zone, and keeps the times of unchanged days', () => {
  // Summer time begins on the 29th.
  expect(guestBody({ ...form, to: '2026-03-29' }, ROME, luka)).toEqual({
    name: 'Luka',
    city: 'Trieste',
    startsAt: luka.startsAt,
    endsAt: '2026-03-29T21:59:00.000Z',
    stationId: 'gone',
    works: ['CUSTOM', 'WALK_IN'],
    slotsTotal: 60,
  });
  const typed = {
    ...form,
    name: ' Luka ',
    city: ' ',
    email: ' Luka@Example.org ',
    from: '2026-03-28',
    slots: 0,
  };
  expect(guestBody(typed, ROME, null)).toMatchObject({
    name: 'Luka',
    city: null,
    email: 'luka@example.org',
    startsAt: '2026-03-27T23:00:00.000Z',
    slotsTotal: null,
  });
});

it.each<[Partial<typeof form>, boolean, string[]]>([
  [{ name: ' A ' }, true, ['name']],
  [{ email: 'luka@example' }, false, ['email']],
  [{ email: 'luka@example' }, true, []],
  [{ email: ' ' }, false, []],
  [{ from: '2026-03-30', to: '2026-03-30' }, true, []],
  [{ from: '2026-03-31', to: '2026-03-30' }, true, ['to']],
])('checks the form with %j (existing guest: %s): invalid fields are %j', (changes, editing, fields) => {
  expect(guestProblems({ ...form, ...changes }, editing).map(({ field }) => field)).toEqual(fields);
});

const { startsAt, endsAt } = luka;
it.each<[Partial<StudioGuest>, string, string | undefined]>([
  [{ accepted: true }, 'Da assegnare', 'IN ARRIVO'],
  [
    { accepted: false, asked: { startsAt, endsAt } },
    'Da assegnare · 27–30 mar: deve ancora accettare',
    undefined,
  ],
  [{ accepted: false, asked: null }, 'Invito scaduto', undefined],
  [{ accepted: false, expected: false }, 'Non è più nel team', undefined],
])('marks only guests who have accepted as arriving (%j)', (changes, meta, badge) => {
  const row = guestRow({ ...luka, city: null, ...changes }, ROME);
  expect([row.meta, row.badge?.label]).toEqual([meta, badge]);
});

it('doesn’t treat whitespace as a change', () => {
  expect(guestPatch({ ...form, name: 'Luka ', email: 'altro' }, luka, ROME)).toEqual({});
  expect(guestPatch({ ...form, works: toggleGuestWork(form.works, 'FLASH') }, luka, ROME)).toEqual({
    works: ['CUSTOM', 'FLASH', 'WALK_IN'],
    from: { works: ['CUSTOM', 'WALK_IN'] },
  });
});

it('offers no past days, except the first day of a stay that has already begun', () => {
  const mins = (today: string) => guestDateMins({ ...form, from: '' }, today, luka, ROME).from;
  expect([mins('2026-03-20'), mins('2026-03-28')]).toEqual(['2026-03-20', '2026-03-27']);
  expect(guestDateMins(form, '2026-03-20', luka, ROME).to).toBe('2026-03-27');
});

const stationsEnabled = { ...DEFAULT_STUDIO_PREFERENCES, stationsEnabled: true };
const station = { id: 'c1', name: 'Vetrina', active: true };
const open = (server: FakeServer) => openPage(StudioGuestsPage, server, { inputs: { id: 's1' } });

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-20T12:00:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
});

it('adds a guest’s stay', async () => {
  const noemi = { ...luka, id: 'g2', name: 'Noemi', startsAt: '2026-03-19T23:00:00.000Z' };
  const server = new FakeServer()
    .on('GET /studios/s1', () => fakeStudio({ preferences: stationsEnabled }))
    .on('GET /studios/s1/guests', [luka])
    .on('GET /studios/s1/stations', [station, { ...station, id: 'c2', name: 'Rotta', active: false }], 500)
    .on('POST /studios/s1/guests', 500, { ...noemi, state: 'IN_PROGRESS', stationName: 'Vetrina' });
  const page = await open(server);
  expect(page.textsOf('li')).toEqual(['IN ARRIVO27 – 30 MARLukaTrieste · Da assegnare']);
  await page.tap('Aggiungi un guest');
  window.dispatchEvent(new Event('online'));
  await page.settle();
  expect(page.textsOf('[role="radio"]')).toEqual(['Da assegnare', 'Vetrina']);
  const mayNot = () => page.find('Aggiungi il guest')?.getAttribute('aria-disabled');

  await page.fill('Nome d’arte', 'N');
  expect(page.text()).not.toContain('almeno 2 lettere');
  page.all('[placeholder="Nome d’arte"]')[0].dispatchEvent(new Event('blur'));
  await page.settle();
  expect(page.text()).toContain('almeno 2 lettere');
  await page.fill('Nome d’arte', 'Noemi');
  expect(mayNot()).toBe('true');
  for (const field of page.all('[type="date"]') as HTMLInputElement[]) {
    field.value = '2026-03-20';
    field.dispatchEvent(new Event('input'));
  }
  await page.settle();
  await page.tap('Vetrina');
  await page.tap('Walk-in');
  await page.tap('Progetti custom');
  await page.tap('Uno slot in più');
  expect(mayNot()).toBeNull();
  await page.submit();
  expect(page.text()).toContain('Guest non aggiunto');
  await page.submit();
  expect(server.bodies.at(server.calls.lastIndexOf('POST /studios/s1/guests'))).toEqual({
    name: 'Noemi',
    city: null,
    email: null,
    startsAt: '2026-03-19T23:00:00.000Z',
    endsAt: '2026-03-20T22:59:00.000Z',
    stationId: 'c1',
    works: ['CUSTOM', 'WALK_IN'],
    slotsTotal: 1,
  });
  expect(page.textsOf('li strong')).toEqual(['Noemi', 'Luka']);
});

it('removes a stay from the list when it is cancelled or moved to the past', async () => {
  const noemi = { ...luka, id: 'g2', name: 'Noemi', email: null };
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio())
    .on('GET /studios/s1/guests', [luka, noemi])
    .on('PATCH /studios/s1/guests/g1', { ...luka, endsAt: '2026-03-19T22:59:00.000Z' })
    .on('DELETE /studios/s1/guests/g2', 404);
  const page = await open(server);
  await page.tap('IN ARRIVO27 – 30 MARLuka');
  expect(page.text()).toContain('L’invito è andato a luka@example');
  expect(server.calls).not.toContain('GET /studios/s1/stations');
  await page.fill('Da dove arriva', 'Pola');
  await page.submit();
  expect(page.text()).toContain('Le date di Luka sono passate: esce dall’elenco.');

  await page.tap('IN ARRIVO27 – 30 MARNoemi');
  await page.tap('Cancella il guest spot');
  expect(page.text()).toContain('Resta nel team come guest');
  await page.tap('Sì, cancella il guest spot');
  expect(page.text()).toContain('Guest spot di Noemi cancellato.');
  expect(page.text()).toContain('Nessun guest in arrivo.');
});

it('withdraws new dates that the guest hasn’t accepted yet, and saves all other changes', async () => {
  const asked = { startsAt: luka.startsAt, endsAt: '2026-04-02T21:59:00.000Z' };
  const server = new FakeServer()
    .on('GET /studios/s1', fakeStudio())
    .on('GET /studios/s1/guests', [{ ...luka, asked }])
    .on('PATCH /studios/s1/guests/g1', luka);
  const page = await open(server);
  await page.tap('IN ARRIVO27 – 30 MARLuka');
  await page.fill('Da dove arriva', 'Pola');
  await page.tap('Ritira la richiesta');
  const { startsAt, endsAt } = luka;
  const sent = server.bodies.at(server.calls.lastIndexOf('PATCH /studios/s1/guests/g1'));
  expect(sent).toEqual({ city: 'Pola', startsAt, endsAt });
});
