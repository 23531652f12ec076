import { expect, it, vi } from 'vitest';
import type { StudioNotificationKind, StudioPreferences } from '../../../../../contract/studios.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioSettingsPage } from './settings.ts';

const SAVE = 'PUT /studios/s1/preferences';
const { preferences } = fakeStudio();
const withSwitches = (changes: Partial<StudioPreferences>) =>
  fakeStudio({ preferences: { ...preferences, ...changes } });
const without = (...notificationsOff: StudioNotificationKind[]) => fakeStudio({ notificationsOff });

async function open(server: FakeServer) {
  const page = await openPage(StudioSettingsPage, server.on('GET /studios/s1', fakeStudio()), {
    inputs: { id: 's1' },
  });
  const isOn = (name: string) => page.find(name)?.ariaChecked;
  const sent = () => server.bodies.filter((_, index) => server.calls[index] === SAVE);
  return { ...page, isOn, sent };
}

it('keeps the last position of a switch, whatever the order of the responses', async () => {
  const [first, other] = [Promise.withResolvers(), Promise.withResolvers()];
  const page = await open(
    new FakeServer().on(
      SAVE,
      first.promise,
      other.promise,
      withSwitches({ sharedCalendar: true }),
      withSwitches({ guestManagement: false }),
    ),
  );
  await page.press('Calendario condiviso');
  await page.press('Calendario condiviso');
  await page.press('Postazioni');
  first.resolve(withSwitches({ sharedCalendar: false }));
  other.resolve(500);
  await page.settle();
  expect(page.sent()).toEqual([
    { sharedCalendar: false },
    { stationsEnabled: true },
    { sharedCalendar: true },
  ]);
  expect([page.isOn('Calendario condiviso'), page.isOn('Postazioni')]).toEqual(['true', 'false']);
  expect(page.textsOf('[role=alert]')[0]).toContain('Non salvato');
  await page.press('Guest');
  expect(page.textsOf('[role=alert]')).toEqual([]);
});

it('shows the stored settings if a change gets no response', async () => {
  const answer = Promise.withResolvers();
  const server = new FakeServer().on(SAVE, answer.promise);
  const page = await open(server);
  server.on('GET /studios/s1', withSwitches({ stationsEnabled: true }));
  await page.press('Postazioni');
  answer.resolve(0);
  await vi.waitFor(() => expect(page.textsOf('[role=alert]')).toHaveLength(1));
  await vi.waitFor(() => expect(page.isOn('Postazioni')).toBe('true'));
});

it('doesn’t restart the first load when the device comes back online', async () => {
  const first = Promise.withResolvers();
  const server = new FakeServer().on('GET /studios/s1', first.promise, 500);
  const opening = openPage(StudioSettingsPage, server, { inputs: { id: 's1' } });
  await vi.waitFor(() => expect(server.calls).toContain('GET /studios/s1'));
  window.dispatchEvent(new Event('online'));
  first.resolve(fakeStudio());
  const page = await opening;
  await vi.waitFor(() => expect(page.find('Postazioni')).toBeDefined());
});

it('changes only the notification that was switched, even if responses arrive out of order', async () => {
  const answers = [1, 2, 3].map(() => Promise.withResolvers());
  const page = await open(new FakeServer().on(SAVE, ...answers.map(({ promise }) => promise)));
  await page.press('Guest in arrivo');
  await page.press('Artista assegnato');
  await page.press('Nuova richiesta');
  expect(page.sent()[1]).toEqual({
    notificationsOff: ['GUEST_ARRIVING', 'ARTIST_ASSIGNED'],
    from: { notificationsOff: ['GUEST_ARRIVING'] },
  });
  // The older response arrives later.
  answers[1].resolve(without('GUEST_ARRIVING', 'ARTIST_ASSIGNED'));
  await new Promise((resolve) => setTimeout(resolve));
  answers[0].resolve(without('GUEST_ARRIVING'));
  answers[2].resolve(500);
  await page.settle();
  expect(['Guest in arrivo', 'Artista assegnato', 'Nuova richiesta'].map(page.isOn)).toEqual([
    'false',
    'false',
    'true',
  ]);
});

it('shows the server’s message if the studio can’t be loaded', async () => {
  const refusal = { code: 'FORBIDDEN', statusCode: 403, message: 'Non fai più parte del team.' };
  const server = new FakeServer().on('GET /studios/s1', refusal);
  const page = await openPage(StudioSettingsPage, server, { inputs: { id: 's1' } });
  await page.settle();
  expect(page.text()).toContain(refusal.message);
});
