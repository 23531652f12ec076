import { HttpErrorResponse } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { Wishes } from './wishes.ts';

const OFFLINE = new HttpErrorResponse({ status: 0 });

/** A switch that the server holds as on, and the answers to its flips, to be given in any order. */
function flip(...flips: boolean[]) {
  const wishes = TestBed.runInInjectionContext(() => new Wishes<boolean>());
  const held = { on: true };
  const answers = flips.map((on) => {
    const answer = Promise.withResolvers<boolean>();
    wishes.send('s', on, answer.promise, {
      stored: (stored) => (held.on = stored),
      fallback: 'Riprova.',
    });
    return answer;
  });
  const settled = () => new Promise((resolve) => setTimeout(resolve));
  return { answers, settled, wishes, shows: () => wishes.of('s') ?? held.on };
}

it('shows the newest wish until it is answered, whatever older answers say', async () => {
  const { answers, settled, wishes, shows } = flip(false, true, false);
  answers[0].resolve(false);
  answers[1].reject(OFFLINE);
  await settled();
  expect([shows(), wishes.error()]).toEqual([false, null]);
  answers[2].resolve(false);
  await settled();
  expect(shows()).toBe(false);
});

it('goes back to what the server took last when the newest fails', async () => {
  const both = flip(false, true);
  for (const answer of both.answers) answer.reject(OFFLINE);
  await both.settled();
  expect([both.shows(), both.wishes.error()]).toEqual([true, 'Riprova.']);

  const late = flip(false, true);
  late.answers[1].reject(OFFLINE);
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
