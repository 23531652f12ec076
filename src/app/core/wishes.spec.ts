import { expect, it } from 'vitest';
import { Wishes } from './wishes.ts';

/** A switch that the server holds as on, and the answers to its flips, to be given in any order. */
function flip(...flips: boolean[]) {
  const wishes = new Wishes<boolean>();
  const held = { on: true, errors: [] as unknown[] };
  const answers = flips.map((on) => {
    const answer = Promise.withResolvers<boolean>();
    wishes.send('s', on, answer.promise, {
      stored: (stored) => (held.on = stored),
      failed: (error) => held.errors.push(error),
    });
    return answer;
  });
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  return { answers, settled, held, shows: () => wishes.of('s') ?? held.on };
}

it('shows the newest wish until it is answered, whatever older answers say', async () => {
  const { answers, settled, held, shows } = flip(false, true, false);
  answers[0].resolve(false);
  answers[1].reject('old');
  await settled();
  expect([shows(), held.errors]).toEqual([false, []]);
  answers[2].resolve(false);
  await settled();
  expect(shows()).toBe(false);
});

it('goes back to what the server took last when the newest fails', async () => {
  const both = flip(false, true);
  for (const answer of both.answers) answer.reject('offline');
  await both.settled();
  expect([both.shows(), both.held.errors]).toEqual([true, ['offline']]);

  const late = flip(false, true);
  late.answers[1].reject('offline');
  await late.settled();
  late.answers[0].resolve(false);
  await late.settled();
  expect(late.shows()).toBe(false);

  const stale = flip(false, true);
  stale.answers[1].resolve(true);
  await stale.settled();
  stale.answers[0].resolve(false);
  await stale.settled();
  expect(stale.shows()).toBe(true);
});
