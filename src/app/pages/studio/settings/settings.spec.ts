import { expect, it } from 'vitest';
import type { StudioNotificationKind, StudioPreferences } from '../../../../../contract/studios.ts';
import { openPage } from '../../../core/fake-page.ts';
import { FakeServer } from '../../../core/fake-server.ts';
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

it('keeps the newest tap on a switch, in whatever order the answers come', async () => {
  const [first, other] = [Promise.withResolvers(), Promise.withResolvers()];
  const page = await open(
    new FakeServer().on(
      SAVE,
      first.promise,
      withSwitches({ sharedCalendar: true }),
      other.promise,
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
    { sharedCalendar: true },
    { stationsEnabled: true },
  ]);
  expect([page.isOn('Calendario condiviso'), page.isOn('Postazioni')]).toEqual(['true', 'false']);
  expect(page.textsOf('[role=alert]')[0]).toContain('Non salvato');
  await page.press('Guest');
  expect(page.textsOf('[role=alert]')).toEqual([]);
});

it('sends the notifications one after the other, each time all of them', async () => {
  const first = Promise.withResolvers();
  const page = await open(
    new FakeServer().on(SAVE, first.promise, 500, without('NEW_REQUEST', 'ARTIST_ASSIGNED')),
  );
  await page.press('Nuova richiesta');
  await page.press('Guest in arrivo');
  await page.press('Artista assegnato');
  expect(page.sent()).toEqual([{ notificationsOff: ['NEW_REQUEST'] }]);
  first.resolve(without('NEW_REQUEST'));
  await page.settle();
  expect(page.sent().slice(1)).toEqual([
    { notificationsOff: ['NEW_REQUEST', 'GUEST_ARRIVING', 'ARTIST_ASSIGNED'] },
    { notificationsOff: ['NEW_REQUEST', 'ARTIST_ASSIGNED'] },
  ]);
  expect(['Nuova richiesta', 'Guest in arrivo', 'Artista assegnato'].map(page.isOn)).toEqual([
    'false',
    'true',
    'false',
  ]);
});
