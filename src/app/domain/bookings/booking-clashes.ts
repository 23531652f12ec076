/** Finds what a new calendar entry conflicts with, and describes the conflict. */
import type { BookingConflict, CalendarConflict } from '../../../../contract/shared.ts';
import type { BookingDraft } from './booking-draft.ts';
import { type CalendarSlot, isPastSlot, slotInstant } from '../dates/calendar-slots.ts';
import { noonOfKey } from '../dates/calendar-days.ts';
import { formatDayMonthLong } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type DateKey, endOf } from '../dates/day-keys.ts';
import { formatHours } from '../measures.ts';
import { formatMinutes, formatTime } from '../dates/times.ts';
import { msg, translate } from '../translate.ts';

/** A busy time, in minutes from midnight. */
export interface BusyInterval {
  readonly day: DateKey;
  readonly startMin: number;
  readonly endMin: number;
  readonly who?: string | null;
  /** Defaults to an appointment. */
  readonly kind?: CalendarConflict['kind'];
  /** Minutes that must stay free before and after this interval. */
  readonly padMin?: number;
}

export interface BookingClash {
  /** Italian source text, like `body`. Defaults to the title for an overlap. */
  readonly title?: string;
  /** Describes the conflicting entry in the current language. */
  readonly detail: string | null;
  readonly body?: string;
  /** The slot that the server refused. The conflict doesn't apply to other slots. */
  readonly slot?: CalendarSlot;
}

/** The current date and time in the calendar's time zone. */
export interface CalendarNow {
  readonly today: DateKey;
  readonly nowMin: number;
}

export const OVERLAP_TITLE = msg("Si sovrappone a un'altra prenotazione");
export const OVERLAP_BODY = msg("Sposta l'ora o cambia giorno: quello che hai scritto resta qui.");
const TOO_CLOSE_TITLE = msg("Troppo vicino a un'altra prenotazione");
const PAST_CLASH: BookingClash = {
  title: msg("Quest'ora è già passata"),
  detail: null,
  body: msg('Scegli un orario da adesso in avanti: quello che hai scritto resta qui.'),
};

/** Returns the earliest overlap. If there is none, returns the earliest entry that leaves too short a break. */
export function overlapClash(
  { day, startMin, durationMin }: CalendarSlot,
  busy: readonly BusyInterval[],
): BookingClash | null {
  const touches = (interval: BusyInterval, pause: number) =>
    interval.day === day &&
    startMin < interval.endMin + pause &&
    startMin + durationMin > interval.startMin - pause;
  const touched = busy
    .filter((interval) => touches(interval, interval.padMin ?? 0))
    .sort((one, other) => one.startMin - other.startMin);
  if (!touched.length) return null;
  const overlapping = touched.find((interval) => touches(interval, 0));
  const { kind, who = null, startMin: start, endMin: end, padMin = 0 } = overlapping ?? touched[0];
  const [from, to] = [formatMinutes(start), formatMinutes(end)];
  return overlapping
    ? { detail: conflictText(kind, who, from, to) }
    : { title: TOO_CLOSE_TITLE, detail: pauseConflictText(who, from, to, padMin) };
}

/** Returns why the draft can't be booked: its time has passed, the server refused it, or it overlaps a known entry. */
export function bookingClash(
  draft: BookingDraft,
  busy: readonly BusyInterval[],
  refused: BookingClash | null = null,
  now: CalendarNow | null = null,
): BookingClash | null {
  if (now && isPastSlot(draft, now.today, now.nowMin)) return PAST_CLASH;
  if (refused?.slot && isSameSlot(refused.slot, draft)) {
    const { slot: _there, ...clash } = refused;
    return clash;
  }
  // Blocked time needs no break before or after it.
  return overlapClash(
    draft,
    draft.kind === 'bloccato' ? busy.map((interval) => ({ ...interval, padMin: 0 })) : busy,
  );
}

export function isSameSlot(one: CalendarSlot, other: CalendarSlot): boolean {
  return one.day === other.day && one.startMin === other.startMin && one.durationMin === other.durationMin;
}

/** Only appointments need a client's name. */
export function canBookDraft({ kind, name }: BookingDraft, clash: BookingClash | null): boolean {
  return !clash && (kind !== 'appuntamento' || name.trim() !== '');
}

export function conflictText(
  kind: CalendarConflict['kind'] | undefined,
  who: string | null,
  from: string,
  to: string,
): string {
  switch (kind) {
    case 'BLOCKED':
      return who
        ? translate('{who}: tempo bloccato dalle {from} alle {to}.', { who, from, to })
        : translate('Tempo bloccato dalle {from} alle {to}.', { from, to });
    case 'BUSY':
      return translate('Il calendario collegato è occupato dalle {from} alle {to}.', { from, to });
    case 'UNAVAILABLE':
      return translate('Quel giorno è segnato come non disponibile.');
    default:
      return who
        ? translate("C'è già {who} dalle {from} alle {to}.", { who, from, to })
        : translate("C'è già un appuntamento dalle {from} alle {to}.", { from, to });
  }
}

