import { afterEach, expect, it, vi } from 'vitest';
import type { WaitlistEntry } from '../../../../../contract/artist-work.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { noticeText } from './waitlist-row.ts';
import { ArtistWaitlistPage } from './waiting.ts';

const entry = (id: string, name: string): WaitlistEntry => ({
  id,
  name,
  email: `${id}@example.org`,
  phone: null,
  note: null,
  neededHours: 3,
  noticeHours: 48,
  createdAt: '2026-05-08T08:00:00.000Z',
  notifiedAt: null,
});
afterEach(() => vi.unstubAllGlobals());

async function open(...deletions: unknown[]) {
  const server = new FakeServer()
    .on('GET /studio/waitlist', [entry('a', 'Anna'), entry('b', 'Bruno')])
    .on('GET /studio/profile', 500)
    .on('DELETE /studio/waitlist/a', ...deletions)
    .on('DELETE /studio/waitlist/b', null);
  const page = await openPage(ArtistWaitlistPage, server);
  return { page, deletions: () => server.calls.filter((call) => call.startsWith('DELETE')) };
}

it('delays a removal until the next one or until the page is left, so that it can be undone', async () => {
  const answer = Promise.withResolvers();
  const { page, deletions } = await open(answer.promise);
  expect(page.text()).toContain('3 ore · preavviso di 2 giorni');
  await page.press('Togli Anna dalla lista');
  expect(deletions()).toEqual([]);
  await page.press('Togli Bruno dalla lista');
  expect(deletions()).toEqual(['DELETE /studio/waitlist/a']);
  expect(page.text()).toContain('Nessuno in lista, per ora');
  await page.press('Annulla');
  expect([page.find('Togli Anna'), page.find('Togli Bruno') !== undefined]).toEqual([undefined, true]);
  answer.resolve(null);
  await page.press('Togli Bruno dalla lista');
  page.leave();
  expect(deletions()).toEqual(['DELETE /studio/waitlist/a', 'DELETE /studio/waitlist/b']);
});

it('shows a client again if removing them from the list fails', async () => {
  const { page } = await open(500);
  await page.tap('Togli Anna dalla lista');
  await page.tap('Togli Bruno dalla lista');
  expect(page.text()).toContain('Non ho tolto Anna dalla lista: è ancora qui. Riprova.');
  expect(page.find('Togli Anna')).toBeDefined();
});

it('sends a pending removal when the browser is closed', async () => {
  const { page, deletions } = await open(null);
  await page.tap('Togli Anna dalla lista');
  window.dispatchEvent(new Event('pagehide'));
  expect(deletions()).toEqual(['DELETE /studio/waitlist/a']);
});

it.each([
  [null, 'anche last-minute'],
  [1, 'preavviso di 1 ora'],
  [24, 'preavviso di 1 giorno'],
  [36, 'preavviso di 36 ore'],
])('formats a notice period of %j hours', (hours, text) => {
  expect(noticeText(hours)).toBe(text);
});
