import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { openTestApp } from '../testing.ts';
import { fairQueue } from './fair-queue.ts';

it('work doesn’t wait for a busy caller or for a busy network', async () => {
  const inTurn = fairQueue(2);
  const done: string[] = [];
  const work = async (who: string, ...circles: string[]) => {
    await inTurn(() => aMoment(), circles);
    done.push(who);
  };
  const crowd = Array.from({ length: 40 }, (_, index) =>
    work('crowd', 'fair', 'fair accounts', `account ${index % 8}`),
  );
  const others = [
    work('guest', 'fair', 'fair guests'),
    work('artist', 'fair', 'fair accounts', 'artist'),
    work('elsewhere', 'home', 'home guests'),
  ];
  await Promise.all([...crowd, ...others]);
  expect(done.slice(0, 8)).toEqual(expect.arrayContaining(['guest', 'elsewhere']));
  expect(done.indexOf('artist')).toBeLessThan(16);
});

it('a sign-in doesn’t wait for password attempts from another network', async () => {
  const { app } = await openTestApp();
  let left = 0;
  const signIn = async (remoteAddress: string) => {
    left++;
    const payload = { email: 'ada@example.org', password: 'password1', native: false };
    await app.inject({ method: 'POST', url: '/api/auth/login', payload, remoteAddress });
    left--;
  };
  const tries = Array.from({ length: 12 }, () => signIn('192.0.2.1'));
  await Promise.race(tries);
  await signIn('192.0.2.2');
  expect(left).toBeGreaterThan(6);
  await Promise.all(tries);
});
