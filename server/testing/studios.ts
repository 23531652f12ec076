import { eq } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import type { StudioRole } from '../../contract/studios.ts';
import { joinNamedStudio } from '../areas/artist-work/own-profile.ts';
import type { Database } from '../database/connect.ts';
import { artists } from '../database/schema/artists.ts';
import { studioHours, studioMembers, studios } from '../database/schema/studios.ts';
import { signUp } from './people.ts';

export async function newStudio(db: Database, values: Partial<typeof studios.$inferInsert> = {}) {
  const [studio] = await db
    .insert(studios)
    .values({ slug: crypto.randomUUID(), name: 'Ago Nero', published: true, ...values })
    .returning();
  return studio;
}

/** Opens the studio every day from 10:00 to 20:00. */
export async function openEveryDay(db: Database, studioId: string): Promise<void> {
  const week = [1, 2, 3, 4, 5, 6, 7];
  await db
    .insert(studioHours)
    .values(week.map((weekday) => ({ studioId, weekday, startMin: 600, endMin: 1200 })));
}

/** Signs up a user and adds them to the studio's team. Artists have finished their profile. */
export async function joinStudio(
  app: FastifyInstance,
  db: Database,
  studioId: string,
  role: StudioRole,
  person: Parameters<typeof signUp>[1] = {},
) {
  const { browser, user } = await signUp(app, person);
  const member = {
    studioId,
    userId: user.id,
    email: user.email,
    name: user.name,
    role,
    status: 'ACTIVE' as const,
  };
  const [{ id }] = await db.insert(studioMembers).values(member).returning({ id: studioMembers.id });
  const [studio] = await db.select().from(studios).where(eq(studios.id, studioId));
  await db.update(artists).set({ onboarded: true }).where(eq(artists.userId, user.id));
  await joinNamedStudio(db, user.id, { ...studio, role });
  return { id, browser, user };
}
