import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { FreeWindow } from '../../../../../contract/calendar.ts';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { SETTINGS } from '../../artist-settings/fake-settings.ts';
import { PROPOSAL, fakeRequestDetail } from '../fake-request.ts';
import { ProposalSheet } from './proposal-sheet.ts';

const WINDOWS = 'GET /studio/calendar/times';
const SEND = 'POST /studio/requests/r1/proposal';

/** Free from 10 to 20 on these days of May. */
const free = (...days: number[]): FreeWindow[] =>
  days.map((day) => ({
    startsAt: start(day),
    endsAt: start(day).replace('T08', 'T18'),
    freeMinutes: 600,
    preferred: false,
    matchesClientPreference: false,
  }));
const start = (day: number) => `2026-05-${String(day).padStart(2, '0')}T08:00:00.000Z`;

let server: FakeServer;

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers({ now: new Date('2026-05-04T10:00:00.000Z') });
  server = new FakeServer().on(WINDOWS, free(11, 12, 13, 14));
});
afterEach(() => vi.useRealTimers());

const asked = () => server.calls.filter((call) => call === WINDOWS).length;
const sentBody = () => server.bodies[server.calls.lastIndexOf(SEND)];

async function open(changes: Partial<ArtistRequestDetail> = {}) {
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  const sheet = TestBed.createComponent(ProposalSheet);
  sheet.componentRef.setInput('request', fakeRequestDetail(changes));
  const sent = vi.fn();
  const closed = vi.fn();
  sheet.componentInstance.sent.subscribe(sent);
  sheet.componentInstance.closed.subscribe(closed);
  const element: HTMLElement = sheet.nativeElement;
  const wait = async (ms = 20) => {
    sheet.detectChanges();
    await vi.advanceTimersByTimeAsync(ms);
    sheet.detectChanges();
  };
  const field = (name: string) =>
    element.querySelector<HTMLInputElement>(
      `[aria-label="${name}"], [type="${name}"], [placeholder^="${name}"]`,
    ) ?? expect.fail(name);
  await wait();
  return {
    sent,
    closed,
    wait,
    updateRequest: (changes: Partial<ArtistRequestDetail>) =>
      sheet.componentRef.setInput('request', fakeRequestDetail(changes)),
    text: () => (element.textContent ?? '').replaceAll('\u00A0', ' '),
    value: (name: string) => field(name).value,
    /** The selected dates, each as its day of the month. */
    picked: () =>
      [...element.querySelectorAll('[vl-slot-option][aria-pressed="true"] .label')].map((option) =>
        Number(/\d+/.exec(option.textContent ?? '')?.[0]),
      ),
    async type(name: string, text: string, ms = 0) {
      field(name).value = text;
      field(name).dispatchEvent(new Event('input'));
      await wait(ms);
    },
    async leave(name: string) {
      field(name).dispatchEvent(new Event('blur'));
      await wait();
    },
    async tap(name: string) {
      const buttons = [...element.querySelectorAll('button')];
      const nameOf = (button: Element) =>
        button.getAttribute('aria-label') ??
        element.querySelector(`[id="${button.getAttribute('aria-labelledby')}"]`)?.textContent ??
        button.textContent;
      const button = buttons.find((other) => nameOf(other)?.includes(name)) ?? expect.fail(name);
      button.click();
      await wait();
    },
  };
}

it('is prefilled with the last proposal, but with dates that are free now, and totals the hours as the client sees them', async () => {
  const sheet = await open({
    proposal: { ...PROPOSAL, priceCents: 14_000, sessions: 3, note: 'Senza colore' },
  });
  expect([sheet.value('Prezzo in euro'), sheet.value('Ore di lavoro')]).toEqual(['140', '3']);
  expect(sheet.text()).toContain('9+ h totali · 3+ sedute');
  expect(sheet.picked()).toEqual([11, 12]);
  server.on(SEND, fakeRequestDetail());
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({
    priceCents: 14_000,
    estimatedHours: 3,
    sessions: 3,
    note: 'Senza colore',
  });
});

