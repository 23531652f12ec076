import { eq, sql } from 'drizzle-orm';
import type { ProposalDeposit } from '../../contract/projects.ts';
import type { Database } from '../database/connect.ts';
import { artistSettings } from '../database/schema/artists.ts';

/** The artist's current terms. Each proposal keeps a copy, so later changes don't affect it. */
export async function termsOf(tx: Database, artistId: string, priceCents = Infinity) {
  const [{ depositCents, ...terms }] = await tx
    .select({
      depositCents: artistSettings.depositCents,
      depositDueHours: artistSettings.depositDueHours,
      releaseUnpaid: artistSettings.releaseUnpaidSlot,
      cancellationHours: artistSettings.cancellationHours,
    })
    .from(artistSettings)
    .where(eq(artistSettings.artistId, artistId));
  return { ...terms, depositCents: Math.min(depositCents, priceCents) };
}

/**
 * How clients pay. Always read from the current settings, even for older proposals: a former link may have been
 * wrong, or its account closed.
 */
export const WHERE_TO_PAY = {
  // Only http(s) links, because clients open them: a `javascript:` URL would run in their session.
  paymentLink: sql<string | null>`substring(${artistSettings.paymentLink} FROM '(?i)^https?://.*')`,
  methods: artistSettings.paymentMethods,
  note: artistSettings.paymentNote,
};
export type WhereToPay = Omit<ProposalDeposit, 'amountCents'>;
