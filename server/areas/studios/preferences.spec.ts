import { and, eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { StudioRequestDetail } from '../../../contract/studio-requests.ts';
import type { StudioNotificationKind } from '../../../contract/studios.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { tellStudio } from '../../outbox/studio-notices.ts';
import { openTestApp } from '../../testing.ts';
import { joinStudio, newStudio } from '../../testing/studios.ts';
import { newProject } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const studio = await newStudio(db);
const owner = await joinStudio(app, db, studio.id, 'OWNER', { name: 'Zoe Riva', intent: 'ARTIST' });
const artist = await joinStudio(app, db, studio.id, 'ARTIST', { name: 'Bruno Sala', intent: 'ARTIST' });

const save = (patch: object) => owner.browser.call('PUT', `/studios/${studio.id}/preferences`, patch);

async function arrive() {
  const project = await newProject(db);
  const source = 'STUDIO' as const;
  const [{ id }] = await db
    .insert(studioRequests)
    .values({ studioId: studio.id, projectId: project.id, source })
    .returning();
  return `/studios/${studio.id}/requests/${id}`;
}

/** Counts the emails of this kind that the person gets while `act` runs. */
async function mailsDuring(template: string, { user }: typeof owner, act: () => Promise<unknown>) {
  const mails = and(eq(outbox.template, template), eq(outbox.userId, user.id), eq(outbox.channel, 'MAIL'));
  const before = await db.$count(outbox, mails);
  await act();
  return (await db.$count(outbox, mails)) - before;
}

it.each([
  'NEW_REQUEST',
  'REQUEST_UNASSIGNED_24H',
  'CALENDAR_CONFLICT',
  'STATION_CONFLICT',
  'GUEST_ARRIVING',
] as const)('sends no %s notification while it is switched off', async (kind) => {
  const data = { studioId: studio.id, studio: 'Ago', zoneSlugs: [], styleSlugs: [], sizeCm: null };
  const told = async (...notificationsOff: StudioNotificationKind[]) => {
    await save({ notificationsOff });
    const template = 'studio-request';
    return mailsDuring(template, owner, () => tellStudio(db, studio.id, kind, { template, data }));
  };
  expect([await told('ARTIST_ASSIGNED'), await told(kind), await told()]).toEqual([1, 0, 1]);
});

it('notifies an artist of an assigned request unless that is switched off', async () => {
  const told = async (...notificationsOff: StudioNotificationKind[]) => {
    await save({ notificationsOff });
    const request = await arrive();
    const assign = () => owner.browser.post(`${request}/assign`, { memberId: artist.id });
    return mailsDuring('artist-assigned', artist, assign);
  };
  expect([await told('ARTIST_ASSIGNED'), await told('NEW_REQUEST')]).toEqual([0, 1]);
});

it('lists the candidates for a request by name when suggestions are switched off', async () => {
  const request = await arrive();
  const names = async () =>
    (await owner.browser.get(request)).json<StudioRequestDetail>().candidates.map(({ name }) => name);
  await db
    .update(artists)
    .set({ styleSlugs: ['fineline'] })
    .where(eq(artists.userId, owner.user.id));
  expect(await names()).toEqual(['Zoe Riva', 'Bruno Sala']);
  await save({ autoSuggestArtist: false });
  expect(await names()).toEqual(['Bruno Sala', 'Zoe Riva']);
});