/** `pauseMin` is 0 if the length of the break is unknown. */
export function pauseConflictText(who: string | null, from: string, to: string, pauseMin: number): string {
  if (pauseMin <= 0) {
    return who
      ? translate("C'è già {who} dalle {from} alle {to} e tra due sedute serve la pausa.", { who, from, to })
      : translate("C'è già un appuntamento dalle {from} alle {to} e tra due sedute serve la pausa.", {
          from,
          to,
        });
  }
  const pause = durationText(pauseMin);
  return who
    ? translate("C'è già {who} dalle {from} alle {to} e tra due sedute tieni {pause} di pausa.", {
        who,
        from,
        to,
        pause,
      })
    : translate("C'è già un appuntamento dalle {from} alle {to} e tra due sedute tieni {pause} di pausa.", {
        from,
        to,
        pause,
      });
}

/** "45 minuti", "1,5 ore" */
export function durationText(minutes: number): string {
  return minutes < 60 ? translate('{n} minuti', { n: minutes }) : formatHours(minutes / 60);
}

/** Describes a conflict that the server found in an artist's own calendar. */
export function artistConflictClash(
  { kind, who, startsAt, endsAt }: CalendarConflict,
  slot: CalendarSlot,
  zone = DEFAULT_TIME_ZONE,
  pauseMin = 0,
): Required<Pick<BookingClash, 'slot'>> & BookingClash {
  const [from, to] = [formatTime(startsAt, zone), formatTime(endsAt, zone)];
  const start = Date.parse(slotInstant(slot, zone));
  const overlaps = start < Date.parse(endsAt) && endOf(start, slot.durationMin) > Date.parse(startsAt);
  const place = slotOf(slot);
  return kind === 'APPOINTMENT' && !overlaps
    ? { slot: place, title: TOO_CLOSE_TITLE, detail: pauseConflictText(who, from, to, pauseMin) }
    : { slot: place, detail: conflictText(kind, who, from, to) };
}

export const slotOf = ({ day, startMin, durationMin }: CalendarSlot): CalendarSlot => ({
  day,
  startMin,
  durationMin,
});

/** Describes all conflicts that the server found in a studio's calendar. */
export function studioConflictClash(
  conflicts: readonly BookingConflict[],
  slot: CalendarSlot,
  zone = DEFAULT_TIME_ZONE,
): BookingClash | null {
  if (!conflicts.length) return null;
  return {
    slot: slotOf(slot),
    detail: conflicts.map((conflict) => studioConflictText(conflict, zone)).join(' '),
  };
}

export function studioConflictText(conflict: BookingConflict, zone = DEFAULT_TIME_ZONE): string {
  const { rule, stationName: station, otherName: other, workFrom, workTo, guestFrom, guestTo } = conflict;
  const [from, to] = [formatTime(conflict.startsAt, zone), formatTime(conflict.endsAt, zone)];
  switch (rule) {
    case 'STATION_DOUBLE':
      if (station)
        return other
          ? translate('{station} è già occupata dalle {from} alle {to} da {other}.', {
              station,
              from,
              to,
              other,
            })
          : translate('{station} è già occupata dalle {from} alle {to}.', { station, from, to });
      return other
        ? translate('La postazione è già occupata dalle {from} alle {to} da {other}.', { from, to, other })
        : translate('La postazione è già occupata dalle {from} alle {to}.', { from, to });
    case 'ARTIST_DOUBLE':
      return conflictText('APPOINTMENT', other, from, to);
    case 'GUEST_OUTSIDE':
      return guestFrom && guestTo
        ? translate('Il guest lavora qui dal {from} al {to}.', {
            from: formatDayMonthLong(noonOfKey(guestFrom), 'UTC'),
            to: formatDayMonthLong(noonOfKey(guestTo), 'UTC'),
          })
        : translate('Il guest non è in studio quel giorno.');
    case 'OUTSIDE_AVAILABILITY':
      return workFrom && workTo
        ? translate("Fuori dall'orario di lavoro ({from} – {to}).", { from: workFrom, to: workTo })
        : translate("Fuori dall'orario di lavoro.");
    default:
      return workFrom && workTo
        ? translate("Fuori dall'orario dello studio ({from} – {to}).", { from: workFrom, to: workTo })
        : translate("Fuori dall'orario dello studio.");
  }
}
