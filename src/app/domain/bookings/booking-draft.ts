/** The draft of a calendar entry, and the requests that save it. */
import type {
  ArtistBookingBody,
  BlockTimeBody,
  KnownClient,
  OpenSlotBody,
} from '../../../../contract/calendar.ts';
import type { StudioBookingBody } from '../../../../contract/studio-agenda.ts';
import { type CalendarSlot, SNAP_MIN, nextHalfHour, slotInstant } from '../dates/calendar-slots.ts';
import { DEFAULT_TIME_ZONE, type DateKey } from '../dates/day-keys.ts';
import { msg } from '../translate.ts';

/** An appointment, an open slot, or blocked time. */
export type BookingKind = 'appuntamento' | 'disponibile' | 'bloccato';
export type BookingDraftState = 'confermato' | 'attesa';

export interface BookingDraft extends CalendarSlot {
  /** As typed: the client's name, the reason for blocking the time, or a note shown with the open slot. */
  readonly name: string;
  readonly kind: BookingKind;
  readonly state: BookingDraftState;
  /** Key of the known client who is linked to the name. */
  readonly clientKey?: string | null;
}

export interface Choice<T> {
  readonly value: T;
  readonly label: string;
}

export const BOOKING_KINDS: readonly Choice<BookingKind>[] = [
  { value: 'appuntamento', label: msg('Appuntamento') },
  { value: 'disponibile', label: msg('Disponibile') },
  { value: 'bloccato', label: msg('Bloccato') },
];
export const BOOKING_DRAFT_STATES: readonly Choice<BookingDraftState>[] = [
  { value: 'confermato', label: msg('Confermato') },
  { value: 'attesa', label: msg('In attesa') },
];

export const DEFAULT_OPEN_MIN = 600;
export const DEFAULT_CLOSE_MIN = 1200;
export const DEFAULT_BOOKING_MIN = 180;
/** 14:00, as mornings usually get booked anyway. */
const USUAL_START = 840;

interface NewDraft {
  readonly openMin?: number;
  readonly closeMin?: number;
  readonly durationMin?: number | null;
  readonly kind?: BookingKind;
}

export function newBookingDraft(
  day: DateKey,
  {
    openMin = DEFAULT_OPEN_MIN,
    closeMin = DEFAULT_CLOSE_MIN,
    durationMin,
    kind = 'appuntamento',
  }: NewDraft = {},
): BookingDraft {
  return {
    name: '',
    day,
    startMin: Math.max(openMin, Math.min(USUAL_START, closeMin - 120)),
    durationMin: durationMin && durationMin > 0 ? durationMin : DEFAULT_BOOKING_MIN,
    kind,
    state: 'confermato',
  };
}

/**
 * Drafts an appointment in a free gap. It starts at the first half hour, and lasts until the end of the gap, but no
 * longer than `maxMin`.
 */
export function draftForGap(
  day: DateKey,
  fromMin: number,
  toMin: number,
  maxMin = DEFAULT_BOOKING_MIN,
): BookingDraft {
  const startMin = nextHalfHour(fromMin);
  const room = Math.floor((toMin - startMin) / SNAP_MIN) * SNAP_MIN;
  return { ...newBookingDraft(day), startMin, durationMin: Math.max(SNAP_MIN, Math.min(room, maxMin)) };
}

type ArtistBookingRequest =
  | { readonly kind: 'booking'; readonly body: ArtistBookingBody }
  | { readonly kind: 'block'; readonly body: BlockTimeBody }
  | { readonly kind: 'slot'; readonly body: OpenSlotBody };

/** Builds the request that saves the draft in an artist's own calendar. */
export function artistBookingRequest(
  draft: BookingDraft,
  zone = DEFAULT_TIME_ZONE,
  client: KnownClient | null = null,
): ArtistBookingRequest {
  const time = timeOf(draft, zone);
  if (draft.kind === 'appuntamento') {
    const { email: clientEmail, phone: clientPhone, submissionId } = client ?? {};
    const known = client && { clientEmail, clientPhone, submissionId };
    return { kind: 'booking', body: { ...appointmentOf(draft, client), ...time, ...known } };
  }
  const body = { ...time, note: draft.name.trim() || null };
  return draft.kind === 'bloccato' ? { kind: 'block', body } : { kind: 'slot', body };
}

/** Builds the request body for an appointment with a studio member. */
export function studioBookingBody(
  draft: BookingDraft,
  seat: Pick<StudioBookingBody, 'memberId' | 'stationId'>,
  zone = DEFAULT_TIME_ZONE,
  client: KnownClient | null = null,
): StudioBookingBody {
  return {
    ...seat,
    ...appointmentOf(draft, client),
    ...timeOf(draft, zone),
    ...(client?.email && { clientEmail: client.email }),
    ...(client?.phone && { clientPhone: client.phone }),
  };
}

const timeOf = (draft: BookingDraft, zone: string) => ({
  startsAt: slotInstant(draft, zone),
  durationMin: draft.durationMin,
});

/** Uses the full name of a linked client, even if only part of it was typed. */
const appointmentOf = ({ name, state }: BookingDraft, client: KnownClient | null) => ({
  clientName: client?.name.trim() || name.trim(),
  status: state === 'attesa' ? ('PENDING' as const) : ('CONFIRMED' as const),
});
