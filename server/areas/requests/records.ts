import { and, desc, eq, type SQL } from 'drizzle-orm';
import type { BriefText, ProjectReference } from '../../../contract/projects.ts';
import type { ArtistRequest, ArtistRequestDetail, SentProposal } from '../../../contract/requests.ts';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { minutesBetween } from '../../base/clock.ts';
import { cityDistanceKm } from '../../base/distances.ts';
import { HttpError } from '../../base/errors.ts';
import { isOver } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { flashDesigns } from '../../database/schema/artists.ts';
import { submissions } from '../../database/schema/projects.ts';
import { readArtistWork } from '../../matching/artist-work.ts';
import { readPossibleAppointments } from '../../matching/possible-appointments.ts';
import { prepareWish, type Wish } from '../../matching/score.ts';
import { publicImageUrl } from '../../media/images.ts';
import { depositNote, leftDeposits, type RequestDeposit } from '../../submissions/deposits.ts';
import { isDesignTaken } from '../../submissions/flash-holds.ts';
import { clientOf, whereRequest, type SubmissionRow } from '../../submissions/locked-submission.ts';
import type { OfferedDate } from '../../submissions/offered-dates.ts';
import type { ProjectRow } from '../../submissions/project-access.ts';
import { CLOSED_STATES, OPEN_STATES, STAGE_VIEWS, stateForArtist } from '../../submissions/stages.ts';
import { ENDED_AT_FORMER_STUDIO } from '../../submissions/views/former-studios.ts';
import { readHandOvers, wherePredecessors, type HandOver } from '../../submissions/views/hand-overs.ts';
import { appointmentOf } from '../../submissions/views/replies.ts';
import {
  needsOf,
  readSubmissions,
  type SubmissionDetails,
} from '../../submissions/views/submission-details.ts';
import { countUnread } from '../../submissions/views/unread.ts';
import { briefOf, referencesOf } from '../projects/records.ts';

type Fit = Pick<ArtistRequestDetail, 'fit' | 'fitLabel' | 'checks' | 'strongSignal' | 'notAcceptingMatch'>;

/** A request as its artist sees it, with how well it matches the artist's profile. */
export interface RatedRequest {
  readonly details: SubmissionDetails;
  readonly record: ArtistRequest;
  readonly fit: Fit;
}

/** Returns the artist's requests, newest first. */
export async function readRequests(
  db: Database,
  artistId: string,
  where: SQL | undefined,
): Promise<RatedRequest[]> {
  const allDetails = await readSubmissions(db, where, desc(submissions.receivedAt));
  if (!allDetails.length) return [];
  const [fits, handOvers, unread] = await Promise.all([
    readFits(db, artistId, allDetails),
    readHandOvers(
      db,
      allDetails
        .filter(({ submission }) => submission.state === 'PASSED')
        .map(({ submission }) => submission.id),
    ),
    countUnread(
      db,
      'ARTIST',
      isAnyOf(
        submissions.id,
        allDetails.map(({ submission }) => submission.id),
      ),
    ),
  ]);
  return allDetails.map((details, index) => {
    const fit = fits[index];
    const { id } = details.submission;
    const record = toRequest(details, fit.fit, unread.get(id) ?? 0, handOvers.get(id));
    return { details, record, fit };
  });
}

/** Rates how well each request matches the artist. Returns the results in the same order. */
export async function readFits(
  db: Database,
  artistId: string,
  requests: readonly {
    readonly submission: Pick<SubmissionRow, 'state'>;
    readonly project: Wish;
  }[],
): Promise<Fit[]> {
  // The artist's free time only matters while the request is open.
  const isOpen = ({ submission }: (typeof requests)[number]) => OPEN_STATES.includes(submission.state);
  const [work, possibleAppointmentOf] = await Promise.all([
    readArtistWork(db, [artistId]),
    readPossibleAppointments(
      db,
      requests.filter(isOpen).map(({ project }) => ({ project, artistId })),
    ),
  ]);
  const own = work.get(artistId);
  if (!own) throw new HttpError('NOT_FOUND');
  return requests.map((request) => {
    const { project } = request;
    return prepareWish(project).requestFit(
      own,
      isOpen(request) ? possibleAppointmentOf({ project, artistId }) : undefined,
    );
  });
}

function toRequest(
  details: SubmissionDetails,
  fit: number,
  unread: number,
  handOver?: HandOver,
): ArtistRequest {
  const { submission, stage, project, contact, artist, dates, bookings, deposit } = details;
  const { tab, micro } = STAGE_VIEWS[stage];
  const { zones, styles, sizeCm, budget, timeWindow, title } = briefOf(project, []);
  const [first] = bookings;
  const needs = needsOf(details);
  // The artist may have booked another date, or moved the appointment.
  const isChosen = dates.some(({ status, startsAt }) => status === 'CHOSEN' && startsAt === first?.startsAt);
  return {
    id: submission.id,
    state: stateForArtist(submission.state),
    tab,
    micro,
    fit,
    title,
    styles,
    sizeCm,
    budget,
    timeWindow,
    zones: zones.map(({ name }) => name),
    client: {
      ...shortClient(contact.name),
      city: project.originCity,
      distanceKm: cityDistanceKm(project.originCitySlug, artist.citySlug),
    },
    proposal: toSentProposal(details),
    changeRequestedAt: submission.changeRequestedAt,
    needs,
    waitsSince: needs === 'CHANGE' ? details.waitsSince : undefined,
    infoRequest: submission.askedAt
      ? { preset: submission.questionPreset, askedAt: submission.askedAt }
      : null,
    deposit: toDeposit(deposit),
    decline: CLOSED_STATES.includes(submission.state)
      ? {
          byClient: submission.state === 'WITHDRAWN',
          studio: submission.declinedBy,
          passedTo: handOver?.toName ?? null,
          returned: handOver?.returned ?? false,
          reason: submission.declineReason,
          note: submission.declineNote,
          at: submission.closedAt ?? submission.receivedAt,
        }
      : null,
    receivedAt: submission.receivedAt,
    respondedAt: submission.respondedAt,
    confirmed: first !== undefined && first.status !== 'PENDING',
    bookedAt: submission.bookedAt,
    chosenSlotAt: isChosen ? first.startsAt : null,
    firstSessionAt: first?.startsAt ?? null,
    thread: { unread },
  };
}

