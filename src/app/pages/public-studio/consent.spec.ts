import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { RefetchTrigger } from '../../core/server-state/refetch-trigger.ts';
import { openPage } from '../../core/testing/fake-page.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { ConsensoPage } from './consent.ts';

const inputs = { token: 'abc' };
const form = {
  studioName: 'Ago Nero',
  artistName: 'Nina Ferri',
  startsAt: '2026-06-02T12:30:00.000Z',
  client: { firstName: 'Marta' },
  questions: ['PHOTO_CONSENT', 'READ_RISKS'],
  isMinor: true,
};
const DONE = 'Tutto spuntato. Porta un documento: il modulo lo firmi in studio.';

it('lets the client tick every point without sending anything', async () => {
  const server = new FakeServer().on('GET /consents/abc', form, new Promise(() => undefined));
  const page = await openPage(ConsensoPage, server, { inputs });
  expect(page.text()).toContain('AGO NERO · CON NINA FERRI · MARTEDÌ 2 GIUGNO, 14:30');
  expect(page.textsOf('[role="checkbox"]')).toEqual([
    'Acconsento alle foto del lavoro.',
    'Ho letto le informazioni su rischi e guarigione.',
  ]);
  expect(page.text()).toContain('Minore');
  const calls = [...server.calls];
  await page.tap('Ho letto');
  expect(page.text()).not.toContain(DONE);
  await page.tap('Acconsento');
  expect(page.text()).toContain(DONE);
  await page.tap('✓Ho letto');
  expect(page.text()).toContain('Se un punto non vale per te');
  expect(server.calls).toEqual(calls);
  TestBed.inject(RefetchTrigger).next();
  TestBed.tick();
  expect(page.textsOf('[role="checkbox"]')).toHaveLength(2);
});

it.each([
  [410, 'Questo link è scaduto', false],
  [404, 'Questo link non funziona', false],
  [0, 'Non riesco a caricare il questionario', true],
])('after status %i shows the heading "%s"', async (status, heading, canRetry) => {
  const server = new FakeServer().on('GET /consents/abc', status, form);
  const page = await openPage(ConsensoPage, server, { inputs });
  expect(page.textsOf('h1')).toEqual([heading]);
  expect(page.find('Riprova') !== undefined).toBe(canRetry);
  if (canRetry) await page.tap('Riprova');
  expect(page.textsOf('h1')).toEqual([canRetry ? 'Questionario di consenso' : heading]);
});
