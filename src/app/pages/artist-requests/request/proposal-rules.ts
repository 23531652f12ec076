/** Parses and checks the contents of a proposal: price, hours and dates. */
import {
  PROPOSAL_MAX_DATES,
  PROPOSAL_MAX_HOURS,
  PROPOSAL_MAX_PRICE_CENTS,
} from '../../../../../contract/limits.ts';
import type { FreeWindow } from '../../../../../contract/calendar.ts';
import type { ProposalSlot } from '../../../../../contract/requests.ts';
import type { DayPart, Weekday } from '../../../../../contract/shared.ts';
import { freeWindowRank } from '../../../domain/bookings/free-window-rank.ts';
import { preferredTimesText } from '../../../domain/brief/brief-labels.ts';
import { formatShortWeekdayDate, slotWhenText } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant, endOf } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { formatFreeHours } from '../../../domain/measures.ts';
import { formatMoney } from '../../../domain/money.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { joinParts, joinWithCommas } from '../../../domain/short-texts.ts';
import { formatTimeRange } from '../../../domain/dates/times.ts';
import { type MessageParams, msg, translate } from '../../../domain/translate.ts';
import type { SlotOptionState } from '../../../ui/slot-option.ts';

const NBSP = '\u00A0';
const PROPOSAL_DEFAULT_HOURS = 4;

/** 3 means three or more. */
export type Sessions = 1 | 2 | 3;

export const SESSION_OPTIONS: readonly { readonly value: Sessions; readonly label: string }[] = [
  { value: 1, label: msg('1 seduta') },
  { value: 2, label: msg('2 sedute') },
  { value: 3, label: msg('3+ sedute') },
];

// Price and hours

/** Rounds up, so that the dates are long enough. */
export function parseHours(text: string): number {
  const hours = Math.ceil(Number.parseFloat(text.replace(',', '.')));
  return hours > 0 ? Math.min(hours, PROPOSAL_MAX_HOURS) : PROPOSAL_DEFAULT_HOURS;
}

export function hoursText(hours: number | null | undefined): string {
  return String(hours && hours > 0 ? Math.round(hours) : PROPOSAL_DEFAULT_HOURS);
}

/** "1.200" or "1.234,50": a dot before three digits is a thousands separator. */
const WITH_THOUSANDS = /^\d{1,3}(\.\d{3})+(,\d{1,2})?$/;

/** Returns null unless the text is a valid price in whole euros, up to the maximum. */
export function parsePriceCents(text: string): number | null {
  const cents = readCents(text);
  return cents !== null && cents % 100 === 0 && cents <= PROPOSAL_MAX_PRICE_CENTS ? cents : null;
}

function readCents(text: string): number | null {
  const typed = text.replace(/[€\s]/g, '');
  const amount = (WITH_THOUSANDS.test(typed) ? typed.replaceAll('.', '') : typed).replace(',', '.');
  if (!/^\d+(\.\d{1,2})?$/.test(amount)) return null;
  return Math.round(Number(amount) * 100);
}

/** The price in euros, as it is typed in the field. */
export function priceText(cents: number | null | undefined): string {
  return cents == null ? '' : String(Math.round(cents / 100));
}

export type ProposalProblem = 'PRICE' | 'SLOTS';

export const PROPOSAL_PROBLEM_TEXTS: Readonly<Record<ProposalProblem, string>> = {
  PRICE: msg('Scrivi un prezzo in euro: il cliente lo vede prima di scegliere la data.'),
  SLOTS: msg('Scegli almeno una data: tra quelle libere, o una tua con «Scegli tu giorno e ora».'),
};

/** Returns the error text, and the values for its placeholders. */
export function proposalProblemText(problem: ProposalProblem, price: string): [string, MessageParams?] {
  const isTooHigh = problem === 'PRICE' && (readCents(price) ?? 0) > PROPOSAL_MAX_PRICE_CENTS;
  return isTooHigh
    ? [msg('Il prezzo può essere al massimo {amount}.'), { amount: formatMoney(PROPOSAL_MAX_PRICE_CENTS) }]
    : [PROPOSAL_PROBLEM_TEXTS[problem]];
}

export function proposalProblem(
  priceCents: number | null,
  selectedStarts: readonly string[],
): ProposalProblem | null {
  if (priceCents === null) return 'PRICE';
  return selectedStarts.length ? null : 'SLOTS';
}

// Dates, identified by their start as an ISO string in the server's format

/** The windows that are long enough for these hours, with those that suit the client first. */
export function visibleWindows(windows: readonly FreeWindow[], hours: number): FreeWindow[] {
  const longEnough = windows.filter(({ freeMinutes }) => freeMinutes >= hours * 60);
  return [
    ...longEnough.filter(({ preferred }) => preferred),
    ...longEnough.filter(({ preferred }) => !preferred),
  ];
}

