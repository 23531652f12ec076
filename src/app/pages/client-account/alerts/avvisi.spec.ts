import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { AvvisiPage } from './avvisi.ts';
import { fakeRule } from './fake-rule.ts';

const radar = fakeRule();
const books = fakeRule({
  id: 'r2',
  kind: 'ARTIST_BOOKS',
  artist: { slug: 'nina', displayName: 'Nina Ferri' },
  city: null,
});
const LINK = { email: 'marta@example.org', t: 'key' };

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer().on('GET /alerts', [radar, books]);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = (inputs?: Record<string, string>, email = 'marta@example.org') =>
  openPage(AvvisiPage, server, { inputs, ...(email && { user: { id: 'u', email } }) });
type Page = Awaited<ReturnType<typeof open>>;
const isOn = (page: Page, title: string) =>
  page.find(title)?.closest('li')?.querySelector('[role=switch]')?.getAttribute('aria-checked') === 'true';
const flip = (page: Page, title: string) =>
  page.find(title)?.closest('li')?.querySelector<HTMLElement>('[role=switch]')?.click();

it('shows the saved state of an alert again if two quick changes fail', async () => {
  const [off, on] = [Promise.withResolvers(), Promise.withResolvers()];
  server.on('PATCH /alerts/r1', off.promise, on.promise);
  const page = await open();
  flip(page, 'Blackwork');
  await Promise.resolve();
  flip(page, 'Blackwork');
  off.resolve(500);
  on.resolve(500);
  await page.settle();
  expect(server.bodies.slice(-2)).toEqual([{ active: false }, { active: true }]);
  expect(isOn(page, 'Blackwork')).toBe(true);
  expect(page.text()).toContain('L’avviso non si è riattivato. Riprova.');
});

it('says that more alerts may appear once the email address is verified', async () => {
  const user = { id: 'u', email: 'marta@example.org', emailProven: false };
  const page = await openPage(AvvisiPage, server, { user });
  expect(page.text()).toContain('compaiono qui quando apri il link mandato a marta@example.org.');
});

it('removes an alert from the list if changing it returns 404', async () => {
  server.on('GET /alerts', [radar, books], [books]).on('PATCH /alerts/r1', 404);
  const page = await open();
  flip(page, 'Blackwork');
  await page.settle();
  expect([page.find('Blackwork'), page.textsOf('[role=alert]')]).toEqual([undefined, []]);
});

describe('a deleted alert', () => {
  const remove = async (page: Page, title: string) => {
    await page.tap(title);
    await page.tap('Elimina avviso');
  };
  const deletions = () => server.calls.filter((call) => call.startsWith('DELETE'));

  it('can be restored until another one is deleted or the page is left', async () => {
    server.on('GET /alerts', [radar, books], [radar, books], [books]);
    server.on('DELETE /alerts/r1', null).on('DELETE /alerts/r2', null);
    const page = await open();
    await remove(page, 'Blackwork');
    expect(page.find('Blackwork')).toBeUndefined();
    await remove(page, 'Nina Ferri');
    expect(deletions()).toEqual(['DELETE /alerts/r1']);
    await page.tap('Annulla');
    expect([page.find('Blackwork'), page.find('Nina Ferri') !== undefined]).toEqual([undefined, true]);
    await remove(page, 'Nina Ferri');
    page.leave();
    expect(deletions()).toEqual(['DELETE /alerts/r1', 'DELETE /alerts/r2']);
  });

  it.each(['', LINK.email])(
    'is deleted on the server when the user closes a page opened from an email (signed in as "%s")',
    async (user) => {
      const page = await open(LINK, user);
      await remove(page, 'Blackwork');
      window.dispatchEvent(new Event('pagehide'));
      expect(server.calls.at(-1)).toBe('DELETE /alerts/r1');
      expect(server.queries.at(-1)).toBe('email=marta@example.org&t=key');
    },
  );

  it('reappears if the request fails', async () => {
    vi.useFakeTimers();
    server.on('DELETE /alerts/r1', 500);
    const opening = open();
    await vi.advanceTimersByTimeAsync(50);
    const page = await opening;
    void remove(page, 'Blackwork');
    await vi.advanceTimersByTimeAsync(10_050);
    expect(page.find('Blackwork')).toBeDefined();
    expect(page.text()).toContain('L’avviso non si è eliminato: è ancora qui. Riprova.');
  });
});

