import { expect, it } from 'vitest';
import type { Reply } from '../../../../../contract/projects.ts';
import { fakeReply } from '../fake-project.ts';
import { contactedText, replyBreakdown, sortReplies, suggestionHost } from './reply-states.ts';

it('sorts replies by state, and keeps the server’s order within a state', () => {
  const states = ['WAITING', 'PROPOSAL', 'WAITING', 'BOOKED'] as const;
  const replies = states.map((state, index) => fakeReply(state, { submissionId: 'abcd'[index] }));
  expect(sortReplies(replies).map(({ submissionId }) => submissionId)).toEqual(['d', 'b', 'a', 'c']);
});

it.each<[Reply['state'][], string, string]>([
  [[], 'Nessun artista segue più questo progetto', ''],
  [['WAITING'], '1 artista contattato', '1 in attesa'],
  [['PROPOSAL', 'BOOKED', 'PROPOSAL'], '3 artisti contattati', '1 prenotato · 2 proposte'],
])('counts the replies %o', (states, contacted, breakdown) =>
  expect([contactedText(states.length), replyBreakdown(states)]).toEqual([contacted, breakdown]),
);

it('suggests other artists only under the first artist who declined and asked for it', () => {
  const declined = (submissionId: string, suggestAlternatives: boolean) =>
    fakeReply('DECLINED', { submissionId, suggestAlternatives });
  const passed = fakeReply('WITHDRAWN', { suggestAlternatives: true });
  expect(suggestionHost([passed, declined('a', false), declined('b', true), declined('c', true)])).toBe('b');
  expect(suggestionHost([passed])).toBeNull();
});
