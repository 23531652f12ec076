import { and, eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import type { TeamMember } from '../../../../contract/studio-team.ts';
import type { CreatedStudio, MyStudios } from '../../../../contract/studios.ts';
import { outbox } from '../../../database/schema/accounts.ts';
import { studios } from '../../../database/schema/studios.ts';
import { openTestApp } from '../../../testing.ts';
import { signUp, type Browser } from '../../../testing/people.ts';
import { joinStudio, newStudio } from '../../../testing/studios.ts';

const { app, db } = await openTestApp();

const create = async (browser: Browser, name: string, address: string | null) =>
  (await browser.post('/studios', { name, address })).json<CreatedStudio & { code?: string }>();

it('creates a studio in the city of its address, and only once if the request is repeated', async () => {
  const { browser } = await signUp(app);
  const address = 'Via Savona 12, Milano';
  const answers = await Promise.all([1, 2].map(() => create(browser, ' Ago Nero ', address)));
  const [{ studio }, second] = answers;
  expect(second.studio.id).toBe(studio.id);
  expect(studio).toMatchObject({
    name: 'Ago Nero',
    city: 'Milano',
    slug: 'ago-nero',
    published: false,
    role: 'OWNER',
    preferences: { stationsEnabled: false, acceptsStudioRequests: true },
    openingDays: [],
  });
  const mine = (await browser.get('/studios/mine')).json<MyStudios>();
  expect(mine.studios.map(({ id }) => id)).toEqual([studio.id]);

  const other = await signUp(app);
  expect((await create(other.browser, 'Ago Nero', null)).studio).toMatchObject({
    slug: 'ago-nero-2',
    city: '',
  });
  expect((await create(other.browser, 'Ago Nero', 'Via Roma 3')).code).toBe('ADDRESS_CITY_UNKNOWN');
});

it('accepts only the newest invitation link, once, and only from the invited email address', async () => {
  const studio = await newStudio(db);
  const owner = await joinStudio(app, db, studio.id, 'OWNER');
  const invite = async (email: string, name = 'Gaia Riva', role = 'ARTIST') => {
    const answer = await owner.browser.post(`/studios/${studio.id}/team`, { name, email, role });
    return answer.json<TeamMember & { code?: string }>();
  };
  const newestToken = async () => {
    const mails = await db
      .select()
      .from(outbox)
      .where(eq(outbox.template, 'invitation'))
      .orderBy(outbox.createdAt);
    return (mails.at(-1)?.data as { token: string }).token;
  };
  const accept = async (browser: Browser, token: string) =>
    (await browser.post('/studios/invitations/accept', { token })).json<{
      studioId?: string;
      code?: string;
    }>();

  const first = await invite('Gaia@Example.org ');
  expect(first).toMatchObject({ status: 'INVITED', email: 'gaia@example.org', role: 'ARTIST' });
  const old = await newestToken();
  expect(await invite('gaia@example.org', 'Gaia', 'RECEPTION')).toMatchObject({
    id: first.id,
    role: 'RECEPTION',
  });
  const token = await newestToken();

  const gaia = await signUp(app, { email: 'gaia@example.org' });
  const stranger = await signUp(app);
  expect((await accept(gaia.browser, old)).code).toBe('INVITATION_DEAD');
  expect((await accept(stranger.browser, token)).code).toBe('INVITATION_OTHER');
  expect(await accept(gaia.browser, token)).toEqual({ studioId: studio.id });
  expect(await accept(gaia.browser, token)).toEqual({ studioId: studio.id });
  expect((await accept(stranger.browser, token)).code).toBe('INVITATION_DEAD');
  expect((await invite('gaia@example.org', 'Gaia', 'MANAGER')).code).toBe('ALREADY_MEMBER');
  expect((await gaia.browser.get(`/studios/${studio.id}`)).json()).toMatchObject({
    role: 'RECEPTION',
    counts: { reception: 1 },
  });

  await invite('tardi@example.org');
  await db
    .update(studios)
    .set({ closedAt: new Date().toISOString() })
    .where(and(eq(studios.id, studio.id)));
  const late = await signUp(app, { email: 'tardi@example.org' });
  expect((await accept(late.browser, await newestToken())).code).toBe('INVITATION_DEAD');
});
