import { expect, it } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { fakePost } from './fake-post.ts';
import { ArtistWantedPage } from './wanted.ts';

const expired = fakePost({ id: 'w2', title: 'Felce', expiresAt: '2020-01-01T22:59:00.000Z' });
const serve = (...posts: ReturnType<typeof fakePost>[]) =>
  new FakeServer().on('GET /studio/wanted', posts).on('GET /studio/profile', 500);
const sent = (server: FakeServer) =>
  server.calls.flatMap((call, index) => (call.startsWith('PATCH') ? [server.bodies[index]] : []));

it('closes a post at once, and sends an undo only after the first request has finished', async () => {
  const closing = Promise.withResolvers();
  const server = serve(fakePost());
  server.on('PATCH /studio/wanted/w1', closing.promise, fakePost());
  const page = await openPage(ArtistWantedPage, server);
  await page.press('Chiudi l’annuncio: Falene');
  expect([page.text().includes('CHIUSO'), page.text().includes('Annuncio chiuso: Falene')]).toEqual([
    true,
    true,
  ]);
  await page.press('Annulla');
  expect(sent(server)).toEqual([{ status: 'PAUSED' }]);
  closing.resolve(fakePost({ status: 'PAUSED' }));
  await page.settle();
  expect(sent(server)).toEqual([{ status: 'PAUSED' }, { status: 'OPEN' }]);
  expect(page.text()).toContain('APERTO');
});

it('keeps a post open if closing it fails', async () => {
  const page = await openPage(ArtistWantedPage, serve(fakePost()).on('PATCH /studio/wanted/w1', 500));
  await page.tap('Chiudi l’annuncio: Falene');
  expect(page.text()).toContain('Non ho chiuso «Falene»: riprova tra poco.');
  expect([page.text().includes('APERTO'), page.find('Annulla')]).toEqual([true, undefined]);
});

it('reopens an expired post without an end date', async () => {
  const server = serve(expired).on('PATCH /studio/wanted/w2', { ...expired, expiresAt: null });
  const page = await openPage(ArtistWantedPage, server);
  expect(page.text()).toContain('SCADUTO');
  await page.tap('Riapri: Felce');
  expect(sent(server)).toEqual([{ status: 'OPEN', expiresAt: null }]);
  expect(page.text()).toContain('senza scadenza');
  expect(document.activeElement?.ariaLabel).toBe('Modifica: Felce');
});