it('warns that the last proposal’s note may not suit a new price, and never changes the note', async () => {
  const warning = 'Il prezzo è cambiato, la nota no.';
  const note = '200 € per tutti e due';
  const sheet = await open({ proposal: { ...PROPOSAL, priceCents: 20_000, note } });
  expect(sheet.text()).not.toContain(warning);
  await sheet.type('Prezzo in euro', '180');
  expect(sheet.text()).toContain(warning);
  await sheet.type('Prezzo in euro', '200,00');
  expect(sheet.text()).not.toContain(warning);
  await sheet.type('Prezzo in euro', '180');
  expect(sheet.value('Lo farei')).toBe(note);
  await sheet.type('Lo farei', '180 € per tutti e due');
  expect(sheet.text()).not.toContain(warning);
});

it('replaces a proposal from another device only after telling the artist about it', async () => {
  const sheet = await open({ proposal: PROPOSAL });
  server.on(SEND, { code: 'STATE_CHANGED', statusCode: 409, message: 'Nel frattempo è cambiato qualcosa.' });
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({ from: PROPOSAL.sentAt });
  expect(sheet.text()).toContain('Nel frattempo è cambiato qualcosa.');
  sheet.updateRequest({ proposal: { ...PROPOSAL, priceCents: 30_000, sentAt: '2026-05-04T09:59:00.000Z' } });
  await sheet.wait();
  expect(sheet.text()).toContain('Una tua proposta di 300 € è già arrivata al cliente');
  server.on(SEND, fakeRequestDetail());
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({ from: undefined });
});

it('shows which date the client has already chosen if a new proposal comes too late', async () => {
  server.on(SEND, { code: 'STATE_CHANGED', statusCode: 409, message: 'Nel frattempo è cambiato qualcosa.' });
  const sheet = await open();
  await sheet.type('Prezzo in euro', '350');
  await sheet.tap('Manda la proposta');
  const choice = { tab: 'in-corso', micro: 'DATE_CHOSEN', chosenSlotAt: start(11) } as const;
  sheet.updateRequest({ state: 'ACCEPTED', ...choice, proposal: PROPOSAL });
  await sheet.wait();
  expect(sheet.text()).toContain('Ha scelto Lun 11 mag · 10:00.');
});

it('debounces loading the free windows while the hours are typed', async () => {
  const sheet = await open();
  await sheet.type('Ore di lavoro', '6', 300);
  await sheet.type('Ore di lavoro', '60', 300);
  expect(asked()).toBe(1);
  server.on(WINDOWS, []);
  await sheet.wait(60);
  expect(asked()).toBe(2);
  expect(sheet.text()).toContain('Nessuna finestra da 60 ore filate');
  expect(sheet.text()).toContain('Una data scelta da te');
});

it('lets the artist set missing working hours without losing typed text', async () => {
  const { availability } = SETTINGS;
  server
    .on(WINDOWS, [])
    .on('GET /studio/settings', { ...SETTINGS, availability: { ...availability, rules: [] } });
  const sheet = await open();
  expect(sheet.text()).toContain('Non hai ancora detto in che giorni lavori');
  expect(sheet.text()).not.toContain('Nessuna finestra');

  await sheet.type('Prezzo in euro', '150');
  await sheet.tap('Imposta giorni e orari');
  document.querySelector<HTMLElement>('#hs-2-switch')?.click();
  await sheet.wait();
  server.on('PUT /studio/calendar/schedule', []).on(WINDOWS, free(12));
  await sheet.tap('Salva gli orari');
  await sheet.wait();
  expect([sheet.value('Prezzo in euro'), sheet.picked()]).toEqual(['150', [12]]);
  expect(sheet.text()).not.toContain('in che giorni lavori');
});

