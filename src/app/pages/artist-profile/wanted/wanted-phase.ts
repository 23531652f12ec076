import type { WantedPost } from '../../../../../contract/discovery.ts';

export type WantedPhase = 'open' | 'expired' | 'closed';

export function wantedPhase(
  { status, expiresAt }: Pick<WantedPost, 'status' | 'expiresAt'>,
  now = Date.now(),
): WantedPhase {
  if (status !== 'OPEN') return 'closed';
  return expiresAt && Date.parse(expiresAt) < now ? 'expired' : 'open';
}