it('shows no error if an alert was already deleted on another device', async () => {
  const gone = { code: 'NOT_FOUND', statusCode: 404, message: 'Risorsa non trovata' };
  server.on('PATCH /alerts/r1', gone).on('DELETE /alerts/r2', gone);
  const page = await open();
  flip(page, 'Blackwork');
  await page.settle();
  expect(page.find('Blackwork')).toBeUndefined();
  expect(page.text()).not.toContain(gone.message);
  await page.tap('Nina Ferri');
  await page.tap('Elimina avviso');
  page.leave();
  await page.settle();
  expect(TestBed.inject(GlobalErrors).shown()).toBeNull();
});

it.each([
  ['a browser without a session', LINK, '', 'Gli avvisi di marta@example.org.', false],
  ['another user’s session', LINK, 'leo@example.org', 'sei dentro come leo@example.org.', false],
  [
    'the recipient’s own session',
    { ...LINK, email: ' Marta@Example.org' },
    LINK.email,
    'Le mie regole',
    true,
  ],
])('says whose alerts an emailed link opens in %s', async (_, link, user, text, mayAdd) => {
  const page = await open(link, user);
  expect(page.text()).toContain(text);
  expect(page.find('Nuovo avviso') !== undefined).toBe(mayAdd);
});

it('shows only an error if an emailed link is invalid', async () => {
  server.on('GET /alerts', 403);
  const page = await open(LINK, '');
  expect(page.textsOf('h2, [role=tab]')).toEqual(['Questo link non funziona']);
  expect(page.find('Accedi')?.getAttribute('href')).toBe('/accedi?ritorno=%2Fapp%2Favvisi');
});

it('loads the account’s alerts even if an emailed link to them is broken', async () => {
  server.on('GET /alerts', 403, [radar]);
  const page = await open({ ...LINK, t: 'cut' });
  expect(page.find('Blackwork')).toBeDefined();
  expect(server.queries.at(-1)).not.toContain('email');
});

it('creates alerts, and doesn’t list one twice if it already existed', async () => {
  server.on('POST /alerts', { ...radar, id: 'r3', city: 'Bari' }, { ...books, active: true });
  const page = await open();
  await page.tap('Nuovo avviso');
  await page.fill('La tua città', 'Bari');
  await page.fill('Cerca uno stile', 'finel');
  await page.tap('Fineline');
  await page.tap('Crea l’avviso');
  expect(server.bodies.at(-1)).toEqual({
    kind: 'STYLE_RADAR',
    styleSlug: 'fineline',
    radiusKm: 50,
    city: 'Bari',
  });
  expect(page.textsOf('li')).toHaveLength(3);
  await page.tap('Nuovo avviso');
  await page.tap('Una città');
  await page.tap('Crea l’avviso');
  expect(page.textsOf('li')).toHaveLength(3);
});

it('loads older events without duplicates, and offers a retry if that fails', async () => {
  const event = (id: string, occurredAt: string) => ({
    ...{ id, occurredAt, kind: 'NEW_FLASH', artist: null, target: null, data: null },
  });
  const [one, two, three] = ['1', '2', '3'].map((id) =>
    event(id, `2026-05-0${9 - Number(id)}T10:00:00.000Z`),
  );
  server.on('GET /me/alert-events', { items: [one, two], hasMore: true }, 500, {
    items: [two, three],
    hasMore: false,
  });
  const page = await open({ vista: 'eventi' });
  await page.tap('Mostra i precedenti');
  expect(page.text()).toContain('Non riesco a caricare i precedenti.');
  await page.tap('Riprova');
  expect(page.textsOf('[role=listitem]')).toHaveLength(3);
  expect(page.find('Mostra i precedenti')).toBeUndefined();
});
