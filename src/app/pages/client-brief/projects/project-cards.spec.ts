import { describe, expect, it } from 'vitest';
import type { Project, Reply } from '../../../../../contract/projects.ts';
import { FAKE_PLACE, fakeProject, fakeProposal, fakeReply } from '../fake-project.ts';
import { projectCards, replyRow, type SentCard } from './project-cards.ts';

const OVER = 'Con lo stesso progetto puoi cercare altri artisti.';
const NOW = '2026-05-04T10:00:00.000Z';

function sent(publicToken: string, ...replies: Reply[]): Project {
  return fakeProject({ publicToken, status: 'SENT', replies });
}

const sitting = (startsAt: string, endsAt: string) =>
  fakeReply('BOOKED', { appointment: { startsAt, endsAt, place: FAKE_PLACE, deposit: null } });
/** Booked, with the first of two sessions yesterday. */
const BETWEEN = sitting('2026-05-03T08:00:00.000Z', '2026-05-03T12:00:00.000Z');
const PAST_MIDNIGHT = sitting('2026-05-03T20:00:00.000Z', '2026-05-04T11:00:00.000Z');
const offer = fakeProposal({ estimatedHours: 2.5, sessions: 2, slotCount: 2 });

it('lists projects that wait for the client first, and settled ones last', () => {
  const projects = [
    sent('booked', fakeReply('BOOKED'), fakeReply('PROPOSAL')),
    fakeProject({ publicToken: 'draft' }),
    sent('waiting', fakeReply('WAITING')),
    sent('action', fakeReply('PROPOSAL')),
    sent('waiting too', fakeReply('DECLINED')),
  ];
  expect(projectCards(projects, NOW).map(({ token }) => token)).toEqual([
    'action',
    'waiting',
    'waiting too',
    'draft',
    'booked',
  ]);
});

it.each([
  [[fakeReply('WAITING')], 'In attesa di 1 risposta', false, 'IN ATTESA', 'none'],
  [[fakeReply('WAITING'), fakeReply('WAITING')], 'In attesa di 2 risposte', false, 'IN ATTESA', 'none'],
  [[fakeReply('DECLINED'), fakeReply('WAITING')], '1 su 2 ha risposto', false, 'IN ATTESA', 'none'],
  [[fakeReply('PROPOSAL'), fakeReply('INFO_REQUESTED')], '2 su 2 hanno risposto', true, '2 AZIONI', 'amber'],
  [
    [fakeReply('WITHDRAWN'), fakeReply('GONE'), fakeReply('DECLINED'), fakeReply('WAITING')],
    ...(['1 su 2 ha risposto', false, 'IN ATTESA', 'none'] as const),
  ],
  [[fakeReply('TO_CONFIRM')], '1 su 1 ha risposto', true, 'IN ATTESA', 'none'],
  [[fakeReply('PROPOSAL', { changeRequestedAt: NOW })], '1 su 1 ha risposto', true, 'IN ATTESA', 'none'],
  [[fakeReply('BOOKED')], '1 su 1 ha risposto', true, 'PRENOTATO', 'lime'],
  [[BETWEEN], '1 su 1 ha risposto', true, 'SEDUTA FATTA', 'none'],
  [[PAST_MIDNIGHT], '1 su 1 ha risposto', true, 'PRENOTATO', 'lime'],
  [[fakeReply('DONE')], '1 su 1 ha risposto', true, 'COMPLETATO', 'none'],
  [[fakeReply('DECLINED'), fakeReply('GONE')], OVER, true, 'CHIUSO', 'none'],
  [[], OVER, false, 'CHIUSO', 'none'],
])('summarises the replies to a project (case %#)', (replies, status, statusDone, badge, accent) => {
  const [card] = projectCards([sent('t', ...replies)], NOW) as SentCard[];
  expect([card.status, card.statusDone, card.badge.label, card.accent]).toEqual([
    status,
    statusDone,
    badge,
    accent,
  ]);
});

it('names the studio that hasn’t assigned the project yet or has declined it', () => {
  const targetStudio = { slug: 'ago', name: 'Ago Nero' };
  const refused = fakeReply('DECLINED');
  const projects = [
    { ...sent('t'), targetStudio, waitsAtStudio: NOW },
    { ...sent('t', refused), targetStudio, waitsAtStudio: NOW },
    { ...sent('t', refused), targetStudio },
    { ...sent('t'), targetStudio, declinedByStudio: true },
  ];
  const cards = projectCards(projects, NOW) as SentCard[];
  expect(cards.map(({ status, badge }) => [status, badge.label])).toEqual([
    ['Ago Nero sceglie chi ti risponde', 'IN ATTESA'],
    ['Ago Nero sceglie chi ti risponde', 'IN ATTESA'],
    [OVER, 'CHIUSO'],
    ['Ago Nero non può prendere il tuo progetto', 'CHIUSO'],
  ]);
});

describe('the row of a reply', () => {
  it.each([
    [fakeReply('PROPOSAL', { proposal: offer }), '450 € · 5 h · 2 date'],
    [
      fakeReply('PROPOSAL', { proposal: offer, changeRequestedAt: NOW }),
      'Hai chiesto di cambiare la proposta',
    ],
    [fakeReply('INFO_REQUESTED', { infoRequest: { text: ' Dove? ' } }), '«Dove?»'],
    [fakeReply('DECLINED', { decline: { reason: 'BOOKS_FULL', note: null } }), 'Agenda piena'],
    [
      fakeReply('DECLINED', { decline: { reason: 'OTHER', note: 'Parto per un anno. ' } }),
      'Parto per un anno',
    ],
    [fakeReply('DECLINED', { decline: { reason: 'OTHER', note: null } }), ''],
    [fakeReply('WAITING'), 'Inviato ieri'],
    [BETWEEN, '3 mag · un’altra è possibile'],
    [fakeReply('WAITING', { passedFrom: { displayName: 'Elia' } }), 'Consigliato da Elia'],
  ])('shows the right details (case %#)', (given, detail) =>
    expect(replyRow(given, NOW).detail).toBe(detail),
  );

  it.each([
    ['PROPOSAL', {}, []],
    ['DATE_CHOSEN', {}, []],
    ['PROPOSAL', { changeRequestedAt: NOW }, ['noa']],
    ['INFO_REQUESTED', {}, ['noa']],
    ['BOOKED', {}, ['noa']],
  ] as const)('in state %s with %j links to the page where the client can respond', (state, changes, path) =>
    expect(replyRow(fakeReply(state, changes), NOW).path).toEqual(path),
  );

  it('shows an unknown state as it is', () => {
    expect(replyRow(fakeReply('LATER' as never), NOW)).toMatchObject({
      say: 'LATER',
      tone: 'other',
      detail: '',
    });
  });
});

it('shows what is missing in a draft', () => {
  const [card] = projectCards([fakeProject({ entryMode: 'WANTED', missing: ['ZONE', 'TIMING'] })], NOW);
  expect(card).toMatchObject({
    title: 'Risposta a un Wanted',
    note: 'Manca la zona del corpo',
    mode: 'wanted',
  });
});
