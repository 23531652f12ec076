import { describe, expect, it } from 'vitest';
import type { ArtistRequest } from '../../../../contract/requests.ts';
import { inCatalogue } from '../../domain/translate.ts';
import { DECLINE, fakeRequest, PROPOSAL } from './fake-request.ts';
import { requestRowView, requestTitle, sortByFit, sortByNews } from './request-rows.ts';

/** Noon on Tuesday 5 May in Rome. */
const NOW = '2026-05-05T10:00:00.000Z';
const rowOf = (changes: Partial<ArtistRequest>, now = NOW) => requestRowView(fakeRequest(changes), now);

describe('a row of the request list', () => {
  it.each<[string, Partial<ArtistRequest>, string, string]>([
    [
      'new',
      { sizeCm: 12, budget: { minCents: 30_000, maxCents: 60_000 }, timeWindow: 'WITHIN_6_MONTHS' },
      '12 cm · 300–600 € · entro 6 mesi',
      'Marta R. · Monza · ieri',
    ],
    [
      'proposal sent',
      { tab: 'in-corso', micro: 'PROPOSAL_SENT', proposal: PROPOSAL },
      'budget da valutare · tre date proposte',
      'Marta R. · Monza · proposta inviata · in attesa da 2 giorni',
    ],
    [
      'proposal sent, change requested',
      {
        tab: 'in-corso',
        micro: 'PROPOSAL_SENT',
        proposal: PROPOSAL,
        needs: 'CHANGE',
        waitsSince: '2026-05-05T08:00:00.000Z',
      },
      'budget da valutare · tre date proposte',
      'Marta R. · Monza · modifica richiesta · in attesa da oggi',
    ],
    [
      'proposal sent, but all its dates are taken',
      { tab: 'in-corso', micro: 'PROPOSAL_SENT', needs: 'DATES', proposal: { ...PROPOSAL, slotCount: 0 } },
      'budget da valutare · inviata il 3 mag',
      'Marta R. · Monza · servono nuove date',
    ],
    [
      'proposal with one date sent',
      {
        tab: 'in-corso',
        micro: 'PROPOSAL_SENT',
        proposal: { ...PROPOSAL, slotCount: 1, sentAt: null },
        respondedAt: '2026-05-05T09:00:00.000Z',
      },
      'budget da valutare · inviata il 5 mag',
      'Marta R. · Monza · proposta inviata · in attesa da oggi',
    ],
    [
      'information requested',
      { tab: 'in-corso', micro: 'INFO_REQUESTED', infoRequest: { preset: 'ZONE_PHOTO', askedAt: null } },
      'budget da valutare · chiesto foto della zona',
      'Marta R. · Monza · info richieste · chiesto ieri',
    ],
    [
      'date chosen, waiting for the deposit',
      {
        tab: 'in-corso',
        micro: 'DATE_CHOSEN',
        deposit: { amountCents: 10_000, state: 'DUE' },
        firstSessionAt: '2026-05-12T12:00:00.000Z',
        bookedAt: '2026-05-05T08:00:00.000Z',
      },
      'budget da valutare · 12 mag, caparra 100 €',
      'Marta R. · Monza · attesa caparra · data scelta oggi',
    ],
    [
      'date chosen without a deposit',
      { tab: 'in-corso', micro: 'DATE_CHOSEN', deposit: { amountCents: 0, state: 'NONE' } },
      'budget da valutare',
      'Marta R. · Monza · data scelta ieri',
    ],
    [
      'booked',
      {
        tab: 'prenotate',
        firstSessionAt: '2026-05-12T12:00:00.000Z',
        deposit: { amountCents: 10_000, state: 'PAID_VERIFIED' },
      },
      'budget da valutare · prima seduta 12 mag',
      'Marta R. · Monza · caparra pagata · data scelta ieri',
    ],
    [
      'booked for the only session',
      {
        tab: 'prenotate',
        firstSessionAt: '2026-05-12T12:00:00.000Z',
        proposal: { ...PROPOSAL, sessions: 1 },
      },
      'budget da valutare · seduta del 12 mag',
      'Marta R. · Monza · data scelta ieri',
    ],
    [
      'declined',
      { tab: 'declinate', decline: DECLINE },
      'budget da valutare · agenda piena',
      'Marta R. · Monza · declinata ieri',
    ],
    [
      'withdrawn',
      { tab: 'declinate', decline: { ...DECLINE, byClient: true } },
      'budget da valutare · ritirata dal cliente',
      'Marta R. · Monza · ritirata ieri',
    ],
    [
      'passed to a colleague',
      { tab: 'declinate', decline: { ...DECLINE, passedTo: 'Nadia' } },
      'budget da valutare · passata a Nadia',
      'Marta R. · Monza · passata ieri',
    ],
    [
      'taken back by the studio',
      { tab: 'declinate', decline: { ...DECLINE, passedTo: 'Ago Nero', returned: true } },
      'budget da valutare · tornata ad Ago Nero',
      'Marta R. · Monza · ieri',
    ],
  ])('shows the details and the progress of a request: %s', (_, changes, spec, meta) => {
    expect(rowOf(changes)).toMatchObject({ spec, meta });
  });

  it('shows the age in minutes or hours only for today', () => {
    const ageAt = (now: string) => rowOf({}, now).meta.split(' · ').at(-1);
    expect(
      ['07:59', '08:01', '08:59', '09:01', '21:59', '22:01'].map((time) => ageAt(`2026-05-04T${time}:00Z`)),
    ).toEqual(['adesso', 'un minuto fa', '59 minuti fa', 'un’ora fa', '13 ore fa', 'ieri']);
    expect(inCatalogue({ locale: 'en', messages: new Map() }, () => ageAt('2026-05-04T08:05:00Z'))).toBe(
      '5 minutes ago',
    );
  });

  it('highlights a fit from 70%, and hides distances below half a kilometre', () => {
    expect([69.4, 69.5].map((fit) => [rowOf({ fit }).fit, rowOf({ fit }).strong])).toEqual([
      ['69%', false],
      ['70%', true],
    ]);
    const from = (distanceKm: number) => rowOf({ client: { ...fakeRequest().client, distanceKm } }).meta;
    expect([0.4, 14.6].map(from)).toEqual(['Marta R. · Monza · ieri', 'Marta R. · Monza · 15 km · ieri']);
  });
});

