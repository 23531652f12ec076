/** View models for the claims that the staff reviews. */
import type { ClaimStatus, ProfileClaim } from '../../../../../contract/admin.ts';
import type { BadgeTone } from '../../../domain/artists/badges.ts';
import { GIVEN_TO_ANOTHER } from '../../../domain/claim-note.ts';
import { instagramHandle, instagramProfileUrl } from '../../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../../domain/contacts/mail-link.ts';
import { DAY_MS } from '../../../domain/dates/day-keys.ts';
import { formatAgo } from '../../../domain/studios/studio-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';

export const CLAIM_TABS = [
  {
    status: 'PENDING',
    stato: null,
    label: msg('Da verificare'),
    empty: msg('Nessuna richiesta da verificare. Quando qualcuno rivendica una pagina, arriva qui.'),
  },
  {
    status: 'APPROVED',
    stato: 'approvate',
    label: msg('Approvate'),
    empty: msg('Nessuna richiesta approvata, per ora.'),
  },
  {
    status: 'REJECTED',
    stato: 'rifiutate',
    label: msg('Rifiutate'),
    empty: msg('Nessuna richiesta rifiutata.'),
  },
] as const satisfies readonly { status: ClaimStatus; [key: string]: string | null }[];

export type ClaimTab = (typeof CLAIM_TABS)[number];

export function claimTab(stato: string | undefined): ClaimTab {
  const wanted = stato?.trim().toLowerCase();
  return CLAIM_TABS.find((tab) => tab.stato === wanted) ?? CLAIM_TABS[0];
}

const LATE = 2 * DAY_MS;

export interface ClaimCard {
  readonly id: string;
  readonly status: ClaimStatus;
  readonly email: string;
  readonly tag: string;
  readonly tone: BadgeTone;
  readonly age: string;
  /** Name and slug of the claimed page. */
  readonly name: string;
  readonly slug: string;
  readonly handle: string;
  readonly handleUrl: string;
  readonly pageHandle: string;
  readonly pageHandleUrl: string;
  readonly handles: 'same' | 'differ' | 'unknown';
  readonly mailto: string;
  readonly account: string;
  readonly artistSlug: string | null;
  readonly outcome: string;
  readonly note: string;
}

const TAGS = { PENDING: msg('DA VERIFICARE'), APPROVED: msg('APPROVATA'), REJECTED: msg('RIFIUTATA') };

export function claimCard(claim: ProfileClaim, now: number): ClaimCard {
  const { id, status, email, instagram, unclaimed: page, artistSlug, reviewedAt } = claim;
  const [own, known] = [normalHandle(instagram), normalHandle(page.instagram)];
  const note = (status === 'REJECTED' && claim.reviewNote?.trim()) || '';
  return {
    ...{ id, status, email, artistSlug },
    tag: translate(TAGS[status]),
    tone: claimTone(claim, now),
    age: formatAgo(claim.createdAt, now),
    name: page.displayName,
    slug: page.slug,
    handle: instagramHandle(instagram),
    handleUrl: instagramProfileUrl(instagram),
    pageHandle: instagramHandle(page.instagram),
    pageHandleUrl: instagramProfileUrl(page.instagram),
    handles: !own || !known ? 'unknown' : own === known ? 'same' : 'differ',
    mailto: mailtoLink(email),
    account: claim.name?.trim() ?? '',
    outcome: reviewedAt ? outcome(status, formatAgo(reviewedAt, now)) : '',
    note: note === GIVEN_TO_ANOTHER ? translate(note) : note,
  };
}

const normalHandle = (typed: string | null) => instagramHandle(typed).toLowerCase();

function outcome(status: ClaimStatus, ago: string): string {
  if (status === 'PENDING') return '';
  return status === 'APPROVED'
    ? translate('Approvata {ago}', { ago })
    : translate('Rifiutata {ago}', { ago });
}

export function claimTone({ status, createdAt }: ProfileClaim, now: number): BadgeTone {
  if (status === 'APPROVED') return 'lime-dim';
  if (status === 'REJECTED') return 'danger';
  return now - Date.parse(createdAt) > LATE ? 'amber' : 'neutral';
}

/**
 * Returns the claims with this status, and those in `kept` whatever their status. Pending claims are sorted
 * oldest first, others by date of decision with the newest first.
 */
export function claimsForTab(
  all: readonly ProfileClaim[],
  status: ClaimStatus,
  kept: ReadonlySet<string>,
): ProfileClaim[] {
  const at = ({ reviewedAt, createdAt }: ProfileClaim) =>
    status === 'PENDING' ? Date.parse(createdAt) : -Date.parse(reviewedAt ?? createdAt);
  return all
    .filter((claim) => claim.status === status || kept.has(claim.id))
    .sort((a, b) => at(a) - at(b) || (a.id < b.id ? -1 : 1));
}

/** Returns the other pending claims for the same page. */
export function siblingClaims(all: readonly ProfileClaim[], id: string): ProfileClaim[] {
  const slug = all.find((claim) => claim.id === id)?.unclaimed.slug;
  return all.filter(
    (claim) => claim.id !== id && claim.status === 'PENDING' && claim.unclaimed.slug === slug,
  );
}

export function approveExplainer({ name, email }: ClaimCard, siblings: number): string {
  const what = translate(
    'La pagina di {name} passa a {email}: creiamo l’account (o usiamo quello che ha già) e gli mandiamo il link per scegliere la password, che vale 7 giorni. Finché non la pubblica, la pagina resta com’è.',
    { name, email },
  );
  if (siblings === 0) return what;
  const others =
    siblings === 1
      ? translate('L’altra richiesta per questa pagina si chiude come rifiutata, senza mail.')
      : translate('Le altre {n} richieste per questa pagina si chiudono come rifiutate, senza mail.', {
          n: siblings,
        });
  return `${what} ${others}`;
}

/** Returns the claims after an approval. All other pending claims for the same page are rejected. */
export function afterApproval(all: readonly ProfileClaim[], id: string, reviewedAt: string): ProfileClaim[] {
  const siblings = siblingClaims(all, id);
  return all.map((claim) => {
    if (claim.id === id) return { ...claim, reviewedAt, status: 'APPROVED' };
    if (!siblings.includes(claim)) return claim;
    return { ...claim, reviewedAt, status: 'REJECTED', reviewNote: GIVEN_TO_ANOTHER };
  });
}
