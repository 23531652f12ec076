/** What somebody is about to write into a calendar by hand. */
import type {
  ArtistBookingBody,
  BlockTimeBody,
  KnownClient,
  OpenSlotBody,
} from '../../../contract/calendar.ts';
import type { StudioBookingBody } from '../../../contract/studio-agenda.ts';
import { type CalendarSlot, SNAP_MIN, nextHalfHour, slotInstant } from './calendar-slots.ts';
import { DEFAULT_TIME_ZONE, type DateKey } from './day-keys.ts';
import { msg } from './translate.ts';

/** An appointment, a free place for somebody, or time kept for something else. */
export type BookingKind = 'appuntamento' | 'disponibile' | 'bloccato';
export type BookingDraftState = 'confermato' | 'attesa';

export interface BookingDraft extends CalendarSlot {
  /** As it is typed: the client, the reason of a block, or a note for those who see a free place. */
  readonly name: string;
  readonly kind: BookingKind;
  readonly state: BookingDraftState;
  /** The known client who was linked to the name. */
  readonly clientKey?: string | null;
}

interface Choice<T> {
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
/** 14:00: mornings fill up by themselves. */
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

/** An appointment in a free stretch: from its first half hour, as long as it lasts or `maxMin`. */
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

/** What an artist's own calendar is sent. */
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

/** What a studio's calendar is sent for one of its people. */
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

/** A client who is known goes by the full name, however little of it was typed. */
const appointmentOf = ({ name, state }: BookingDraft, client: KnownClient | null) => ({
  clientName: client?.name.trim() || name.trim(),
  status: state === 'attesa' ? ('PENDING' as const) : ('CONFIRMED' as const),
});
