/** Two devices show the same page. The second one to save must not undo what the first one has changed. */
import { expect, it } from 'vitest';
import type { ArtistSettings } from '../../contract/settings.ts';
import { changedFields } from '../../src/app/domain/changes.ts';
import { openTestApp } from '../testing.ts';
import { type Browser, signUp } from '../testing/people.ts';
import { joinStudio, newStudio } from '../testing/studios.ts';
import { inDays } from '../testing/submissions.ts';

const { app, db } = await openTestApp();

const day = (weekday: number, start: number, end: number) => ({
  weekday,
  startMin: start * 60,
  endMin: end * 60,
});
const weekdays = [1, 2, 3, 4, 5].map((weekday) => day(weekday, 10, 20));
const week = [...weekdays, day(6, 10, 14)];
const later = (rules: typeof week) => rules.map((rule) => ({ ...rule, endMin: 21 * 60 }));

const post = {
  ...{ title: 'Falene', description: '', sizeMinCm: 12, sizeMaxCm: 24, sessions: 2, reducedRate: false },
  ...{ zoneSlugs: ['sterno'], styleSlugs: ['blackwork'], moodSlugs: [] },
  ...{ priceNote: null, city: null, expiresAt: null },
};
const stay = {
  ...{ name: 'Luka', city: 'Trieste', startsAt: inDays(10, 0), endsAt: inDays(12, 23), stationId: null },
  ...{ works: ['CUSTOM'], slotsTotal: null },
};
const spot = {
  ...{ kind: 'GUEST_SPOT', title: 'Guest spot a Bologna', city: 'Bologna', venue: null },
  ...{ startsAt: inDays(20, 10), endsAt: inDays(22, 20) },
};
const daysOff = { startsOn: inDays(30, 10).slice(0, 10), endsOn: inDays(32, 10).slice(0, 10), note: 'Ferie' };

interface Case {
  readonly what: string;
  /** The record as both devices show it. */
  readonly shown: object;
  readonly first: object;
  readonly second: object;
  readonly expected: object;
  readonly call: `${'PUT' | 'PATCH'} ${string}`;
  /** Creates the record to change, and returns its id. */
  readonly create?: (browser: Browser, base: string) => Promise<string>;
}

const posted =
  (path: string, body: object): Case['create'] =>
  async (browser, base) =>
    (await browser.post(base + path, body)).json<{ id: string }>().id;

const artistCases: Case[] = [
  {
    what: 'the removal of a kind of work',
    call: 'PUT /studio/settings/requests',
    shown: { notAccepting: ['Nomi', 'Viso'] },
    first: { notAccepting: ['Nomi'] },
    second: { notAccepting: ['Nomi', 'Viso', 'Mani'] },
    expected: { requests: { notAccepting: ['Nomi', 'Mani'] } },
  },
  {
    what: 'a form field that was made mandatory',
    call: 'PUT /studio/settings/requests',
    shown: { formOptional: ['BUDGET', 'SIZE'] },
    first: { formOptional: ['SIZE'] },
    second: { formOptional: ['BUDGET', 'SIZE', 'REFERENCES'] },
    expected: { requests: { form: { optional: ['SIZE', 'REFERENCES'] } } },
  },
  {
    what: 'the removal of a payment method',
    call: 'PUT /studio/settings/payments',
    shown: { methods: ['CASH', 'CARD'] },
    first: { methods: ['CARD'] },
    second: { methods: ['CASH', 'CARD', 'PAYPAL'] },
    expected: { payments: { methods: ['CARD', 'PAYPAL'] } },
  },
  {
    what: 'a notification that was switched on',
    call: 'PUT /studio/settings/notifications',
    shown: { off: ['CANCELLATION'], smartRulesOff: [] },
    first: { off: [], smartRulesOff: ['BOOKS_OPENING'] },
    second: { off: ['CANCELLATION', 'SLOT_MATCH'], smartRulesOff: ['PROPOSAL_REMINDER'] },
    expected: {
      notifications: { off: ['SLOT_MATCH'], smartRulesOff: ['BOOKS_OPENING', 'PROPOSAL_REMINDER'] },
    },
  },
  {
    what: 'a Saturday off',
    call: 'PUT /studio/calendar/schedule',
    shown: { rules: week },
    first: { rules: weekdays },
    second: { rules: later(week) },
    expected: later(weekdays),
  },
  {
    what: 'a new bio and the removal of a language',
    call: 'PATCH /studio/profile',
    shown: { bio: 'Vecchia', languages: ['Italiano', 'English'], styleSlugs: ['blackwork', 'fineline'] },
    first: { bio: 'Nuova', languages: ['Italiano'], styleSlugs: ['blackwork'] },
    second: {
      ...{ bio: 'Vecchia', languages: ['Italiano', 'English', 'Deutsch'] },
      styleSlugs: ['blackwork', 'fineline', 'dotwork'],
    },
    expected: {
      ...{ bio: 'Nuova', languages: ['Italiano', 'Deutsch'] },
      stylesMain: [{ slug: 'blackwork' }, { slug: 'dotwork' }],
    },
  },
  {
    what: 'a wanted post’s title and removed zone',
    ...{ create: posted('/studio/wanted', post), call: 'PATCH /studio/wanted' },
    shown: post,
    first: { ...post, title: 'Falene notturne', zoneSlugs: [] },
    second: { ...post, sessions: 3, zoneSlugs: ['sterno', 'petto-intero'] },
    expected: { title: 'Falene notturne', sessions: 3, zones: [{ slug: 'petto-intero' }] },
  },
  {
    what: 'the new note on days off',
    ...{ create: posted('/studio/unavailable', daysOff), call: 'PATCH /studio/unavailable' },
    shown: daysOff,
    first: { ...daysOff, note: 'Fiera' },
    second: { ...daysOff, endsOn: inDays(33, 10).slice(0, 10) },
    expected: { note: 'Fiera', endsOn: inDays(33, 10).slice(0, 10) },
  },
  {
    what: 'the new venue of a guest spot',
    create: async (browser) => {
      const settings = (await browser.post('/studio/settings/windows', spot)).json<ArtistSettings>();
      return settings.availability.guestSpots[0].id;
    },
    call: 'PATCH /studio/settings/windows',
    shown: spot,
    first: { ...spot, venue: 'Sotto i portici' },
    second: { ...spot, endsAt: inDays(23, 20) },
    expected: { availability: { guestSpots: [{ venue: 'Sotto i portici', endsAt: inDays(23, 20) }] } },
  },
  {
    what: 'a notification that a client switched on',
    call: 'PUT /me/notifications',
    shown: { off: ['NEWS', 'ALERT_MATCH'] },
    first: { off: ['NEWS'] },
    second: { off: ['NEWS', 'ALERT_MATCH', 'NEW_MESSAGE'] },
    expected: { on: 4 },
  },
];

