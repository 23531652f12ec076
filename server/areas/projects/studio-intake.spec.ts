import { setTimeout as wait } from 'node:timers/promises';
import { and, eq, ne } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { Project, ProjectDetail } from '../../../contract/projects.ts';
import { isoNow } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { projects, studioRequests } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newArtist } from '../../testing/submissions.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app);

it('a project for a studio goes to its desk, or to the member whom the client prefers', async () => {
  const [ago, filo] = await db
    .insert(studios)
    .values(['ago', 'filo'].map((slug) => ({ slug, name: slug, published: true })))
    .returning();
  const artist = await newArtist(db);
  const desk = await signUp(app);
  const member = (studioId: string, userId: string, role: 'ARTIST' | 'RECEPTION') => ({
    studioId,
    userId,
    role,
    name: role,
    email: `${role}@example.org`,
    status: 'ACTIVE' as const,
  });
  const [inAgo, , elsewhere] = await db
    .insert(studioMembers)
    .values([
      member(ago.id, artist.userId, 'ARTIST'),
      member(ago.id, desk.user.id, 'RECEPTION'),
      member(filo.id, artist.userId, 'ARTIST'),
    ])
    .returning();

  const draft = async (zoneSlugs = ['sterno']) => {
    const entry = { entryMode: 'STUDIO', targetStudioSlug: 'ago' };
    const { publicToken } = (await guest.post('/projects', entry)).json<Project>();
    await guest.call('PATCH', `/projects/${publicToken}`, { zoneSlugs });
    return publicToken;
  };
  const marta = { contactName: 'Marta Rossi', contactEmail: 'marta@example.org' };
  const send = async (projectToken: string, memberId: string | null = null, slug = 'ago') => {
    const answer = await guest.post(`/studios/p/${slug}/requests`, { projectToken, memberId, ...marta });
    return answer.json();
  };
  const requestOf = async (token: string) => {
    const [row] = await db
      .select({ request: studioRequests })
      .from(studioRequests)
      .innerJoin(projects, eq(projects.id, studioRequests.projectId))
      .where(eq(projects.publicToken, token));
    return row?.request;
  };

  const toDesk = await draft();
  expect([await send(toDesk), await send(toDesk)]).toEqual([{ assigned: false }, { assigned: false }]);
  expect(await requestOf(toDesk)).toMatchObject({
    state: 'UNASSIGNED',
    source: 'STUDIO',
    submissionId: null,
  });
  const mails = await db
    .select()
    .from(outbox)
    .where(and(eq(outbox.channel, 'MAIL'), ne(outbox.template, 'email-proof')))
    .orderBy(outbox.template);
  expect(mails.map(({ template, toEmail }) => [template, toEmail])).toEqual([
    ['project-sent', 'marta@example.org'],
    ['studio-request', desk.user.email],
  ]);

  const isDeclined = async () =>
    (await guest.get(`/me/projects/${toDesk}`)).json<ProjectDetail>().project.declinedByStudio;
  const archive = (await requestOf(toDesk)).id + '/archive';
  expect(await isDeclined()).toBe(false);
  await desk.browser.post(`/studios/${ago.id}/requests/${archive}`);
  expect(await isDeclined()).toBe(true);
  const copy = (await guest.post(`/projects/${toDesk}/duplicate`)).json<Project>();
  expect(copy).toMatchObject({ entryMode: 'DISCOVERY', targetStudio: null });

  const toMember = await draft();
  expect(await send(toMember, inAgo.id)).toEqual({ assigned: true });
  expect(await requestOf(toMember)).toMatchObject({ state: 'ASSIGNED', assigneeId: inAgo.id });
  const sent = (await guest.get(`/me/projects/${toMember}`)).json();
  expect(sent.replies).toMatchObject([{ state: 'WAITING', artist: { slug: artist.slug, hasPage: true } }]);

  const toNobody = await draft();
  const gone = '00000000-0000-4000-8000-000000000000';
  expect(await send(toNobody, gone)).toEqual({ assigned: false });
  expect(await requestOf(toNobody)).toMatchObject({ state: 'UNASSIGNED', assigneeId: null });

  const refused = await draft();
  const codes = [
    await send(refused, elsewhere.id),
    await send(refused, null, 'filo'),
    await send(await draft([])),
  ];
  await db.update(studios).set({ acceptsStudioRequests: false }).where(eq(studios.id, ago.id));
  codes.push(await send(refused));
  expect(codes.map(({ code }) => code)).toEqual(['INVALID', 'INVALID', 'BRIEF_INCOMPLETE', 'TARGET_CLOSED']);
  expect(await requestOf(refused)).toBeUndefined();
});

it('a project can’t be sent to a studio that is being closed', async () => {
  const [{ id }] = await db
    .insert(studios)
    .values({ slug: 'spago', name: 'Spago', published: true })
    .returning();
  const entry = { entryMode: 'STUDIO', targetStudioSlug: 'spago' };
  const { publicToken: projectToken } = (await guest.post('/projects', entry)).json<Project>();
  await guest.call('PATCH', `/projects/${projectToken}`, { zoneSlugs: ['sterno'] });

  const closing = db.transaction(async (tx) => {
    await tx.select().from(studios).where(eq(studios.id, id)).for('update');
    await wait(300);
    await tx.update(studios).set({ closedAt: isoNow(), published: false }).where(eq(studios.id, id));
  });
  await wait(100);
  const contact = { memberId: null, contactName: 'Marta Rossi', contactEmail: 'marta@example.org' };
  const answer = await guest.post('/studios/p/spago/requests', { projectToken, ...contact });
  await closing;
  expect(answer.json()).toMatchObject({ code: 'TARGET_CLOSED' });
});
