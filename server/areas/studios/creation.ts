import { and, eq, gt, sql } from 'drizzle-orm';
import type { StudioCreateBody } from '../../../contract/studios.ts';
import { slugify } from '../../../src/app/domain/slug.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import type { Member } from '../../auth/access.ts';
import { lockOpenAccount, type Person } from '../../auth/person.ts';
import { isoNow, MINUTE } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists } from '../../database/schema/artists.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { changeWorkplaces } from '../../submissions/appointments/workplace-changes.ts';
import { isActiveMember, isOpenStudio } from '../../workplaces/members.ts';
import { joinNamedStudio } from '../artist-work/own-profile.ts';
import { cityInAddress } from './address-city.ts';

/** Creating a studio with the same name and address again within this time counts as a retry after a lost response. */
const SECOND_TRY = 10 * MINUTE;

/**
 * Creates a studio with its first owner. It starts unpublished, without opening hours, and with the default
 * preferences.
 */
export function createStudio(
  db: Database,
  { id: userId, name: ownName, email }: Person,
  { name, address: typed }: StudioCreateBody,
): Promise<Pick<Member, 'id' | 'studioId' | 'role'>> {
  const address = typed || null;
  return changeWorkplaces(db, { userId }, async (tx) => {
    // Lock the account, so that two concurrent requests create only one studio.
    if (!(await lockOpenAccount(tx, userId, 'no key update'))) throw new HttpError('SIGN_IN_REQUIRED');
    const [made] = await tx
      .select({ id: studioMembers.id, studioId: studios.id, role: studioMembers.role })
      .from(studios)
      .innerJoin(studioMembers, eq(studioMembers.studioId, studios.id))
      .where(
        and(
          eq(studios.createdBy, userId),
          eq(studios.name, name),
          sql`${studios.address} IS NOT DISTINCT FROM ${address}`,
          gt(studios.createdAt, isoNow(-SECOND_TRY)),
          isOpenStudio,
          eq(studioMembers.userId, userId),
          isActiveMember,
        ),
      );
    if (made) return made;

    const { city, citySlug } = cityColumns(address ? cityOf(address) : await homeOf(tx, userId));
    const studioId = await insertStudio(tx, { name, address, city: city ?? '', citySlug, createdBy: userId });
    const owner = { role: 'OWNER', status: 'ACTIVE', joinedAt: isoNow() } as const;
    const [{ id, role }] = await tx
      .insert(studioMembers)
      .values({ studioId, userId, name: ownName, email, ...owner })
      .returning();
    await joinNamedStudio(tx, userId, { id: studioId, name, role });
    return { id, studioId, role };
  });
}

function cityOf(address: string): string {
  const city = cityInAddress(address);
  if (!city) throw new HttpError('ADDRESS_CITY_UNKNOWN');
  return city;
}

async function homeOf(tx: Database, userId: string): Promise<string | null> {
  const [artist] = await tx.select({ city: artists.city }).from(artists).where(eq(artists.userId, userId));
  return artist?.city ?? null;
}

/**
 * Inserts the studio with the first free slug of "ago-nero", "ago-nero-2" and so on. The slug never changes
 * afterwards.
 */
async function insertStudio(
  tx: Database,
  studio: Omit<typeof studios.$inferInsert, 'slug'>,
): Promise<string> {
  const wish = slugify(studio.name) || 'studio';
  for (let turn = 1; ; turn++) {
    const [made] = await tx
      .insert(studios)
      .values({ ...studio, slug: turn === 1 ? wish : `${wish}-${turn}` })
      .onConflictDoNothing({ target: studios.slug })
      .returning({ id: studios.id });
    if (made) return made.id;
  }
}
