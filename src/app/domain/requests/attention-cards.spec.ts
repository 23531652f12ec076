import { describe, expect, it } from 'vitest';
import type { ArtistAttentionCard } from '../../../../contract/requests.ts';
import type { StudioAttentionCard } from '../../../../contract/studios.ts';
import { inCatalogue } from '../translate.ts';
import { artistAttentionView, studioAttentionView } from './attention-cards.ts';

const client = { firstName: 'Marta', lastInitial: 'R' };

describe('an artist’s attention card', () => {
  const textsOf = (kind: ArtistAttentionCard['kind'], data: ArtistAttentionCard['data']) => {
    const card = { id: '1', tone: 'amber', accent: false, primary: 'OPEN_REQUEST', alt: null } as const;
    const { tag, title, sub, cta } = artistAttentionView({ ...card, kind, data });
    return [tag, title, sub, cta];
  };

  it.each<[ArtistAttentionCard['kind'], ArtistAttentionCard['data'], string[]]>([
    [
      'REQUEST_STALE',
      { daysWaiting: 1, zones: ['Avambraccio sx', 'Polso sx'], style: 'Fineline', sizeCm: 12, client },
      [
        'FERMA DA 1 GIORNO',
        'Avambraccio sx + Polso sx · fineline · 12 cm',
        'Marta R. · la promessa al cliente è una risposta.',
        'Rispondi',
      ],
    ],
    [
      'REQUEST_NEW',
      { fit: 86.4, lookingFor: true, style: 'Dotwork', client },
      ['NUOVA · 86% FIT', 'Dotwork', 'È tra i lavori che stai cercando.', 'Apri'],
    ],
    ['REQUEST_NEW', { client }, ['NUOVA', '', 'Marta R. · aspetta la tua risposta.', 'Apri']],
    // The client has deleted their account.
    [
      'REQUEST_NEW',
      { client: { firstName: '', lastInitial: null } },
      ['NUOVA', '', 'Aspetta la tua risposta.', 'Apri'],
    ],
    [
      'MOVE_ASKED',
      { client, date: '2026-05-08' },
      ['SPOSTAMENTO RICHIESTO', 'Marta R. · 8 maggio', 'Aspetta la tua risposta.', 'Apri'],
    ],
    [
      'UNCONFIRMED',
      { client, date: '2026-05-08' },
      ['DA CONFERMARE', 'Marta R. · 8 maggio', 'Aspetta la tua risposta.', 'Apri'],
    ],
    [
      'CLIENT_WHILE_AWAY',
      { client, date: '2026-05-08' },
      ['NON CI SEI', 'Marta R. · 8 maggio', 'Sposta o annulla l’appuntamento.', 'Apri'],
    ],
    [
      'GUEST_SPOT_EMPTY',
      { city: 'Bologna', date: '2026-05-08', emptyChairs: 1 },
      [
        'GUEST SPOT · BOLOGNA',
        '1 sedia vuota l’8 maggio',
        'Pubblica le ore libere e ti dico chi può prenderle.',
        'Apri',
      ],
    ],
    [
      'OPEN_SLOT_CLAIMS',
      { claimCount: 3 },
      [
        'SLOT LIBERATO',
        '3 persone vogliono lo slot',
        'Scegli chi si siede: gli altri restano in lista.',
        'Apri',
      ],
    ],
  ])('has the right texts for %s with %j', (kind, data, texts) => {
    expect(textsOf(kind, data)).toEqual(texts);
  });

  it('says how long the books have been closed, except for 0 days', () => {
    expect([0, 1, 34].map((closedDays) => textsOf('BOOKS_CLOSED', { closedDays })[0])).toEqual([
      'BOOKS CHIUSI',
      'BOOKS CHIUSI DA 1 GIORNO',
      'BOOKS CHIUSI DA 34 GIORNI',
    ]);
  });
});

describe('a studio’s attention card', () => {
  const viewOf = (kind: StudioAttentionCard['kind'], data: StudioAttentionCard['data']) =>
    studioAttentionView(
      { id: '1', tone: 'red', accent: false, target: 'AGENDA', kind, data },
      'Europe/Rome',
      '2026-05-04',
    );
  const on = (day: string) => ({ startsAt: `${day}T08:00:00.000Z`, endsAt: `${day}T10:00:00.000Z` });

  it.each<[StudioAttentionCard['kind'], StudioAttentionCard['data'], string, string]>([
    [
      'STATION_CONFLICT',
      { stationName: 'Sedia 2', names: ['Ada', 'Ugo'], ...on('2026-05-04') },
      'Sedia 2 prenotata due volte',
      'Ada e Ugo dalle 10:00 alle 12:00.',
    ],
    [
      'STATION_CONFLICT',
      on('2026-05-05'),
      'Una postazione prenotata due volte',
      'Domani dalle 10:00 alle 12:00.',
    ],
    [
      'ARTIST_CONFLICT',
      { guestName: 'Ada', names: ['Ada', 'Ugo'], ...on('2026-05-06') },
      'Ada ha un cliente fuori dalle sue date',
      'Ugo mercoledì 6 dalle 10:00 alle 12:00.',
    ],
    [
      'ARTIST_CONFLICT',
      { guestName: 'Ada', away: true, names: ['Ada', 'Ugo'], ...on('2026-05-06') },
      'Ada non c’è, ma ha un cliente',
      'Ugo mercoledì 6 dalle 10:00 alle 12:00.',
    ],
    [
      'STATION_CONFLICT',
      { names: ['Ada', 'Ugo'], ...on('2026-05-27') },
      'Una postazione prenotata due volte',
      'Ada e Ugo mercoledì 27 maggio dalle 10:00 alle 12:00.',
    ],
    [
      'ARTIST_CONFLICT',
      { artistName: 'Ada' },
      'Ada ha due clienti alla stessa ora',
      'Due appuntamenti insieme.',
    ],
    [
      'GUEST_ARRIVING',
      { guestName: 'Ada', days: 3 },
      'Ada arriva fra 3 giorni',
      'Controlla postazione e orari prima che arrivi.',
    ],
    [
      'GUEST_ARRIVING',
      { guestName: 'Ada', days: 3, accepted: false },
      'Ada non ha ancora risposto',
      'Fra 3 giorni: deve ancora accettare',
    ],
    [
      'STALE_REQUEST',
      { zones: ['Coscia sx'] },
      'Richiesta senza artista',
      'Coscia sx · nessuno l’ha ancora presa.',
    ],
  ])('has the right title and text for %s with %j', (kind, data, title, sub) => {
    expect(viewOf(kind, data)).toMatchObject({ title, sub });
  });

  it('spells out small numbers in Italian only', () => {
    const title = (count: number) => viewOf('UNASSIGNED', { count }).title;
    expect([1, 4, 12].map(title)).toEqual([
      'Una richiesta in coda',
      'Quattro richieste in coda',
      '12 richieste in coda',
    ]);
    expect(inCatalogue({ locale: 'en', messages: new Map() }, () => title(4))).toBe('4 richieste in coda');
  });
});
