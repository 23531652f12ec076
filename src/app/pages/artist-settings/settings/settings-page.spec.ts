import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { ScheduleBody, WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { LocaleService } from '../../../core/language/locale.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { mergeWeekChanges } from '../../../domain/dates/week-hours.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import { LINK, SETTINGS, settingsWith } from '../fake-settings.ts';
import { ArtistSettingsPage } from './settings-page.ts';

let server: FakeServer;
beforeEach(() => {
  localStorage.clear();
  server = new FakeServer()
    .on('GET /studio/settings', SETTINGS)
    .on('GET /studio/calendar/link', LINK)
    .on('POST /auth/logout', null);
});
const user = { id: 'u', name: 'Nina Ferri', artistSlug: 'nina' };
const open = (gruppo?: string) =>
  openPage(ArtistSettingsPage, server, { user, inputs: gruppo ? { gruppo } : {} });

/** Creates a response that the test resolves later. */
function later() {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  return { promise, resolve };
}
const writes = () => server.calls.filter((call) => !call.startsWith('GET'));
const value = (page: Awaited<ReturnType<typeof open>>, label: string) =>
  page.find(label)?.querySelector('.value')?.textContent?.trim();
const shown = () => TestBed.inject(ArtistSettingsStore).settings();

/** Expands a row and selects an option, without waiting for the server. */
function choose(page: Awaited<ReturnType<typeof open>>, row: string, option: string): void {
  const click = (selector: string, isIt: (text: string) => boolean) => {
    page
      .all(selector)
      .find((each) => isIt(each.textContent.trim()))
      ?.click();
    TestBed.tick();
  };
  click('button.header', (text) => text.startsWith(row));
  click('vl-chip-strip button', (text) => text === option);
}

describe('the save queue', () => {
  it('sends one change at a time, and keeps showing those that are still pending', async () => {
    const [first, second] = [later(), later()];
    server
      .on('PUT /studio/settings/booking', first.promise, second.promise)
      .on('POST /studio/books', { ...SETTINGS.books, requestLimit: 20 });
    const page = await open('prenotazioni');
    choose(page, 'Massimo sedute al giorno', '2');
    choose(page, 'Durata predefinita', '4 ore');
    await vi.waitFor(() => expect(writes()).toEqual(['PUT /studio/settings/booking']));
    expect([value(page, 'Massimo sedute'), value(page, 'Durata')]).toEqual(['2', '4 ORE']);

    first.resolve(settingsWith({ booking: { maxPerDay: 2 } }));
    await vi.waitFor(() => expect(writes()).toHaveLength(2));
    TestBed.tick();
    // The first response lacks the second change.
    expect(value(page, 'Durata')).toBe('4 ORE');
    expect(page.text()).toContain('SALVATO ✓');
    second.resolve(settingsWith({ booking: { maxPerDay: 2, defaultBookingMin: 120 } }));
    await vi.waitFor(() => expect(shown()?.booking.defaultBookingMin).toBe(120));
  });

  it.each(['the page', 'the group'])('reports a failed change after the user has left %s', async (left) => {
    const answer = later();
    server.on('PUT /studio/settings/booking', answer.promise);
    const page = await open('prenotazioni');
    choose(page, 'Massimo sedute al giorno', '2');
    if (left === 'the page') page.leave();
    else await page.turn('gruppo');
    answer.resolve(500);
    await vi.waitFor(() =>
      expect(TestBed.inject(GlobalErrors).shown()?.text()).toBe(
        'Non siamo riusciti a salvare «Massimo sedute al giorno».',
      ),
    );
  });

  it('sends the latest state when the page is closed, whether or not earlier requests have arrived', async () => {
    server.on('PUT /studio/calendar/schedule', later().promise).on('PUT /studio/settings/booking', {});
    const page = await open('disponibilita');
    const flip = (day: number) => {
      page.all('.day [role=switch]')[day - 1].click();
      TestBed.tick();
    };
    const { rules } = SETTINGS.availability;
    // Saturday is switched on and off again, Friday off, and Tuesday off and on again.
    [6, 5, 6, 2, 2].forEach(flip);
    await vi.waitFor(() => expect(writes()).toHaveLength(1));
    window.dispatchEvent(new Event('pagehide'));
    expect(writes()).toHaveLength(2);
    const [first, last] = server.bodies.filter(Boolean) as Required<ScheduleBody>[];
    const daysAfter = (week: readonly WorkingHoursRule[]) =>
      mergeWeekChanges(week, last.from, last.rules).map(({ weekday }) => weekday);
    const withoutTuesday = rules.filter(({ weekday }) => weekday !== 2);
    expect([rules, first.rules, withoutTuesday].map(daysAfter)).toEqual([
      [1, 2, 3, 4],
      [1, 2, 3, 4],
      [1, 2, 3, 4],
    ]);
  });

  it('shows an error beside the change that failed, and can retry it', async () => {
    server
      .on('GET /studio/settings', SETTINGS, 0)
      .on('PUT /studio/settings/booking', 0, settingsWith({ booking: { maxPerDay: 3 } }));
    const page = await open('prenotazioni');
    choose(page, 'Massimo sedute al giorno', '3');
    await vi.waitFor(() => expect(shown()?.booking.maxPerDay).toBeNull());
    await page.settle();
    expect(page.textsOf('vl-card [role=alert]')[0]).toContain(
      'Non sappiamo se siamo riusciti a salvare «Massimo sedute al giorno»: controlla prima di riprovare.',
    );
    await page.tap('Riprova');
    await vi.waitFor(() => expect(shown()?.booking.maxPerDay).toBe(3));
    await page.settle();
    expect(page.textsOf('[role=alert]')).toEqual([]);
  });

  it('hides “Saved” when a later change fails', async () => {
    server.on('PUT /studio/settings/booking', settingsWith({ booking: { maxPerDay: 2 } }), 500);
    const page = await open('prenotazioni');
    choose(page, 'Massimo sedute al giorno', '2');
    await vi.waitFor(() => expect(page.text()).toContain('SALVATO ✓'));
    choose(page, 'Durata predefinita', '4 ore');
    await vi.waitFor(() => expect(page.text()).toContain('Non ho salvato «Durata predefinita».'));
    expect(page.text()).not.toContain('SALVATO');
  });

  it('reverts a rejected change even if the next response covers only other settings', async () => {
    const books = { ...SETTINGS.books, requestLimit: 10 };
    server.on('PUT /studio/settings/payments', 500).on('POST /studio/books', books);
    const page = await open('books');
    const store = TestBed.inject(ArtistSettingsStore);
    const ignore = { stored: () => undefined, failed: () => undefined };
    store.save(
      {
        ...{ type: 'save', target: 'payments', body: { methods: [] } },
        apply: (settings) => ({ ...settings, payments: { ...settings.payments, methods: [] } }),
      },
      ignore,
    );
    server.on('GET /studio/settings', { ...SETTINGS, books });
    choose(page, 'Limite richieste', '10');
    expect(shown()?.payments.methods).toEqual([]);
    await vi.waitFor(() => expect(shown()?.payments.methods).toEqual(['CASH']));
    expect(shown()?.books.requestLimit).toBe(10);
  });

  it('drops pending changes and settings when the user signs out', async () => {
    const answer = later();
    server.on('PUT /studio/settings/booking', answer.promise);
    const page = await open('prenotazioni');
    choose(page, 'Massimo sedute al giorno', '2');
    choose(page, 'Massimo sedute al giorno', '3');
    await vi.waitFor(() => expect(writes()).toHaveLength(1));
    await TestBed.inject(AuthService).logout();
    answer.resolve(settingsWith({ booking: { maxPerDay: 2 } }));
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(writes()).toEqual(['PUT /studio/settings/booking', 'POST /auth/logout']);
    expect(shown()).toBeNull();
  });
});

it('keeps showing the loaded settings if reloading them fails', async () => {
  server.on('GET /studio/settings', 500, SETTINGS, 500);
  const page = await open('prenotazioni');
  expect(page.text()).toContain('Non riesco a caricare le impostazioni');
  await page.tap('Riprova');
  expect(value(page, 'Massimo sedute')).toBe('NESSUN LIMITE');
  const again = TestBed.createComponent(ArtistSettingsPage);
  again.componentRef.setInput('gruppo', 'prenotazioni');
  await again.whenStable();
  expect(again.nativeElement.textContent).toContain('Massimo sedute');
  expect(again.nativeElement.textContent).not.toContain('Non riesco a caricare');
});

it('reloads settings changed on another device when the page becomes visible again', async () => {
  server.on('GET /studio/settings', SETTINGS, settingsWith({ booking: { maxPerDay: 2 } }));
  const page = await open('prenotazioni');
  document.dispatchEvent(new Event('visibilitychange'));
  await page.settle();
  expect(value(page, 'Massimo sedute')).toBe('2');
});

it('redirects from an unknown group to the list of groups', async () => {
  const page = await open('nulla');
  expect(TestBed.inject(Router).url).toBe('/artista/impostazioni');
  expect(page.textsOf('a strong')).toHaveLength(7);
});

it('switches the language without waiting for the server', async () => {
  server.on('PATCH /me', later().promise);
  const page = await open('account');
  choose(page, 'Lingua', 'English');
  expect(TestBed.inject(LocaleService).locale()).toBe('en');
  await vi.waitFor(() => expect(server.bodies).toContainEqual({ locale: 'en' }));
});

describe('the linked calendar', () => {
  it('resets a switch if saving it fails', async () => {
    const answer = later();
    server
      .on('GET /studio/calendar/link', { ...LINK, connected: true, accountEmail: 'nina@gmail.com' })
      .on('PATCH /studio/calendar/link', answer.promise);
    const page = await open('disponibilita');
    const isOn = () => page.find('Leggi gli impegni')?.ariaChecked;
    page.find('Leggi gli impegni')?.click();
    TestBed.tick();
    expect(isOn()).toBe('false');
    answer.resolve(500);
    await page.settle();
    expect(isOn()).toBe('true');
    expect(page.textsOf('[role=alert]')[0]).toContain('Non ho salvato «Leggi gli impegni».');
  });
});

describe('new working hours', () => {
  const outside = {
    outside: [
      {
        ...{ appointmentId: 'a', startsAt: '2026-05-07T16:00:00.000Z', endsAt: '2026-05-07T18:00:00.000Z' },
        ...{ projectWord: null, client: { firstName: 'Marta', lastInitial: 'R' } },
      },
    ],
  };

  it('need confirmation if an appointment falls outside them', async () => {
    server
      .on('POST /studio/calendar/schedule/check-week', outside)
      .on('PUT /studio/calendar/schedule', SETTINGS.availability.rules);
    const page = await open('disponibilita');
    choose(page, 'Chiusura', '18:00');
    await page.settle();
    expect(page.text()).toContain('Con la giornata 10:00 – 18:00, un appuntamento resta fuori.');
    await page.tap('Lascia come era');
    expect(value(page, 'Chiusura')).toBe('20:00');
    choose(page, 'Chiusura', '18:00');
    await page.settle();
    await page.tap('Applica comunque');
    await vi.waitFor(() => expect(writes().at(-1)).toBe('PUT /studio/calendar/schedule'));
    const body = server.bodies.at(-1) as { rules: ArtistSettings['availability']['rules'] };
    expect(body.rules.map(({ endMin }) => endMin)).toEqual([1080, 1080, 1080, 1080, 1080]);
  });

  it('keep a day that was switched on during the check', async () => {
    const looking = later();
    const { rules } = SETTINGS.availability;
    server
      .on('POST /studio/calendar/schedule/check-week', looking.promise, { outside: [] })
      .on('PUT /studio/calendar/schedule', [...rules, { ...rules[0], weekday: 6 }]);
    const page = await open('disponibilita');
    choose(page, 'Chiusura', '18:00');
    page.all('.day [role=switch]')[5].click();
    looking.resolve({ outside: [] });
    await vi.waitFor(() => expect(writes()).toHaveLength(4));
    const saved = server.bodies.at(-1) as { rules: typeof rules };
    expect(saved.rules.map(({ weekday, endMin }) => [weekday, endMin])).toEqual(
      [1, 2, 3, 4, 5, 6].map((weekday) => [weekday, 1080]),
    );
  });

  it('don’t overwrite a day that has got different hours in the meantime', async () => {
    const { rules } = SETTINGS.availability;
    const wednesdayLater = rules.map((rule) => (rule.weekday === 3 ? { ...rule, startMin: 840 } : rule));
    server
      .on('GET /studio/settings', SETTINGS, settingsWith({ availability: { rules: wednesdayLater } }))
      .on('POST /studio/calendar/schedule/check-week', { outside: [] })
      .on('PUT /studio/calendar/schedule', rules);
    const page = await open('disponibilita');
    choose(page, 'Apertura', '11:00');
    await vi.waitFor(() => expect(writes().at(-1)).toBe('PUT /studio/calendar/schedule'));
    const saved = server.bodies.at(-1) as { rules: typeof rules };
    expect(saved.rules.map(({ startMin }) => startMin)).toEqual([660, 660, 840, 660, 660]);
  });

  it('can be set for single days in a sheet', async () => {
    server
      .on('POST /studio/calendar/schedule/check-week', 0, { outside: [] })
      .on('PUT /studio/calendar/schedule', SETTINGS.availability.rules);
    const page = await open('disponibilita');
    await page.tap('Scegli gli orari giorno per giorno');
    expect(page.find('Salva gli orari')?.ariaDisabled).toBe('true');
    page.all('#hs-6-switch')[0].click();
    await page.settle();
    await page.tap('Salva gli orari');
    expect(page.textsOf('vl-sheet [role=alert]')[0]).toContain('Non ho controllato gli orari.');
    await page.tap('Salva gli orari');
    await vi.waitFor(() => expect(writes().at(-1)).toBe('PUT /studio/calendar/schedule'));
    expect(page.all('vl-sheet dialog')).toEqual([]);
  });
});

const visit = (firstName: string, day: string) => ({
  ...{ appointmentId: firstName, client: { firstName, lastInitial: 'R' }, projectWord: null },
  ...{ startsAt: `${day}T08:00:00.000Z`, endsAt: `${day}T10:00:00.000Z` },
});

it('lists the appointments during days off, and sends only the changed fields', async () => {
  const old = { id: 'old', startsOn: '2026-08-01', endsOn: '2026-08-10', note: null };
  // The start date was changed on another device in the meantime.
  const changed = { ...old, startsOn: '2026-08-03', note: 'Ferie' };
  server
    .on('GET /studio/settings', settingsWith({ availability: { unavailable: [old] } }))
    .on('POST /studio/calendar/schedule/check-week', {
      outside: [visit('Marta', '2026-08-10'), visit('Ugo', '2026-08-11')],
    })
    .on('PATCH /studio/unavailable/old', 0, changed);
  const page = await open('disponibilita');
  await page.tap('Modifica: Non disponibile');
  await page.fill('Ferie', 'Ferie');
  await page.tap('Salva il periodo');
  const [booked, ...problems] = page.textsOf('vl-sheet [role=alert]');
  expect([booked.includes('Marta R.'), booked.includes('Ugo R.')]).toEqual([true, false]);
  expect(problems).toEqual([
    'Non sappiamo se siamo riusciti a salvare i giorni di assenza: controlla prima di riprovare.',
  ]);
  await page.tap('Salva il periodo');
  expect(server.bodies.at(-1)).toEqual({ note: 'Ferie' });
  expect(shown()?.availability.unavailable).toEqual([changed]);
  // The appointment still has to be moved or cancelled, so the sheet links to it in the calendar.
  const link = page.find('Marta R.') as HTMLAnchorElement;
  expect(link.getAttribute('href')).toBe(
    '/artista/calendario?giorno=2026-08-10&vista=giorno&appuntamento=Marta',
  );
  await page.tap('Chiudi');
  expect(page.all('vl-sheet dialog')).toEqual([]);
});

it('keeps the last day of a guest spot when the first day changes', async () => {
  server.on('POST /studio/settings/windows', SETTINGS);
  const page = await open('disponibilita');
  await page.tap('Aggiungi: Guest spot');
  await page.fill('Bologna', 'Bologna');
  const [from, to] = page.all('input[type=date]') as HTMLInputElement[];
  const pick = async (field: HTMLInputElement, day: string) => {
    field.value = day;
    field.dispatchEvent(new Event('input'));
    await page.settle();
  };
  await pick(from, '2027-01-10');
  await pick(to, '2027-01-14');
  await pick(from, '2027-01-11');
  await page.submit();
  expect(server.bodies.at(-1)).toMatchObject({
    startsAt: '2027-01-11T09:00:00.000Z',
    endsAt: '2027-01-14T19:00:00.000Z',
  });
});

it('lists the appointments during a guest spot, and sends only its changed fields', async () => {
  const spot = {
    ...{ id: 'g1', kind: 'GUEST_SPOT' as const, title: 'Guest spot a Bologna', city: 'Bologna', venue: null },
    ...{ startsAt: '2027-01-11T08:30:00.000Z', endsAt: '2027-01-14T19:00:00.000Z' },
    ...{ walkIns: false, flashOnly: false },
  };
  server
    .on('GET /studio/settings', settingsWith({ availability: { guestSpots: [spot] } }))
    .on('POST /studio/calendar/schedule/check-week', { outside: [visit('Marta', '2027-01-14')] })
    .on('PATCH /studio/settings/windows/g1', SETTINGS);
  const page = await open('disponibilita');
  await page.tap('Modifica: Bologna');
  expect(page.textsOf('vl-sheet [role=alert]')[0]).toContain('Marta R.');
  await page.fill('Bologna', 'Modena');
  await page.submit();
  expect(server.bodies.at(-1)).toEqual({ title: 'Guest spot a Modena', city: 'Modena' });
});

it.each(['Esci dagli altri dispositivi', 'Cambia password'])(
  'offers at «%s» to replace the calendar feed’s URL too',
  async (row) => {
    server.on('POST /studio/calendar/feed/rotate', LINK);
    const page = await open('account');
    await page.tap(row);
    expect(page.text()).toContain('Il link del calendario resta valido');
    await page.tap('Rigenera il link');
    await page.tap('Tocca ancora per rigenerarlo');
    expect(writes()).toEqual(['POST /studio/calendar/feed/rotate']);
    expect(page.text()).toContain('il link di prima non funziona più');
  },
);

it('replaces the calendar feed’s URL only on the second tap', async () => {
  const renewed = { ...LINK, feedUrl: 'https://vellora.example/api/calendars/new.ics' };
  server.on('POST /studio/calendar/feed/rotate', renewed);
  const page = await open('disponibilita');
  await page.tap('Aggiungi gli appuntamenti ad Apple');
  expect(page.textsOf('.address')).toEqual(['vellora.example/api/calendars/secret.ics']);
  await page.tap('Rigenera il link');
  expect(writes()).toEqual([]);
  await page.tap('Tocca ancora per rigenerarlo');
  expect(page.textsOf('.address')).toEqual(['vellora.example/api/calendars/new.ics']);
});