it('rounds “1,5” hours up to 2, and shows that in the field', async () => {
  const sheet = await open();
  await sheet.type('Ore di lavoro', '1,');
  await sheet.type('Ore di lavoro', `${sheet.value('Ore di lavoro')}5`);
  await sheet.leave('Ore di lavoro');
  expect(sheet.value('Ore di lavoro')).toBe('2');
});

it('ignores free windows that were loaded for another number of hours', async () => {
  const late = Promise.withResolvers<FreeWindow[]>();
  server.on(WINDOWS, late.promise, free(20, 21));
  const sheet = await open();
  await sheet.type('Ore di lavoro', '2', 400);
  expect(sheet.picked()).toEqual([20, 21]);
  late.resolve(free(11, 12));
  await sheet.wait();
  expect(sheet.picked()).toEqual([20, 21]);
});

it('preselects the first two dates after today, and keeps a date that is added during a reload', async () => {
  server.on(WINDOWS, free(4, 11, 12, 13));
  const sheet = await open();
  expect(sheet.picked()).toEqual([11, 12]);
  server.on(WINDOWS, free(6, 7, 8));
  await sheet.type('Ore di lavoro', '3', 400);
  expect(sheet.picked()).toEqual([6, 7]);
  expect(sheet.text()).toContain('Proponi: Mer 6 mag · 10:00, Gio 7 mag · 10:00');

  const late = Promise.withResolvers<FreeWindow[]>();
  server.on(WINDOWS, late.promise);
  await sheet.type('Ore di lavoro', '2', 400);
  await sheet.tap('Scegli tu giorno e ora');
  await sheet.type('date', '2026-05-09');
  await sheet.tap('Aggiungi la data');
  late.resolve(free(11));
  await sheet.wait();
  expect(sheet.picked()).toEqual([6, 7, 9]);
  expect(sheet.text()).toContain('Mer 6 mag · 10:00 – 12:00');
});

it('doesn’t preselect dates any more once the artist has selected one', async () => {
  server.on(
    WINDOWS,
    free(11, 12, 13, 14).map((window, index) => (index === 2 ? { ...window, freeMinutes: 240 } : window)),
  );
  const sheet = await open();
  await sheet.tap('Mer 13 mag');
  await sheet.tap('Gio 14 mag');
  expect(sheet.picked()).toEqual([12, 13, 14]);
  server.on(WINDOWS, free(11, 15));
  await sheet.type('Ore di lavoro', '5', 400);
  expect(sheet.picked()).toEqual([12, 14]);
});

it('removes the error about missing dates once the free windows have loaded', async () => {
  const late = Promise.withResolvers<FreeWindow[]>();
  server.on(WINDOWS, late.promise);
  const sheet = await open({ proposal: PROPOSAL });
  await sheet.tap('Manda la proposta');
  expect(sheet.text()).toContain('Scegli almeno una data');
  late.resolve(free(11, 12));
  await sheet.wait();
  expect(sheet.picked()).toEqual([11, 12]);
  expect(sheet.text()).not.toContain('Scegli almeno una data');
});

it('doesn’t send dates that have become too short for the hours', async () => {
  server.on(SEND, fakeRequestDetail());
  const sheet = await open();
  await sheet.tap('Manda la proposta');
  expect(sheet.text()).toContain('Scrivi un prezzo in euro');
  await sheet.type('Prezzo in euro', '350');
  expect(sheet.text()).not.toContain('Scrivi un prezzo in euro');
  await sheet.type('Ore di lavoro', '11');
  await sheet.tap('Manda la proposta');
  expect(server.calls).not.toContain(SEND);
  expect(sheet.text()).toContain('Scegli almeno una data');
});

