import { describe, expect, it } from 'vitest';
import type { AssignCandidate, StudioRequestDetail } from '../../../../../contract/studio-requests.ts';
import { inCatalogue } from '../../../domain/translate.ts';
import { defaultCandidateId, localizeDateLabel, sortAssignCandidates } from './candidates.ts';
import { fakeRequest } from './fake-request.ts';
import {
  eventWhenLabel,
  studioContactRows,
  studioRequestActions,
  studioRequestEvents,
} from './request-details.ts';
import { budgetLabelText, studioRequestCard } from './request-texts.ts';

const NOW = Date.parse('2026-05-05T08:00:00Z');
const nina = { id: 'm2', name: 'Nina Ferri' };
const assigned = { state: 'ASSIGNED', assignee: nina, assignedAt: '2026-05-05T07:00:00Z' } as const;
const closed = { state: 'ARCHIVED', archivedAt: '2026-05-05T07:00:00Z' } as const;

it.each<[Partial<StudioRequestDetail>, object]>([
  [
    {},
    {
      tag: 'SENZA ARTISTA',
      warn: true,
      age: '24 ore fa',
      title: 'Avambraccio dx, fineline',
      spec: '12 cm · 300–600 € · entro 3 mesi',
      who: 'Marta R. · Monza',
      cta: 'Assegna',
    },
  ],
  [{ receivedAt: '2026-05-04T08:01:00Z' }, { warn: false }],
  [
    { ...assigned, submissionState: 'NEW' },
    {
      tag: 'NINA FERRI',
      age: 'assegnata 1 ora fa',
      spec: '12 cm · 300–600 € · proposta da mandare',
      warn: false,
    },
  ],
  [
    { ...assigned, session: { status: 'PENDING', startsAt: '2026-05-12T08:00:00Z' } },
    { spec: '12 cm · 300–600 € · prima seduta 12 mag' },
  ],
  [
    { ...assigned, session: { status: 'PENDING', startsAt: '2026-05-12T08:00:00Z', isOnly: true } },
    { spec: '12 cm · 300–600 € · seduta del 12 mag' },
  ],
  [
    { ...assigned, submissionState: 'QUOTED', needs: 'CHANGE' },
    { spec: '12 cm · 300–600 € · modifica richiesta' },
  ],
  [
    { ...assigned, submissionState: 'QUOTED', needs: 'DATES' },
    { spec: '12 cm · 300–600 € · servono nuove date' },
  ],
  [
    { ...closed, session: { status: 'CONFIRMED', startsAt: '2026-05-12T08:00:00Z' } },
    { tag: 'CHIUSA', spec: '12 cm · 300–600 € · prima seduta 12 mag' },
  ],
  [{ state: 'ASSIGNED' }, { tag: 'ASSEGNATA', age: 'arrivata 24 ore fa' }],
  [
    { ...closed, archiveReason: 'Cliente sparito.' },
    { tag: 'DECLINATA', age: 'chiusa 1 ora fa', spec: '12 cm · 300–600 € · cliente sparito', cta: 'Riapri' },
  ],
  [
    {
      ...closed,
      archiveReason: 'Tatuata.',
      session: { status: 'CANCELLED', startsAt: '2026-05-12T08:00:00Z' },
    },
    { tag: 'TATUATA', spec: '12 cm · 300–600 € · entro 3 mesi' },
  ],
  [
    { zones: [], placementLabel: '', styles: [], styleLabel: '' },
    { title: 'Zona da definire, stile aperto' },
  ],
])('summarises a request with %o on its card', (change, card) => {
  expect(studioRequestCard(fakeRequest(change), NOW)).toMatchObject(card);
});

it.each([
  ['300-600 €', '300–600 €'],
  ['1.200+', 'oltre 1200 €'],
  ['Oltre 1200', 'oltre 1200 €'],
  ['0 - 300', 'fino a 300 €'],
  ['Fino a 300 €', 'fino a 300 €'],
  ['600/600', '600 €'],
  ['da vedere', 'da vedere'],
])('formats the budget "%s" as "%s"', (label, text) => {
  expect(budgetLabelText(label)).toBe(text);
});

