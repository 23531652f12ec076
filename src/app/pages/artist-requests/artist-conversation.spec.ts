import { expect, it } from 'vitest';
import type { Thread, ThreadItem } from '../../../../contract/threads.ts';
import { artistClosedText, artistThreadHeader, buildArtistTimeline } from './artist-conversation.ts';

const context = { zones: ['Avambraccio sx'], styles: [{ slug: 'fineline', name: 'Fineline' }], sizeCm: 12 };

function item(kind: ThreadItem['kind'], changes: Partial<ThreadItem> = {}): ThreadItem {
  const createdAt = '2026-05-04T08:00:00.000Z';
  return { id: kind, kind, mine: false, text: null, attachments: [], createdAt, data: null, ...changes };
}

/** Events that are worded differently for the artist than for the client. */
it.each<[ThreadItem, string | undefined]>([
  [
    item('INFO_REQUESTED', { data: { preset: 'MORE_REFERENCES' } }),
    'mine> Hai altre reference? Mi servirebbe capire meglio il segno che ti piace.',
  ],
  [item('INFO_REQUESTED', { text: ' ', data: { preset: 'CUSTOM' } }), undefined],
  [item('INFO_ANSWERED'), undefined],
  [item('BRIEF_RECEIVED'), 'BRIEF RICEVUTO: Avambraccio sx · fineline · 12 cm'],
  [item('CHANGE_REQUESTED'), 'MODIFICA RICHIESTA: Il cliente chiede di cambiare la proposta'],
  [item('WITHDRAWN', { data: { reason: ' Ho cambiato idea ' } }), 'RITIRATA DAL CLIENTE: Ho cambiato idea'],
  [item('WITHDRAWN'), 'RITIRATA DAL CLIENTE: La richiesta è chiusa'],
  [item('DECLINED', { text: ' No ', data: { reason: 'STYLE', note: 'Mai' } }), 'DECLINATA: No'],
  [item('DECLINED', { data: { reason: 'OTHER', note: 'Mai' } }), 'DECLINATA: Mai'],
  [item('DECLINED', { data: { reason: 'BOOKS_FULL' } }), 'DECLINATA: Agenda piena.'],
  [item('DECLINED', { data: { reason: 'OTHER' } }), 'DECLINATA: Hai declinato la richiesta.'],
  [
    item('PASSED', { text: 'Fa per te', data: { fromName: 'Ada' } }),
    'ARRIVA DA UN COLLEGA: Te l’ha passata Ada, dello stesso studio · «Fa per te»',
  ],
  [
    item('PASSED', { data: { fromName: 'Ada' } }),
    'ARRIVA DA UN COLLEGA: Te l’ha passata Ada, dello stesso studio',
  ],
  [item('PASSED', { data: { toName: 'Ada' } }), 'PASSATA A UN COLLEGA: L’hai passata ad Ada'],
  [item('PASSED', { data: { toName: 'Ago Nero', returned: true } }), 'TORNATA ALLO STUDIO: Ago Nero'],
  [item('PASSED'), 'PASSATA A UN COLLEGA: L’hai passata a un collega dello studio'],
])('describes the event %o to the artist as “%s”', (record, line) => {
  const told = buildArtistTimeline([record], context).map((entry) =>
    entry.kind === 'event' ? `${entry.title}: ${entry.text}` : `${entry.mine && 'mine'}> ${entry.text}`,
  );
  expect(told).toEqual(line === undefined ? [] : [line]);
});

const thread: Thread = {
  items: [],
  hasMore: false,
  closed: true,
  state: 'DECLINED',
  project: { title: null, ...context },
  client: { firstName: 'Marta', lastInitial: 'r' },
};

it('names the client and says why the conversation is closed', () => {
  expect(artistThreadHeader(thread)).toEqual({ name: 'Marta R.', project: 'Avambraccio sx · Fineline' });
  expect(artistThreadHeader({ ...thread, client: undefined }).name).toBe('Cliente');
  expect(artistClosedText(thread)).toContain('riapri la richiesta');
  expect(artistClosedText({ ...thread, state: 'WITHDRAWN' })).toContain('Il cliente ha ritirato');
  const items = [item('PASSED', { data: { returned: true } })];
  expect(artistClosedText({ ...thread, state: 'PASSED', items })).not.toContain('riapri');
  // The studio gave the request to the artist again, who then declined it.
  expect(artistClosedText({ ...thread, items })).toContain('riapri');
  expect(artistClosedText({ ...thread, closed: false })).toBeNull();
  expect(artistClosedText({ ...thread, readerGone: true })).toContain('non legge più nessuno');
});
