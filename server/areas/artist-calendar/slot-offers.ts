/** Finds clients who would fit into an open slot, and offers it to them by email. */
import { and, asc, eq, inArray, notExists, sql, type SQL, type SQLWrapper } from 'drizzle-orm';
import type { OfferOpenSlotBody, OpenSlot, OpenSlotMatch } from '../../../contract/calendar.ts';
import type { Instant } from '../../../contract/shared.ts';
import { formatShortName } from '../../../src/app/domain/short-texts.ts';
import { addMinutes, isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { hasBegun } from '../../calendar/availability.ts';
import type { Database } from '../../database/connect.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { artists, waitlistEntries } from '../../database/schema/artists.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { enqueueMail, type Recipient } from '../../outbox/enqueue.ts';
import { asToStranger, clientOf, type Owner } from '../../submissions/locked-submission.ts';
import { isOpenRequest } from '../../submissions/stages.ts';
import { citiesOf } from '../../workplaces/workplace.ts';
import { readGapCandidates } from './gap-candidates.ts';
import { readSlot } from './own-open-slots.ts';

export async function matchesOf(db: Database, artist: Owner, id: string): Promise<OpenSlotMatch[]> {
  const { id: artistId, userId: personId } = artist;
  const slot = await readSlot(db, artistId, id);
  const [city] = await citiesOf(db, [{ personId, startsAt: slot.startsAt }]);
  const requests = await readGapCandidates(db, artist);
  const waiting = await db
    .select()
    .from(waitlistEntries)
    .where(eq(waitlistEntries.artistId, artistId))
    .orderBy(asc(waitlistEntries.createdAt));
  return [
    ...requests
      .filter(({ fits }) => fits(Date.parse(slot.startsAt), slot.durationMin, city))
      .map(({ submissionId, client, fit, title, zones, style, neededMinutes }) => ({
        ...NOBODY,
        kind: 'REQUEST' as const,
        submissionId,
        client,
        clientName: formatShortName(client),
        fit,
        neededMinutes,
        zones,
        style,
        project: title,
      })),
    ...waiting
      .filter((entry) => suits(slot, entry))
      .map(({ id, name, neededHours, noticeHours, note }) => ({
        ...NOBODY,
        kind: 'WAITLIST' as const,
        waitlistId: id,
        clientName: name,
        neededHours,
        noticeHours,
        note,
      })),
  ];
}

const NOBODY = {
  submissionId: null,
  waitlistId: null,
  client: null,
  fit: 0,
  neededMinutes: null,
  neededHours: null,
  note: null,
  noticeHours: null,
  availability: null,
  zones: [],
  style: null,
  project: null,
};

/** Whether the slot is long enough for the client, and far enough ahead. */
function suits(
  { startsAt, durationMin }: OpenSlot,
  { neededHours, noticeHours }: { neededHours: number | null; noticeHours: number | null },
): boolean {
  return (neededHours ?? 0) * 60 <= durationMin && !hasBegun(addMinutes(startsAt, -(noticeHours ?? 0) * 60));
}

/** Deduplication key: one email per client and slot, even if the client is on several of the artist's lists. */
const offerKey = (slotId: string, to: Recipient) =>
  `slot-offer:${slotId}:${'userId' in to ? to.userId : to.email}`;

/** SQL condition: the slot hasn't been offered to `person`, which is an account's id or an email address. */
export function isNotOffered(db: Database, slotId: SQLWrapper, person: SQLWrapper): SQL {
  const key = sql`concat('slot-offer:', ${slotId}, ':', ${person})`;
  return notExists(db.select({ id: outbox.id }).from(outbox).where(eq(outbox.dedupeKey, key)));
}

/** Offers the slot to these clients, with at most one email each. Returns how many could be reached. */
export function offerSlot(
  db: Database,
  artistId: string,
  id: string,
  { submissionIds, waitlistIds }: OfferOpenSlotBody,
): Promise<number> {
  return db.transaction(async (tx) => {
    const { status, startsAt, durationMin, note } = await readSlot(tx, artistId, id);
    if (status !== 'OPEN' || hasBegun(startsAt)) throw new HttpError('SLOT_TAKEN');
    const requests = await tx
      .select({ id: submissions.id, project: projects })
      .from(submissions)
      .innerJoin(projects, eq(projects.id, submissions.projectId))
      .where(and(inArray(submissions.id, submissionIds), eq(submissions.artistId, artistId), isOpenRequest));
    const waiting = await tx
      .update(waitlistEntries)
      .set({ notifiedAt: isoNow() })
      .where(and(inArray(waitlistEntries.id, waitlistIds), eq(waitlistEntries.artistId, artistId)))
      .returning();
    if (requests.length + waiting.length < new Set([...submissionIds, ...waitlistIds]).size)
      throw new HttpError('STATE_CHANGED');

    const [{ artist, personId }] = await tx
      .select({ artist: artists.displayName, personId: artists.userId })
      .from(artists)
      .where(eq(artists.id, artistId));
    const [city] = await citiesOf(tx, [{ personId, startsAt }]);
    const people: { to: Recipient; waiting?: { id: string; since: Instant } }[] = [
      ...requests.flatMap(({ project }) => clientOf(project) ?? []).map((to) => ({ to })),
      ...waiting.map(({ id, createdAt: since, userId, email, locale }) => ({
        to: userId ? { userId } : { email, locale },
        waiting: { id, since },
      })),
    ];
    for (const { to, waiting } of people) {
      await enqueueMail(tx, {
        template: 'slot-offer',
        to,
        data: asToStranger({ id, artist, startsAt, durationMin, city, note, waiting }),
        dedupeKey: offerKey(id, to),
      });
    }
    return people.length;
  });
}
