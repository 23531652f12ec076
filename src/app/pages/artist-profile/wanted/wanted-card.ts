import type { WantedPost } from '../../../../../contract/discovery.ts';
import { type ArtistLine, artistLineFrom } from '../../../domain/artists/artist-line.ts';
import type { Badge } from '../../../domain/artists/badges.ts';
import { wantedCardSpecLine, wantedLinkLine } from '../../../domain/artists/wanted-cards.ts';
import { formatUntilDate } from '../../../domain/dates/date-texts.ts';
import { formatDaysAgo } from '../../../domain/dates/days-ago.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { type WantedPhase, wantedPhase } from './wanted-phase.ts';

interface WantedCard {
  readonly post: WantedPost;
  readonly phase: WantedPhase;
  readonly badge: Badge;
  readonly meta: string;
  readonly spec: string;
  readonly artist: ArtistLine;
}

export function wantedCard(post: WantedPost, now: number, zone: string): WantedCard {
  const phase = wantedPhase(post, now);
  const { artist, styles } = post;
  return {
    post,
    phase,
    badge: badgeOf(phase),
    meta: joinParts(timeText(post, phase, now, zone), answersText(post.answers)),
    spec: wantedCardSpecLine(post),
    artist: artistLineFrom({ ...artist, ...(styles.length && { styles }) }, wantedLinkLine(post)),
  };
}

function badgeOf(phase: WantedPhase): Badge {
  switch (phase) {
    case 'open':
      return { label: translate('APERTO'), tone: 'lime-solid', size: 'std' };
    case 'expired':
      return { label: translate('SCADUTO'), tone: 'amber', size: 'std' };
    case 'closed':
      return { label: translate('CHIUSO'), tone: 'neutral', size: 'std' };
  }
}

function timeText({ expiresAt }: WantedPost, phase: WantedPhase, now: number, zone: string): string {
  if (phase === 'closed') return '';
  if (!expiresAt) return translate('senza scadenza');
  return phase === 'open' ? formatUntilDate(expiresAt, zone) : formatDaysAgo(expiresAt, now, zone);
}

function answersText(answers?: number): string {
  if (answers === undefined) return '';
  if (answers <= 0) return translate('nessuna risposta');
  return answers === 1
    ? translate('{n} risposta', { n: answers })
    : translate('{n} risposte', { n: answers });
}