function toDeposit({ paidCents, dueCents }: RequestDeposit): ArtistRequest['deposit'] {
  if (paidCents) return { amountCents: paidCents, state: 'PAID_VERIFIED' };
  return dueCents ? { amountCents: dueCents, state: 'DUE' } : null;
}

function toSentProposal({ proposal, dates }: SubmissionDetails): SentProposal | null {
  if (!proposal) return null;
  const lengthOf = ({ startsAt, endsAt }: OfferedDate) => minutesBetween(startsAt, endsAt);
  const slots = dates
    .filter(({ status }) => status === 'OFFERED')
    .map((date) => ({ startsAt: date.startsAt, durationMin: lengthOf(date) }));
  const { priceCents, sessions, note, sentAt } = proposal;
  return {
    priceCents,
    note,
    sentAt,
    slots,
    // A proposal sent from the calendar has no estimate, so use the length of its date.
    estimatedHours: proposal.estimatedHours ?? (dates[0] ? lengthOf(dates[0]) / 60 : 0),
    sessions: sessions as SentProposal['sessions'],
    slotCount: slots.length,
  };
}

/** Hides the client's texts from an artist who has left the studio. */
const NO_TEXTS: Readonly<Record<BriefText, null>> = { conceptText: null, notes: null };

/** Returns a request in full, even if it was removed from the list. */
export async function requestDetail(
  db: Database,
  artistId: string,
  id: string,
): Promise<ArtistRequestDetail> {
  const [request] = await readRequests(db, artistId, whereRequest(artistId, id));
  if (!request) throw new HttpError('NOT_FOUND');
  const { details, record, fit } = request;
  const { submission, contact } = details;
  const hasEnded = (await db.$count(submissions, and(eq(submissions.id, id), ENDED_AT_FORMER_STUDIO))) > 0;
  const project = hasEnded ? { ...details.project, ...NO_TEXTS } : details.project;
  // Once the client is gone, only artists with an appointment see the photos. See `deletePhotos`.
  const seesPhotos = clientOf(project) !== null || submission.state === 'ACCEPTED';
  const photos = seesPhotos ? (await referencesOf(db, [project.id]))(project.id) : [];
  const references = hasEnded ? [] : [...(await designPicture(db, project)), ...photos];
  // A reply to a wanted post or a flash design has no idea of its own, so use the title of the post or
  // design.
  const conceptText = project.conceptText ?? project.sourceCopy?.title ?? null;
  const brief = briefOf({ ...project, conceptText }, references);
  // After a cancellation, the contact details stay visible until the request closes, because the artist may
  // have to call the client.
  const hadAppointment = details.bookings.length > 0 || details.cancelled !== undefined;
  const contactVisible = record.state === 'ACCEPTED' || (!record.decline && hadAppointment);
  const { prefDays: days, prefTime: time } = brief;
  const asked = details.bookings.find((entry) => entry.rescheduleRequestedAt && !isOver(entry));
  return {
    ...record,
    ...fit,
    radiusKm: brief.radiusKm,
    source: project.sourceCopy,
    conceptText: brief.conceptText,
    notes: brief.notes,
    references: references.map(({ url, kind }) => ({ url, kind })),
    sessionAt: (asked ?? appointmentOf(details.bookings))?.startsAt ?? null,
    designTaken: OPEN_STATES.includes(submission.state) && (await isDesignTaken(db, project, artistId)),
    brief,
    contactVisible,
    contact: contactVisible ? { email: contact.email, phone: contact.phone } : null,
    clientPreference: days.length || time ? { days, time } : null,
    answer:
      submission.answeredAt && !hasEnded
        ? {
            text: submission.answerText,
            attachments: submission.answerAttachments.map((path) => publicImageUrl(path)),
            question: submission.question,
            at: submission.answeredAt,
          }
        : null,
    depositNote: depositNote(details.deposit),
    leftDeposits: record.decline ? undefined : await leftDeposits(db, wherePredecessors(details)),
  };
}

/** The flash design that the client has chosen, if any, as a reference image. */
async function designPicture(db: Database, { sourceFlashId }: ProjectRow): Promise<ProjectReference[]> {
  if (!sourceFlashId) return [];
  const { id, title: name, imageUrl } = flashDesigns;
  const designs = await db.select({ id, name, imageUrl }).from(flashDesigns).where(eq(id, sourceFlashId));
  return designs.flatMap(({ imageUrl, ...design }) =>
    imageUrl ? { ...design, url: publicImageUrl(imageUrl), kind: 'REFERENCE' } : [],
  );
}
