import { beforeEach, expect, it } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { CercaPage } from './cerca.ts';

const artist = (displayName: string, claimed: boolean) => ({
  ...{
    slug: displayName,
    displayName,
    claimed,
    photoUrl: null,
    city: 'Bologna',
    studioName: null,
    where: null,
  },
  ...{ styles: [{ slug: 'blackwork', name: 'Blackwork' }], booksStatus: 'OPEN' },
  next: { kind: 'FIRST_SLOT', startsAt: '2026-05-30T10:00:00.000Z', endsAt: null, city: null },
});

beforeEach(() => localStorage.clear());

it('greets the client, and shows nearby artists and the number of walk-ins today', async () => {
  const server = new FakeServer()
    .on('GET /walk-ins/count', { today: 4 })
    .on('GET /artists', { items: [artist('Nina', true), artist('Ada', false)] });
  const page = await openPage(CercaPage, server, { user: { name: ' Marta Rossi', email: 'm@example.org' } });
  expect(page.text()).toContain('Ciao Marta');
  expect(page.find('Account')?.textContent.trim()).toBe('MR');
  expect(page.textsOf('vl-badge')).toEqual(['4 oggi']);
  expect(page.textsOf('.nearby li a > :not(vl-photo)')).toEqual([
    'Nina',
    'Blackwork · Bologna',
    'Primo slot · 30 mag',
  ]);
});

it('offers a retry if the artists fail to load, and leaves out the walk-in badge', async () => {
  const server = new FakeServer().on('GET /artists', 500, { items: [] });
  const page = await openPage(CercaPage, server);
  expect([page.find('Accedi') !== undefined, page.textsOf('vl-badge')]).toEqual([true, []]);
  await page.tap('Riprova');
  expect(page.text()).toContain('Nessun tatuatore su Vellora vicino a Bologna, per ora.');
});
