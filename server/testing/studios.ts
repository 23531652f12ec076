import { eq } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import type { StudioRole } from '../../contract/studios.ts';
import { joinNamedStudio } from '../areas/artist-work/own-profile.ts';
import type { Database } from '../database/connect.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { signUp } from './people.ts';

export async function newStudio(db: Database, values: Partial<typeof studios.$inferInsert> = {}) {
  const [studio] = await db
    .insert(studios)
    .values({ slug: crypto.randomUUID(), name: 'Ago Nero', published: true, ...values })
    .returning();
  return studio;
}

/** Somebody who signs up and works in the studio. */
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
  await joinNamedStudio(db, user.id, { ...studio, role });
  return { id, browser, user };
}