/**
 * Returns the windows found for a new number of hours, and those that the artist had already selected if they
 * are still long enough.
 */
export function keepPickedWindows(
  found: readonly FreeWindow[],
  picked: readonly FreeWindow[],
  hours: number,
): FreeWindow[] {
  const others = picked.filter(({ startsAt }) => found.every((window) => window.startsAt !== startsAt));
  const kept = visibleWindows(others, hours).map((window) => ({
    ...window,
    endsAt: new Date(endOf(window.startsAt, hours * 60)).toISOString(),
  }));
  return [...found, ...kept].sort((one, other) => (one.startsAt < other.startsAt ? -1 : 1));
}

/**
 * Preselects up to two dates with the best rank, near the client if possible. Among dates of the same rank, chooses
 * two in different cities, preferably including the artist's own. Leaves out today, because the artist has to decide
 * whether that is too soon.
 */
export function preselectWindows(
  visible: readonly FreeWindow[],
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string[] {
  const later = visible.filter(({ startsAt }) => daysBetweenInstants(now, startsAt, zone) > 0);
  const near = later.filter(({ isFurther }) => !isFurther);
  const [first, ...others] = (near.length ? near : later).toSorted(
    (one, other) => freeWindowRank(one) - freeWindowRank(other),
  );
  const nextBest = others.filter((window) => freeWindowRank(window) === freeWindowRank(others[0]));
  // Compare the cities instead of checking whether `city` is set: it is also set for the artist's usual studio
  // if that isn't in the city on their profile.
  const elsewhere = nextBest.filter(({ city }) => city !== first.city);
  const second = elsewhere.find(({ city }) => !city) ?? elsewhere[0] ?? nextBest[0];
  return [first, second].flatMap((window) => window?.startsAt ?? []);
}

/** Drops selected dates that can't be offered any more. */
export function keepValidSelection(
  selected: readonly string[],
  offered: readonly { readonly startsAt: string }[],
): string[] {
  return selected.filter((start) => offered.some(({ startsAt }) => startsAt === start));
}

/** Adds `key`, or removes it if present. Drops the oldest entry if the list would exceed `cap`. */
export function toggleCapped(list: readonly string[], key: string, cap = PROPOSAL_MAX_DATES): string[] {
  return list.includes(key) ? list.filter((other) => other !== key) : [...list, key].slice(-cap);
}

/** The dates to send. Typed dates have their own length, all others last for the estimated hours. */
export function proposalSlots(
  selectedStarts: readonly string[],
  hours: number,
  manualSlots: readonly ProposalSlot[],
): ProposalSlot[] {
  return selectedStarts.map(
    (start) =>
      manualSlots.find(({ startsAt }) => startsAt === start) ?? { startsAt: start, durationMin: hours * 60 },
  );
}

// Texts

export function hoursHint(hours: number): string {
  return translate('Solo le finestre libere che tengono {hours} ore filate.', { hours });
}

export function clientPreferenceText(days: readonly Weekday[], time: DayPart | null): string {
  const pref = preferredTimesText(days, time);
  return pref && translate('Il cliente preferisce: {pref}.', { pref });
}

export function windowState(key: string, selected: readonly string[], preferred: boolean): SlotOptionState {
  if (selected.includes(key)) return 'on';
  return preferred ? 'pref' : 'off';
}

/** "Lun 3 mag · 10:00 – 14:00" */
export function windowLabel(
  { startsAt, endsAt }: { readonly startsAt: Instant; readonly endsAt: Instant },
  zone = DEFAULT_TIME_ZONE,
): string {
  return joinParts(formatShortWeekdayDate(startsAt, zone), formatTimeRange(startsAt, endsAt, zone));
}

/** "Proponi: Lun 3 mag · 10:00, Mar 4 mag · 15:00 · Roma" */
export function datesToSendText(
  starts: readonly string[],
  windows: readonly FreeWindow[],
  zone = DEFAULT_TIME_ZONE,
): string {
  const dates = starts.map((start) => {
    const city = windows.find(({ startsAt }) => startsAt === start)?.city;
    return joinParts(slotWhenText(start, zone), city).replaceAll(' ', NBSP);
  });
  return dates.length ? translate('Proponi: {dates}', { dates: joinWithCommas(...dates) }) : '';
}

/** "ROMA · VA AL CLIENTE · 4 ORE LIBERE" */
export function windowHint({ freeMinutes, matchesClientPreference, city }: FreeWindow): string {
  return joinParts(
    city && upperCase(city),
    matchesClientPreference ? translate('VA AL CLIENTE') : '',
    upperCase(formatFreeHours(freeMinutes)),
  );
}