it('uses the client’s title for a request, or else its zones and style', () => {
  const styles = [{ slug: 'fineline', name: 'Fineline' }];
  const zones = ['Polso sx', 'Mano sx'];
  expect(
    [{ title: ' Lupo ', zones }, { title: ' ', zones, styles }, { styles }, {}].map((changes) =>
      requestTitle(fakeRequest(changes)),
    ),
  ).toEqual(['Lupo', 'Polso sx + Mano sx, fineline', 'Fineline', 'Richiesta senza titolo']);
});

it('sorts by fit, then by date with the newest first', () => {
  const requests = [
    fakeRequest({ id: 'old', fit: 80 }),
    fakeRequest({ id: 'new', fit: 80, receivedAt: '2026-05-04T09:00:00.000Z' }),
    fakeRequest({ id: 'best', fit: 80.1 }),
  ];
  expect(sortByFit(requests).map(({ id }) => id)).toEqual(['best', 'new', 'old']);
});

it('sorts booked and closed requests by date, regardless of fit', () => {
  const requests = [
    fakeRequest({ id: 'old', fit: 90, decline: { ...DECLINE, at: '2026-05-03T09:00:00.000Z' } }),
    fakeRequest({ id: 'new', fit: 10, bookedAt: '2026-05-04T09:00:00.000Z' }),
  ];
  expect(sortByNews(requests).map(({ id }) => id)).toEqual(['new', 'old']);
});
