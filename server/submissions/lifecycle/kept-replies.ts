import { inArray, type SQL } from 'drizzle-orm';
import type { Reply } from '../../../contract/projects.ts';
import { chunk } from '../../base/chunk.ts';
import { isPast } from '../../base/clock.ts';
import { statusNow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { keptReplies, threadItems } from '../../database/schema/projects.ts';
import { CLOSED_STATES } from '../stages.ts';
import { toReplies } from '../views/replies.ts';
import { readSubmissions, type SubmissionDetails } from '../views/submission-details.ts';

/**
 * Saves what clients were told and paid, before these requests are deleted by the artist or with the artist's account
 * (`artistGoes`). Skips projects that no longer have a client.
 */
export async function keepReplies(
  tx: Database,
  where: SQL | undefined,
  { artistGoes }: { artistGoes: boolean },
): Promise<void> {
  const allDetails = (await readSubmissions(tx, where)).filter(
    (details) =>
      // If a request was passed on, the client sees the colleague's reply. Keep the former artist's reply only if that
      // artist closes the account and may still have the client's money.
      (details.submission.state !== 'PASSED' || (artistGoes && isOwed(details))) &&
      (details.project.ownerId ?? details.project.contactEmail),
  );
  // In batches, because an artist may have thousands of requests, each with its conversation.
  for (const some of chunk(allDetails)) await keepSome(tx, some, artistGoes);
}

/** Whether the artist may still have the client's money. */
const isOwed = ({ deposit }: SubmissionDetails) => deposit.openCents > 0;

async function keepSome(
  tx: Database,
  allDetails: readonly SubmissionDetails[],
  artistGoes: boolean,
): Promise<void> {
  const replies = await toReplies(tx, allDetails);
  const { id, seq, submissionId, kind, side, text, attachments, data, createdAt } = threadItems;
  const items = await tx
    .select({ id, seq, submissionId, kind, side, text, attachments, data, createdAt })
    .from(threadItems)
    .where(
      inArray(
        submissionId,
        allDetails.map(({ submission }) => submission.id),
      ),
    )
    .orderBy(seq);
  const itemsOf = Map.groupBy(items, (item) => item.submissionId);

  const kept = allDetails.map((details, index) => {
    const { submission, project, artist, bookings } = details;
    const messages = itemsOf.get(submission.id) ?? [];
    return {
      id: submission.id,
      projectId: project.id,
      artistSlug: artist.slug,
      reply: {
        ...lastReply(replies[index]),
        ...(artistGoes && (isOwed(details) || !CLOSED_STATES.includes(submission.state)) && loss(details)),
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

/**
 * Removes what no longer works: the payment link, the unread count, and the artist's photo, which may be deleted. The
 * offered dates have already been withdrawn.
 */
function lastReply(reply: Reply): Reply {
  const { artist, proposal, appointment } = reply;
  return {
    ...reply,
    unread: 0,
    artist: { ...artist, photoUrl: null, respondsInDays: null, hasPage: false },
    proposal: proposal && {
      ...proposal,
      deposit: proposal.deposit && { ...proposal.deposit, paymentLink: null },
    },
    appointment: appointment && isPast(appointment.startsAt) ? appointment : null,
  };
}

/** The appointment and the deposit that the client loses with the artist's account. */
function loss({ bookings, deposit: { paidCents, openCents } }: SubmissionDetails) {
  const coming = bookings.find(({ startsAt }) => !isPast(startsAt));
  const money = paidCents ? { paidCents: openCents } : { paidCents: 0, dueCents: openCents };
  return { state: 'GONE', lost: { startsAt: coming?.startsAt ?? null, ...money } } as const;
}