it('names the date that isn’t free any more, in whatever order the dates were selected', async () => {
  const clash = { code: 'BOOKING_CONFLICT', statusCode: 409, message: '', conflict: null, slotIndex: 1 };
  server.on(SEND, clash);
  const sheet = await open();
  await sheet.type('Prezzo in euro', '350');
  await sheet.tap('Lun 11 mag');
  await sheet.tap('Lun 11 mag');
  server.on(WINDOWS, free(11, 13));
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toEqual({
    from: null,
    priceCents: 35_000,
    estimatedHours: 4,
    sessions: 2,
    slots: [11, 12].map((day) => ({ startsAt: start(day), durationMin: 240 })),
  });
  expect(sheet.text()).toContain('Mar 12 mag · 10:00 – 20:00 non è più libero');
  expect(sheet.picked()).toEqual([11]);
});

it('keeps the length of a typed date, and rounds its start only on blur', async () => {
  server.on(SEND, fakeRequestDetail());
  const sheet = await open();
  await sheet.type('Prezzo in euro', '350');
  await sheet.tap('Scegli tu giorno e ora');
  await sheet.tap('Aggiungi la data');
  expect(sheet.text()).toContain('Scegli il giorno.');
  await sheet.type('date', '2026-05-09');
  await sheet.type('time', '09:14');
  expect(sheet.value('time')).toBe('09:14');
  await sheet.leave('time');
  expect(sheet.value('time')).toBe('09:00');
  await sheet.tap('Allunga la seduta');
  await sheet.tap('Aggiungi la data');
  expect(sheet.picked()).toEqual([11, 12, 9]);
  await sheet.type('Ore di lavoro', '2', 400);
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({
    slots: [
      { startsAt: '2026-05-09T07:00:00.000Z', durationMin: 270 },
      { startsAt: start(11), durationMin: 120 },
      { startsAt: start(12), durationMin: 120 },
    ],
  });
});

it('also sends a date that is typed but not added yet, or shows what is wrong with it', async () => {
  server.on(SEND, fakeRequestDetail());
  const sheet = await open();
  await sheet.type('Prezzo in euro', '350');
  await sheet.tap('Scegli tu giorno e ora');
  await sheet.type('date', '2026-05-03');
  await sheet.tap('Manda la proposta');
  expect(server.calls).not.toContain(SEND);
  expect(sheet.text()).toContain('Quell’ora è già passata');
  await sheet.type('date', '2026-05-09');
  expect(sheet.text()).toContain('Proponi: Sab 9 mag · 10:00, Lun 11 mag · 10:00, Mar 12 mag · 10:00');
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({ slots: [9, 11, 12].map((day) => ({ startsAt: start(day) })) });
});

it('can’t be closed while sending, and sends the proposal only once', async () => {
  const answer = Promise.withResolvers<unknown>();
  server.on(SEND, answer.promise);
  const sheet = await open();
  await sheet.type('Prezzo in euro', '350');
  await sheet.tap('Manda la proposta');
  await sheet.tap('Manda la proposta');
  await sheet.tap('Chiudi');
  expect(sheet.closed).not.toHaveBeenCalled();
  expect(server.calls.filter((call) => call === SEND)).toHaveLength(1);
  answer.resolve(fakeRequestDetail({ state: 'QUOTED' }));
  await sheet.wait();
  expect(sheet.sent).toHaveBeenCalledWith(expect.objectContaining({ state: 'QUOTED' }));
});

it('is prefilled with the price of the flash design, and mentions a deposit paid to a colleague', async () => {
  const left = { artist: { slug: 'noa', displayName: 'Noa' }, amountCents: 5000, isPaid: true };
  server.on(SEND, fakeRequestDetail());
  const sheet = await open({
    proposal: null,
    source: { kind: 'FLASH', title: 'Falena', priceCents: 12_000 },
    leftDeposits: [left],
  });
  expect(sheet.value('Prezzo in euro')).toBe('120');
  await sheet.tap('La caparra versata al collega vale anche per te');
  await sheet.tap('Manda la proposta');
  expect(sentBody()).toMatchObject({
    priceCents: 12_000,
    note: 'Hai già versato una caparra di 50 € a Noa.',
    withoutDeposit: true,
  });
});
