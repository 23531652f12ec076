import { eq } from 'drizzle-orm';
import { expect, it } from 'vitest';
import { users } from '../../database/schema/accounts.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { openTestApp } from '../../testing.ts';
import { signUp } from '../../testing/people.ts';

const { app, db, settings } = await openTestApp();

it('lists a user’s studios, and their invitations once the email address is verified', async () => {
  const { browser, user } = await signUp(app);
  const [ago, filo, closed] = await db
    .insert(studios)
    .values([
      { slug: 'ago', name: 'Ago', city: 'Roma', logoUrl: '/media/logo.webp', coverUrl: '/img/studio.webp' },
      { slug: 'filo', name: 'Filo' },
      { slug: 'chiuso', name: 'Chiuso', closedAt: new Date().toISOString() },
    ])
    .returning();
  const person = { email: user.email, name: user.name };
  const member = { ...person, userId: user.id, status: 'ACTIVE' } as const;
  const [guest] = await db
    .insert(studioMembers)
    .values([
      { ...member, studioId: ago.id, role: 'GUEST' },
      { ...member, studioId: closed.id, role: 'OWNER' },
    ])
    .returning();
  await db.insert(studioGuests).values(
    [
      // Midnight in Rome, which is still the previous day in UTC.
      { name: 'Anna', startsAt: '2990-05-03T22:00:00.000Z', endsAt: '2990-05-06T21:59:00.000Z' },
      { name: 'Anna', startsAt: '2020-05-03T22:00:00.000Z', endsAt: '2020-05-06T21:59:00.000Z' },
    ].map((stay) => ({ ...stay, studioId: ago.id, memberId: guest.id })),
  );
  const [invitation] = await db
    .insert(studioMembers)
    .values({
      ...person,
      studioId: filo.id,
      role: 'MANAGER',
      status: 'INVITED',
      inviteHash: 'hash',
      invitedAt: '2026-01-01T00:00:00.000Z',
      inviteExpiresAt: '2990-01-01T00:00:00.000Z',
    })
    .returning();

  const mine = async () => (await browser.get('/studios/mine')).json();
  expect(await mine()).toEqual({
    studios: [
      {
        id: ago.id,
        name: 'Ago',
        slug: 'ago',
        city: 'Roma',
        published: false,
        role: 'GUEST',
        memberId: guest.id,
        logoUrl: `${settings.apiOrigin}/api/media/logo.webp`,
        coverUrl: '/img/studio.webp',
        myStay: { startsAt: '2990-05-04', endsAt: '2990-05-06' },
        permissions: expect.objectContaining({ calendar: true, requests: false, ownOnly: true }),
      },
    ],
    invitations: [],
  });
  await db.update(users).set({ emailProvenAt: new Date().toISOString() }).where(eq(users.id, user.id));
  expect((await mine()).invitations).toEqual([{ id: invitation.id, studioName: 'Filo', role: 'MANAGER' }]);
});
