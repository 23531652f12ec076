import { expect, it } from 'vitest';
import type { ThreadItem } from '../../../../../contract/threads.ts';
import type { TimelineContext } from '../../conversation/timeline.ts';
import { buildTimeline } from './client-timeline.ts';

const context: TimelineContext = {
  zones: ['Avambraccio sx'],
  styles: [{ slug: 'fineline', name: 'Fineline' }],
  sizeCm: null,
};
const startsAt = '2026-05-08T08:00:00.000Z';

function item(kind: ThreadItem['kind'], changes: Partial<ThreadItem> = {}): ThreadItem {
  const createdAt = '2026-05-04T08:00:00.000Z';
  return { id: kind, kind, mine: false, text: null, attachments: [], createdAt, data: null, ...changes };
}

/** Formats an event as "title: text", and a message as "mine> text" or "theirs> text". */
const told = (items: ThreadItem[], about = context) =>
  buildTimeline(items, about).map((entry) =>
    entry.kind === 'event'
      ? `${entry.title}: ${entry.text}`
      : `${entry.mine ? 'mine' : 'theirs'}> ${entry.text}`,
  );

it.each<[ThreadItem, string | undefined]>([
  [item('TEXT', { mine: true, text: 'Ciao' }), 'mine> Ciao'],
  [item('TEXT', { attachments: ['/a.webp'] }), 'theirs> '],
  [item('INFO_REQUESTED', { mine: true, text: ' Colore? ' }), 'theirs> Colore?'],
  [
    item('INFO_REQUESTED', { data: { preset: 'ZONE_PHOTO' } }),
    'theirs> Mi manderesti una foto della zona così com’è adesso?',
  ],
  [item('INFO_REQUESTED', { text: ' ', data: { preset: 'CUSTOM' } }), undefined],
  [item('INFO_ANSWERED'), undefined],
  [item('BRIEF_RECEIVED', { data: { sizeCm: 12 } }), 'BRIEF INVIATO: Avambraccio sx · fineline · 12 cm'],
  [
    item('PROPOSAL_SENT', { data: { quoteCents: 45_000, estimatedHours: 2.25, sessions: 1 } }),
    'PROPOSTA RICEVUTA: 450 € · 2,3 h · 1 seduta',
  ],
  [
    item('PROPOSAL_SENT', { text: 'Bozza pronta', data: { estimatedHours: 5, sessions: 2 } }),
    'PROPOSTA RICEVUTA: 10 h · 2 sedute\n«Bozza pronta»',
  ],
  [
    item('PROPOSAL_SENT', { data: { quoteCents: null, estimatedHours: 3, sessions: 0 } }),
    'PROPOSTA RICEVUTA: 3 h',
  ],
  [item('SLOT_OFFERED', { data: { slot: { startsAt } } }), 'NUOVA DATA PROPOSTA: 8 maggio · 10:00'],
  [item('DATE_CHOSEN', { data: { startsAt } }), 'DATA SCELTA: 8 maggio · 10:00'],
  [item('DATE_CHOSEN', { data: { startsAt: 'presto' } }), 'DATA SCELTA: '],
  [item('BOOKED', { data: { startsAt } }), 'APPUNTAMENTO CONFERMATO: 8 maggio · 10:00'],
  [
    item('DEPOSIT_DUE', { data: { amountCents: 10_000, dueAt: startsAt } }),
    'CAPARRA DA VERSARE: 100 € · entro l’8 mag',
  ],
  [item('DEPOSIT_DUE', { data: { dueAt: 'presto' } }), 'CAPARRA DA VERSARE: '],
  [item('DEPOSIT_PAID', { data: { amountCents: 10_000 } }), 'CAPARRA PAGATA: 100 €'],
  [item('CHANGE_REQUESTED'), 'MODIFICA RICHIESTA: Hai chiesto di cambiare la proposta'],
  [item('RESCHEDULE_REQUESTED', { data: { startsAt } }), 'SPOSTAMENTO RICHIESTO: 8 maggio · 10:00'],
  [item('RESCHEDULED', { data: { to: startsAt } }), 'APPUNTAMENTO SPOSTATO: 8 maggio · 10:00'],
  [
    item('CANCELLED', { data: { reason: 'DEPOSIT_EXPIRED', startsAt } }),
    'APPUNTAMENTO ANNULLATO: Caparra non confermata in tempo',
  ],
  [item('CANCELLED', { data: { reason: 'ARTIST', startsAt } }), 'APPUNTAMENTO ANNULLATO: 8 maggio · 10:00'],
  [item('WITHDRAWN', { data: { reason: null } }), 'HAI RINUNCIATO: La richiesta è chiusa'],
  [item('DECLINED', { text: ' No ', data: { reason: 'STYLE' } }), 'DECLINATA: No'],
  [item('DECLINED', { data: { reason: 'BOOKS_FULL', note: null } }), 'DECLINATA: Agenda piena.'],
  [
    item('PASSED', { data: { fromName: 'Nina' } }),
    'PASSATA A UN COLLEGA: Arriva da Nina, dello stesso studio',
  ],
  [item('PASSED'), 'PASSATA A UN COLLEGA: Dallo stesso studio'],
  [item('PASSED', { data: { toName: 'Ago Nero', returned: true } }), 'TORNATA ALLO STUDIO: Ago Nero'],
])('shows the right text for %o', (record, line) =>
  expect(told([record])).toEqual(line === undefined ? [] : [line]),
);

it('shows a date that was chosen and confirmed in one step only once', () => {
  const chosen = item('DATE_CHOSEN', { data: { startsAt } });
  const booked = item('BOOKED', { data: { startsAt } });
  const paid = item('DEPOSIT_PAID');
  expect(told([chosen, booked])).toHaveLength(1);
  expect(told([chosen, paid, booked])).toHaveLength(3);
  expect(told([chosen, { ...booked, data: { startsAt: '2026-05-09T08:00:00.000Z' } }])).toHaveLength(2);
});

it('shows the project’s current size instead of the one first sent', () => {
  const received = item('BRIEF_RECEIVED', { data: { sizeCm: 12 } });
  expect(told([received], { ...context, sizeCm: 15 })).toEqual([
    'BRIEF INVIATO: Avambraccio sx · fineline · 15 cm',
  ]);
});

it.each<[ThreadItem['kind'][], string | undefined]>([
  [['BRIEF_RECEIVED', 'PROPOSAL_SENT', 'TEXT'], 'PROPOSTA RICEVUTA'],
  [['PROPOSAL_SENT', 'SLOT_OFFERED'], 'NUOVA DATA PROPOSTA'],
  [['PROPOSAL_SENT', 'DATE_CHOSEN'], undefined],
  [['PROPOSAL_SENT', 'WITHDRAWN'], undefined],
])('links the latest offer to the choice of a date, unless it has been decided: %j', (kinds, title) => {
  const items = kinds.map((kind) => item(kind));
  const leading = buildTimeline(items, context).filter((entry) => entry.kind === 'event' && entry.action);
  expect(leading.map((entry) => entry.kind === 'event' && entry.title)).toEqual(title ? [title] : []);
  expect(buildTimeline(items, context, true).some((entry) => 'action' in entry)).toBe(false);
});