const studioCases: Case[] = [
  {
    what: 'a notification that the team switched on',
    call: 'PUT /preferences',
    shown: { notificationsOff: ['GUEST_ARRIVING'] },
    first: { notificationsOff: [] },
    second: { notificationsOff: ['GUEST_ARRIVING', 'NEW_REQUEST'] },
    expected: { notificationsOff: ['NEW_REQUEST'] },
  },
  {
    what: 'a Saturday on which the studio is closed',
    call: 'PUT /hours',
    shown: { rules: week },
    first: { rules: weekdays },
    second: { rules: later(week) },
    expected: later(weekdays),
  },
  {
    what: 'the new label of a chair',
    create: async (browser, base) => {
      await browser.post(`${base}/stations`, { name: 'Station 1' });
      return (await browser.get(`${base}/stations`)).json<{ id: string }[]>()[0].id;
    },
    call: 'PATCH /stations',
    shown: { name: 'Station 1', label: null },
    first: { name: 'Station 1', label: 'Vetrina' },
    second: { name: 'Finestra', label: null },
    expected: { name: 'Finestra', label: 'Vetrina' },
  },
  {
    what: 'the new dates of a guest',
    ...{ create: posted('/guests', stay), call: 'PATCH /guests' },
    shown: stay,
    first: { ...stay, endsAt: inDays(14, 23), works: ['CUSTOM', 'FLASH'] },
    second: { ...stay, city: 'Udine', works: ['CUSTOM', 'WALK_IN'] },
    expected: { city: 'Udine', endsAt: inDays(14, 23), works: ['CUSTOM', 'FLASH', 'WALK_IN'] },
  },
];

/** Saves the changes of both devices. Returns the response to the second one. */
async function play({ create, call, shown, first, second }: Case, browser: Browser, base = '') {
  const [method, path] = call.split(' ') as ['PUT' | 'PATCH', string];
  const id = create && (await create(browser, base));
  const save = (body: object) => browser.call(method, base + path + (id ? `/${id}` : ''), body);
  const changes = (after: object) =>
    'rules' in shown ? { ...after, from: shown.rules } : changedFields(shown, after);
  if (!create) await save(shown);
  await save(changes(first));
  return (await save(changes(second))).json<object>();
}

it.each(artistCases)('an edit on another device doesn’t undo: $what', async (each) => {
  const { browser } = await signUp(app, { intent: 'ARTIST', city: 'Milano' });
  expect(await play(each, browser)).toMatchObject(each.expected);
});

it.each(studioCases)('an edit of the studio on another device doesn’t undo: $what', async (each) => {
  const { id } = await newStudio(db);
  const { browser } = await joinStudio(app, db, id, 'OWNER');
  expect(await play(each, browser, `/studios/${id}`)).toMatchObject(each.expected);
});

it('returns STATE_CHANGED when another device has filled the list meanwhile', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST', city: 'Milano' });
  const save = (lookingFor: string[], from: string[]) =>
    browser.call('PUT', '/studio/settings/requests', { lookingFor, from: { lookingFor: from } });
  const seven = [...'abcdefg'];
  await save(seven, []);
  await save([...seven, 'h'], seven);
  expect((await save([...seven, 'i'], seven)).json()).toMatchObject({ code: 'STATE_CHANGED' });
  expect((await save(seven.slice(1), seven)).json()).toMatchObject({
    requests: { lookingFor: [...'bcdefgh'] },
  });
});
