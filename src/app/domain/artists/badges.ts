import type { ConsentState } from '../../../../contract/consents.ts';
import type { FlashStatus } from '../../../../contract/discovery.ts';
import type { BooksStatus } from '../../../../contract/shared.ts';
import type { AssignCandidate } from '../../../../contract/studio-requests.ts';
import type { Station } from '../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../contract/studios.ts';
import { unknownCase } from '../cases.ts';
import { ROLE_LABELS } from '../studios/studio-options.ts';
import { msg, translate } from '../translate.ts';
import { booksWord } from './books.ts';

export type BadgeTone =
  'neutral-2' | 'neutral' | 'neutral-bright' | 'lime-solid' | 'lime-dim' | 'amber' | 'danger' | 'violet';

export type BadgeSize = 'std' | 'books' | 'card' | 'fit' | 'match' | 'saved' | 'live';

/** A translated status, shown as a small label in capitals. */
export interface Badge {
  readonly label: string;
  readonly tone: BadgeTone;
  readonly size: BadgeSize;
}

/** State of a studio's station on the displayed day. */
export type StationState = Station['state'];

/** How well an artist fits a request sent to their studio. */
export type FitGrade = AssignCandidate['fit'];

export interface BooksBadgeOptions {
  /** False for a profile created by staff that the artist hasn't taken over yet. */
  readonly claimed?: boolean | null;
  /** For unclaimed profiles: `hide` shows no badge, `label` shows "unclaimed". */
  readonly unclaimed?: 'hide' | 'label';
  readonly size?: BadgeSize;
}

const BOOKS_TONES: Readonly<Record<BooksStatus, BadgeTone>> = {
  OPEN: 'lime-solid',
  SOON: 'amber',
  CLOSED: 'neutral',
};

export function booksBadge(
  status: BooksStatus | null | undefined,
  { claimed, unclaimed = 'hide', size = 'books' }: BooksBadgeOptions = {},
): Badge | null {
  if (claimed === false) return unclaimed === 'label' ? badge(msg('NON RIVENDICATO'), 'neutral') : null;
  const word = booksWord(status);
  return status && word ? badge(word, BOOKS_TONES[status], size) : null;
}

export interface ProjectState {
  readonly draft?: boolean;
  readonly booked?: boolean;
  /** The last booked session is over, but more may follow. */
  readonly sessionDone?: boolean;
  /** The last booked date is over, but the artist never confirmed it. */
  readonly datePassed?: boolean;
  /** The tattoo is finished. */
  readonly done?: boolean;
  /** Number of replies that need a response from the client. */
  readonly actions?: number | null;
  /** No artist can reply any more. */
  readonly over?: boolean;
}

export function projectBadge({
  draft,
  booked,
  sessionDone,
  datePassed,
  done,
  actions,
  over,
}: ProjectState): Badge {
  if (draft) return badge(msg('BOZZA'), 'violet', 'card');
  if (booked) return badge(msg('PRENOTATO'), 'lime-dim', 'card');
  if (sessionDone) return badge(msg('SEDUTA FATTA'), 'neutral-2', 'card');
  if (datePassed) return badge(msg('DATA PASSATA'), 'neutral-2', 'card');
  if (done) return badge(msg('COMPLETATO'), 'neutral-2', 'card');
  const count = Math.floor(actions ?? 0);
  if (count === 1) return badge(msg('1 AZIONE'), 'amber', 'card');
  if (count > 1) return { label: translate('{n} AZIONI', { n: count }), tone: 'amber', size: 'card' };
  return badge(over ? msg('CHIUSO') : msg('IN ATTESA'), 'neutral-2', 'card');
}

export function flashStatusBadge(status: FlashStatus, expired = false): Badge {
  switch (status) {
    case 'AVAILABLE':
      return expired ? badge(msg('SCADUTO'), 'amber') : badge(msg('DISPONIBILE'), 'lime-solid');
    case 'RESERVED':
      return badge(msg('RISERVATO'), 'amber');
    case 'SOLD':
      return badge(msg('VENDUTO'), 'neutral');
    case 'ARCHIVED':
      return badge(msg('ARCHIVIATO'), 'neutral');
    default:
      return { label: unknownCase(status, status), tone: 'neutral', size: 'std' };
  }
}

/** Badge of a walk-in offer: a free slot, or open walk-in hours. Other languages say “free”, not “cancelled”. */
export function walkInBadge(kind: string): Badge {
  return kind === 'SLOT'
    ? { label: translate('DISDETTA{_posto}', { _posto: '' }), tone: 'amber', size: 'std' }
    : { label: 'WALK-IN', tone: 'lime-dim', size: 'std' };
}

export function roleBadge(role: StudioRole): Badge {
  const tone = role === 'OWNER' ? 'lime-solid' : role === 'GUEST' ? 'lime-dim' : 'neutral';
  const label = ROLE_LABELS[role];
  return label ? badge(label, tone) : { label: role, tone, size: 'std' };
}

export function stationBadge(state: StationState): Badge {
  if (state === 'FREE') return badge(msg('LIBERA'), 'lime-dim');
  return badge(state === 'BLOCKED' ? msg('BLOCCATA') : msg('OCCUPATA'), 'neutral');
}

export function guestBadge(inProgress: boolean): Badge {
  return inProgress ? badge(msg('IN CORSO'), 'lime-solid') : badge(msg('IN ARRIVO'), 'neutral');
}

export function consentBadge(state: ConsentState, printed = false): Badge {
  if (printed && state !== 'SIGNED') return badge(msg('STAMPATO · DA FIRMARE'), 'lime-solid');
  if (state === 'TO_SEND') return badge(msg('QUESTIONARIO NON COMPILATO'), 'amber');
  if (state === 'SENT') return badge(msg('INVIATO · DA STAMPARE'), 'lime-solid');
  return badge(msg('FIRMATO IN STUDIO'), 'neutral');
}

export function fitBadge(grade: FitGrade): Badge {
  if (grade === 'EXCELLENT') return badge(msg('ECCELLENTE'), 'lime-solid', 'fit');
  if (grade === 'GOOD') return badge(msg('BUONO'), 'neutral-bright', 'fit');
  return badge(msg('NON ORA'), 'neutral', 'fit');
}

/** Number of free slots of an artist in a line-up. */
export function freeSlotsText(slots: number | null | undefined): string {
  if (slots == null) return '';
  if (slots <= 0) return translate('PIENO');
  return slots === 1 ? translate('1 SLOT') : translate('{n} SLOT', { n: slots });
}

function badge(text: string, tone: BadgeTone, size: BadgeSize = 'std'): Badge {
  return { label: translate(text), tone, size };
}

/** "1 NUOVO", "3 NUOVI"; null if nothing is unread. */
export function unreadBadgeText(unread: number | null | undefined): string | null {
  const count = Math.floor(unread ?? 0);
  if (!(count > 0)) return null;
  return count === 1 ? translate('1 NUOVO') : translate('{n} NUOVI', { n: count });
}
