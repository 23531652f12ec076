import { Type, type Static } from 'typebox';
import { REJECTION_NOTE_MAX, UNCLAIMED_LIMITS } from './limits.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import { Instant, Named, Slug } from './shared.ts';

// Claims on artists' pages

export const ClaimStatus = OneOf('PENDING', 'APPROVED', 'REJECTED');
export type ClaimStatus = Static<typeof ClaimStatus>;

export const ProfileClaim = Type.Object({
  id: Type.String(),
  status: ClaimStatus,
  createdAt: Instant,
  reviewedAt: Nullable(Instant),
  reviewNote: Nullable(Type.String()),
  email: Type.String(),
  /** Name of the account that made the claim. */
  name: Nullable(Type.String()),
  instagram: Type.String(),
  /** Set if the account with this email address already has a page. */
  artistSlug: Nullable(Type.String()),
  unclaimed: Type.Object({
    slug: Type.String(),
    displayName: Type.String(),
    instagram: Nullable(Type.String()),
  }),
});
export type ProfileClaim = Static<typeof ProfileClaim>;

export const ClaimsQuery = Type.Object({ status: Type.Optional(ClaimStatus) });
export type ClaimsQuery = Static<typeof ClaimsQuery>;

export const RejectClaimBody = Body({ note: Type.Optional(Text(0, REJECTION_NOTE_MAX)) });
export type RejectClaimBody = Static<typeof RejectClaimBody>;

// Unclaimed pages

export const UnclaimedProfile = Type.Object({
  slug: Type.String(),
  displayName: Type.String(),
  where: Type.String(),
  city: Nullable(Type.String()),
  instagram: Nullable(Type.String()),
  styles: Type.Array(Named),
  sourceText: Nullable(Type.String()),
  sourceUrl: Nullable(Type.String()),
  /** Removed from the site by staff, or because the artist has deleted their account. */
  hidden: Type.Boolean(),
  pendingClaims: Type.Integer(),
});
export type UnclaimedProfile = Static<typeof UnclaimedProfile>;

export const UnclaimedProfileBody = Body({
  displayName: Text(1, UNCLAIMED_LIMITS.displayName),
  where: Text(1, UNCLAIMED_LIMITS.where),
  city: Nullable(Text(0, UNCLAIMED_LIMITS.city)),
  instagram: Nullable(Type.String({ pattern: '^[A-Za-z0-9._]{1,30}$' })),
  styleSlugs: Type.Array(Slug, { maxItems: UNCLAIMED_LIMITS.styles }),
  sourceText: Nullable(Text(0, UNCLAIMED_LIMITS.sourceText)),
  sourceUrl: Nullable(Type.String({ maxLength: UNCLAIMED_LIMITS.sourceUrl, pattern: '^https?://' })),
});
export type UnclaimedProfileBody = Static<typeof UnclaimedProfileBody>;
