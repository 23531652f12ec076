import { and, eq, or, type SQL } from 'drizzle-orm';
import type { Appointment, AppointmentList } from '../../../contract/projects.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { inCatalogue, translate } from '../../../src/app/domain/translate.ts';
import { isOfPerson } from '../../auth/person.ts';
import type { Caller } from '../../auth/sessions.ts';
import { isPast, minutesBetween } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { catalogueOf } from '../../base/translations.ts';
import { isNotCancelled, isOver, mustMove } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { keptReplies, projects, submissions } from '../../database/schema/projects.ts';
import { publicImageUrl } from '../../media/images.ts';
import { calendarFile } from '../../outbox/calendar-file.ts';
import { readDeposits } from '../../submissions/deposits.ts';
import { WHERE_TO_PAY } from '../../submissions/terms.ts';
import { toDeposit } from '../../submissions/views/replies.ts';
import { placeLine, workplacesOf } from '../../workplaces/workplace.ts';
import { whereOwnProjects, type Viewer } from '../projects/mine.ts';

/**
 * Condition for a client's appointments: those from their projects, and those that an artist entered with their email
 * address. Past ones stay visible to the client after the artist has removed them.
 */
function ownAppointments(db: Database, viewer: Viewer): SQL | undefined {
  const fromProjects = isAnyOf(
    calendarEntries.submissionId,
    db
      .select({ id: submissions.id })
      .from(submissions)
      .innerJoin(projects, eq(projects.id, submissions.projectId))
      .where(whereOwnProjects(viewer)),
  );
  const { caller } = viewer;
  const { clientUserId, clientEmail } = calendarEntries;
  return and(
    eq(calendarEntries.kind, 'BOOKING'),
    isNotCancelled,
    caller
      ? or(fromProjects, isOfPerson(caller, { userId: clientUserId, email: clientEmail }))
      : fromProjects,
  );
}

export async function listAppointments(db: Database, viewer: Viewer): Promise<AppointmentList> {
  if (!viewer.caller && !viewer.tokens.length) throw new HttpError('SIGN_IN_REQUIRED');
  const rows = await db
    .select({
      entry: calendarEntries,
      artist: { slug: artists.slug, displayName: artists.displayName, photoUrl: artists.logoUrl },
      whereToPay: WHERE_TO_PAY,
      person: users.name,
      project: { token: projects.publicToken, notes: projects.notes },
    })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .leftJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .leftJoin(submissions, eq(submissions.id, calendarEntries.submissionId))
    .leftJoin(projects, and(eq(projects.id, submissions.projectId), whereOwnProjects(viewer)))
    .where(ownAppointments(db, viewer))
    .orderBy(calendarEntries.startsAt, calendarEntries.id);
  const workplaces = await workplacesOf(
    db,
    rows.map(({ entry }) => entry),
  );

  const depositOf = await readDeposits(
    db,
    rows.flatMap(({ entry }) => entry.submissionId ?? []),
  );

  const appointments = rows.map(({ entry, artist, whereToPay, person, project }, index): Appointment => {
    const { id, startsAt, endsAt } = entry;
    // Past appointments count as completed, even if the artist never confirmed them.
    const status = isOver(entry) ? 'COMPLETED' : mustMove(entry) ? 'PENDING' : entry.status;
    return {
      id,
      startsAt,
      endsAt,
      status: status === 'CANCELLED' ? 'COMPLETED' : status,
      icsKey: entry.calendarKey ?? '',
      durationMin: minutesBetween(startsAt, endsAt),
      title: entry.title,
      // The appointment's own notes are private to the artist.
      clientNote: project?.notes ?? null,
      cancellationHours: entry.cancellationHours,
      rescheduleRequestedAt: entry.rescheduleRequestedAt,
      deposit: whereToPay && toDeposit(entry, whereToPay, depositOf(entry.submissionId ?? '')),
      place: workplaces[index],
      artist: {
        displayName: artist?.displayName ?? person,
        photoUrl: publicImageUrl(artist?.photoUrl ?? null),
      },
      project: project && artist && { token: project.token, artistSlug: artist.slug },
    };
  });
  const [next = null, ...upcoming] = appointments.filter((each) => !isOver(each));
  const former = await sessionsWithFormerArtists(db, viewer);
  const past = [...appointments.filter(isOver), ...former].sort(
    (one, other) => Date.parse(other.startsAt) - Date.parse(one.startsAt),
  );
  return { next, upcoming, past };
}

/** Past sessions with artists who have since deleted their accounts. */
async function sessionsWithFormerArtists(db: Database, viewer: Viewer): Promise<Appointment[]> {
  const { reply, sessions } = keptReplies;
  const rows = await db
    .select({ reply, sessions, token: projects.publicToken })
    .from(keptReplies)
    .innerJoin(projects, eq(projects.id, keptReplies.projectId))
    .where(whereOwnProjects(viewer));
  return rows.flatMap(({ reply: { artist }, sessions, token }) =>
    sessions.map((session) => ({
      ...session,
      status: 'COMPLETED' as const,
      icsKey: '',
      durationMin: minutesBetween(session.startsAt, session.endsAt),
      clientNote: null,
      cancellationHours: null,
      rescheduleRequestedAt: null,
      deposit: null,
      place: null,
      artist: { displayName: artist.displayName, photoUrl: null },
      project: { token, artistSlug: artist.slug },
    })),
  );
}

/** Returns the appointment as a calendar file, for its client or for anybody with the key. */
export async function appointmentFile(
  db: Database,
  id: string,
  { key, caller, locale }: { key: string | undefined; caller: Caller | null; locale: LocaleCode },
): Promise<string> {
  const allowed = key
    ? eq(calendarEntries.calendarKey, key)
    : caller && ownAppointments(db, { caller, tokens: [] });
  if (!allowed) throw new HttpError('SIGN_IN_REQUIRED');
  const [found] = await db
    .select({ entry: calendarEntries, artist: artists.displayName, person: users.name })
    .from(calendarEntries)
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, calendarEntries.personId))
    .where(and(eq(calendarEntries.id, id), isNotCancelled, allowed));
  if (!found) throw new HttpError('NOT_FOUND');
  const { startsAt, endsAt } = found.entry;
  const [workplace] = await workplacesOf(db, [found.entry]);
  const place = placeLine(workplace);
  const artist = found.artist ?? found.person;
  const title = inCatalogue(catalogueOf(locale), () => translate('Tatuaggio con {artist}', { artist }));
  return calendarFile([{ id, startsAt, endsAt, place, title }]);
}

/** Throws unless the appointment is the caller's own and not over yet. */
export async function refuseForeignOrPast(db: Database, id: string, caller: Caller): Promise<void> {
  const own = and(eq(calendarEntries.id, id), ownAppointments(db, { caller, tokens: [] }));
  const [entry] = await db.select({ endsAt: calendarEntries.endsAt }).from(calendarEntries).where(own);
  if (!entry) throw new HttpError('NOT_FOUND');
  if (isPast(entry.endsAt)) throw new HttpError('STATE_CHANGED');
}