describe('the history of a request', () => {
  const texts = (change: Partial<StudioRequestDetail>) =>
    studioRequestEvents(fakeRequest(change), NOW).map(({ when, text }) => `${when} ${text}`);

  it('is in chronological order', () => {
    expect(texts({ ...assigned, assignedByName: 'Paola' })).toEqual([
      'IERI · 10:00 Arrivata allo studio, senza un artista scelto.',
      'OGGI · 09:00 Paola l’ha assegnata a Nina Ferri.',
    ]);
    expect(texts({ ...assigned, assignedByName: 'Nina Ferri' })[1]).toContain('Nina Ferri l’ha presa.');
    expect(texts({ ...assigned, source: 'DIRECT' })).toEqual([
      'IERI · 10:00 Arrivata dalla pagina dello studio: il cliente ha scelto Nina Ferri.',
    ]);
    expect(texts({ ...assigned, source: 'DIRECT', assignedByName: 'Paola' })).toEqual([
      'IERI · 10:00 Arrivata dalla pagina dello studio.',
      'OGGI · 09:00 Paola l’ha assegnata a Nina Ferri.',
    ]);
    expect(texts({ source: 'DIRECT' })).toEqual(['IERI · 10:00 Arrivata dalla pagina dello studio.']);
    expect(texts({ ...closed, archiveReason: 'Archiviata dallo studio.' })[1]).toContain(
      'Chiusa: archiviata dallo studio.',
    );
  });
  it('names the place of a session outside the studio, or says that the artist won’t be there', () => {
    const session = { status: 'CONFIRMED', startsAt: '2026-05-05T12:00:00Z' } as const;
    expect(texts({ ...assigned, session }).at(-1)).toBe('OGGI · 14:00 Seduta con Nina Ferri.');
    expect(texts({ ...assigned, session, sessionPlace: 'Giglio, Firenze' }).at(-1)).toBe(
      'OGGI · 14:00 Seduta con Nina Ferri. Fuori dallo studio: Giglio, Firenze.',
    );
    expect(texts({ ...assigned, session, sessionPlace: null }).at(-1)).toBe(
      'OGGI · 14:00 Seduta con Nina Ferri. Nina Ferri quel giorno non ci sarà.',
    );
  });
  it('includes the year if it isn’t the current one', () => {
    expect(eventWhenLabel(Date.parse('2025-12-03T11:00:00Z'), NOW, 'Europe/Rome')).toBe('3 DIC 2025 · 12:00');
  });
});

it('links to a phone number without spaces and extra plus signs', () => {
  const contact = { name: null, email: null, phone: null };
  const request = fakeRequest({ contact: { email: null, phone: '+39 333 +12' } });
  expect(studioContactRows({ ...request, brief: { ...request.brief, contact } })).toMatchObject([
    { id: 'name', value: 'Marta R.' },
    { id: 'phone', value: '+39 333 +12', href: 'tel:+3933312' },
  ]);
});

const [desk, artist] = [
  { ownOnly: false, myMemberId: 'm1', isArtist: false },
  { ownOnly: true, myMemberId: 'm2', isArtist: true },
];
it.each([
  [{}, desk, { assign: 'Assegna', archive: true, reopen: false, own: null }],
  [assigned, desk, { assign: 'Cambia artista', archive: true, reopen: false, own: null }],
  [closed, desk, { assign: null, archive: false, reopen: true, own: null }],
  [assigned, artist, { assign: null, archive: true, reopen: false, own: 'x' }],
  [{ ...closed, assignee: nina }, artist, { assign: null, archive: false, reopen: true, own: 'x' }],
  [closed, artist, { assign: null, archive: false, reopen: false, own: null }],
])('a request with %o offers its viewer %o the actions %o', (change, viewer, actions) => {
  expect(studioRequestActions(fakeRequest({ submissionId: 'x', ...change }), viewer)).toEqual(actions);
});

describe('the candidates for a request', () => {
  const candidate = (memberId: string, fit: AssignCandidate['fit'], more: Partial<AssignCandidate> = {}) => ({
    memberId,
    name: memberId,
    fit,
    checks: [],
    booksStatus: 'OPEN' as const,
    availabilityLabel: '2 slot in marzo',
    ...more,
  });

  it('are sorted by fit, with reasons worded for the desk instead of the artist', () => {
    const checks = [
      { ok: false, text: 'zona nuova per te: costato sx' },
      { ok: true, text: 'stile coerente col tuo portfolio' },
    ];
    const found = sortAssignCandidates([
      candidate('a', 'LOW', { booksStatus: 'CLOSED' }),
      candidate('b', 'EXCELLENT', { checks }),
      candidate('c', 'GOOD', { availabilityLabel: '', guestDatesLabel: '12–15 mar', booksStatus: 'SOON' }),
      candidate('d', 'EXCELLENT'),
    ]);
    expect(found.map(({ memberId, sub }) => [memberId, sub])).toEqual([
      ['b', '2 slot in marzo · books aperti'],
      ['d', '2 slot in marzo · books aperti'],
      ['c', 'Guest 12–15 mar · books in apertura'],
      ['a', 'Books chiusi'],
    ]);
    expect(found[0].reasons.map(({ text }) => text)).toEqual([
      'Stile coerente col portfolio',
      'Zona nuova: costato sx',
    ]);
    expect(defaultCandidateId(found, { state: 'ASSIGNED', assignee: { id: 'b', name: 'b' } })).toBe('d');
    expect(
      defaultCandidateId(found.slice(0, 1), { state: 'ASSIGNED', assignee: { id: 'b', name: 'b' } }),
    ).toBe('b');
  });

  it.each([
    ['3 apr', '3 Apr'],
    ['12–15 mar', '12–15 Mar'],
    ['28 mar – 2 apr', '28 Mar – 2 Apr'],
    ['12 xyz', '12 xyz'],
    ['12 mar–15 mar', '12 mar–15 mar'],
  ])('show the date "%s" in English as "%s"', (label, text) => {
    const now = new Date('2026-02-01');
    const english = inCatalogue({ locale: 'en', messages: new Map() }, () => localizeDateLabel(label, now));
    expect(english).toBe(text);
  });
});
