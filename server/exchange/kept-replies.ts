import { inArray, type SQL } from 'drizzle-orm';
import type { Reply } from '../../contract/projects.ts';
import { isPast } from '../base/clock.ts';
import { piecesOf } from '../base/pieces.ts';
import { statusNow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { keptReplies, threadItems } from '../database/schema/projects.ts';
import { readExchanges, type ExchangeReading } from './readings.ts';
import { toReplies } from './replies.ts';
import { READINGS } from './stages.ts';

/**
 * Leaves with the clients what they were told and what they paid, before these requests go: the artist has deleted
 * them, or the whole account. What a client has left behind nobody reads any more.
 */
export async function keepReplies(
  tx: Database,
  which: SQL | undefined,
  { artistGoes }: { artistGoes: boolean },
): Promise<void> {
  const readings = (await readExchanges(tx, which)).filter(
    (reading) =>
      // A request that was passed on is not listed: the colleague's stands there.
      (reading.stage !== 'passed' || (artistGoes && isOwed(reading))) &&
      (reading.project.ownerId ?? reading.project.contactEmail),
  );
  // Some have thousands, and each brings its conversation along.
  for (const some of piecesOf(readings)) await keepSome(tx, some, artistGoes);
}

/** The client's money may be with an artist who goes. */
const isOwed = ({ deposit }: ExchangeReading) => deposit.openCents > 0;

async function keepSome(
  tx: Database,
  readings: readonly ExchangeReading[],
  artistGoes: boolean,
): Promise<void> {
  const replies = await toReplies(tx, readings);
  const { id, seq, submissionId, kind, side, text, attachments, data, createdAt } = threadItems;
  const items = await tx
    .select({ id, seq, submissionId, kind, side, text, attachments, data, createdAt })
    .from(threadItems)
    .where(
      inArray(
        submissionId,
        readings.map(({ submission }) => submission.id),
      ),
    )
    .orderBy(seq);
  const itemsOf = Map.groupBy(items, (item) => item.submissionId);

  const kept = readings.map((reading, index) => {
    const { submission, project, artist, bookings } = reading;
    const messages = itemsOf.get(submission.id) ?? [];
    return {
      id: submission.id,
      projectId: project.id,
      artistSlug: artist.slug,
      reply: {
        ...lastReply(replies[index]),
        ...(artistGoes && (isOwed(reading) || !READINGS[reading.stage].closed) && loss(reading)),
      },
      sessions: bookings
        .filter((entry) => statusNow(entry) === 'COMPLETED')
        .map(({ id, startsAt, endsAt, title }) => ({ id, startsAt, endsAt, title })),
      messages: messages.map(({ submissionId: _, ...message }) => message),
      attachments: messages.flatMap((message) => message.attachments),
    };
  });
  await tx.insert(keptReplies).values(kept);
}

/** Nothing in it can be taken up or paid any more, nobody notes what is read, and the artist's photo may go. */
function lastReply(reply: Reply): Reply {
  const { artist, proposal, appointment } = reply;
  return {
    ...reply,
    unread: 0,
    artist: { ...artist, photoUrl: null, respondsInDays: null, hasPage: false },
    proposal: proposal && {
      ...proposal,
      slotCount: 0,
      slots: proposal.slots.map((slot) =>
        slot.status === 'OFFERED' ? { ...slot, status: 'WITHDRAWN' } : slot,
      ),
      deposit: proposal.deposit && { ...proposal.deposit, paymentLink: null },
    },
    appointment: appointment && isPast(appointment.startsAt) ? appointment : null,
  };
}

/** What ends with the artist's account. */
function loss({ bookings, deposit: { paidCents, openCents } }: ExchangeReading) {
  const coming = bookings.find(({ startsAt }) => !isPast(startsAt));
  const money = paidCents ? { paidCents: openCents } : { paidCents: 0, dueCents: openCents };
  return { state: 'GONE', lost: { startsAt: coming?.startsAt ?? null, ...money } } as const;
}
