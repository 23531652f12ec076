import { and, eq, gt, lte, sql, type SQL } from 'drizzle-orm';
import type { Studio, StudioCounts } from '../../../../contract/studios.ts';
import type { Member } from '../../../auth/access.ts';
import { HttpError } from '../../../base/errors.ts';
import type { Database } from '../../../database/connect.ts';
import {
  stations,
  studioGuests,
  studioMembers,
  studioPhotos,
  studios,
} from '../../../database/schema/studios.ts';
import { publicImageUrl } from '../../../media/images.ts';
import { isActiveMember, isOpenStudio, tattoosHere } from '../../../workplaces/members.ts';
import { PERMISSIONS } from '../../../workplaces/permissions.ts';
import { countComing } from '../../artist-calendar/agenda.ts';
import { countForms } from '../../consents/forms.ts';
import { isAnnounced } from '../team/guests.ts';
import { readOpeningHours } from './opening-hours.ts';

type StudioRow = typeof studios.$inferSelect;

/** Returns the studio's details for one of its members. */
export async function studioRecord(
  db: Database,
  { id: memberId, studioId, role }: Pick<Member, 'id' | 'studioId' | 'role'>,
): Promise<Studio> {
  const [studio] = await db
    .select()
    .from(studios)
    .where(and(eq(studios.id, studioId), isOpenStudio));
  if (!studio) throw new HttpError('NOT_FOUND');
  const [photoCount, hours, counts, ownAppointments] = await Promise.all([
    db.$count(studioPhotos, eq(studioPhotos.studioId, studioId)),
    readOpeningHours(db, studioId),
    countsOf(db, studio),
    countOwn(db, memberId, studioId),
  ]);
  const { publicEmail, phone, instagram, website } = studio;
  return {
    ...studio,
    coverUrl: publicImageUrl(studio.coverUrl),
    logoUrl: publicImageUrl(studio.logoUrl),
    photoCount,
    openingDays: hours.map(({ weekday }) => weekday),
    contactsCount: [publicEmail, phone, instagram, website].filter(Boolean).length,
    role,
    memberId,
    ownAppointments,
    permissions: PERMISSIONS[role],
    preferences: studio,
    counts,
  };
}

async function countOwn(db: Database, memberId: string, studioId: string): Promise<number> {
  const { id, userId } = studioMembers;
  const [member] = await db.select({ userId }).from(studioMembers).where(eq(id, memberId));
  return member?.userId ? countComing(db, member.userId, studioId) : 0;
}

async function countsOf(db: Database, studio: StudioRow): Promise<StudioCounts> {
  const { id } = studio;
  const { role } = studioMembers;
  const members = await db
    .select({ role, tattoos: sql<boolean>`${tattoosHere}` })
    .from(studioMembers)
    .where(and(eq(studioMembers.studioId, id), isActiveMember));
  const are = (...roles: string[]) => members.filter((member) => roles.includes(member.role));

  const stay = (when: SQL) => db.$count(studioGuests, and(eq(studioGuests.studioId, id), isAnnounced, when));

  return {
    artists: are('OWNER', 'ARTIST').filter(({ tattoos }) => tattoos).length,
    managers: are('MANAGER').length,
    guests: are('GUEST').length,
    reception: are('RECEPTION').length,
    stations: await db.$count(stations, eq(stations.studioId, id)),
    guestsInProgress: await stay(lte(studioGuests.startsAt, sql`now()`)),
    guestsUpcoming: await stay(gt(studioGuests.startsAt, sql`now()`)),
    ...(await countForms(db, studio)),
  };
}
