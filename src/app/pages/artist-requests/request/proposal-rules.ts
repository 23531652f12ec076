/** What a proposal holds: the price and hours as they are typed, and the dates among which the client chooses. */
import {
  PROPOSAL_MAX_DATES,
  PROPOSAL_MAX_HOURS,
  PROPOSAL_MAX_PRICE_CENTS,
} from '../../../../../contract/limits.ts';
import type { FreeWindow } from '../../../../../contract/calendar.ts';
import type { ProposalSlot } from '../../../../../contract/requests.ts';
import type { DayPart, Weekday } from '../../../../../contract/shared.ts';
import { preferredTimesText } from '../../../domain/brief-labels.ts';
import { formatShortWeekdayDate, slotWhenText } from '../../../domain/dates.ts';
import { DEFAULT_TIME_ZONE, type Instant, endOf } from '../../../domain/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/days-ago.ts';
import { formatFreeHours } from '../../../domain/measures.ts';
import { formatMoney } from '../../../domain/money.ts';
import { upperCase } from '../../../domain/platform-formats.ts';
import { joinParts, joinWithCommas } from '../../../domain/short-texts.ts';
import { formatTimeRange } from '../../../domain/times.ts';
import { type MessageParams, msg, translate } from '../../../domain/translate.ts';
import type { SlotOptionState } from '../../../ui/slot-option.ts';

const NBSP = '\u00A0';
const PROPOSAL_DEFAULT_HOURS = 4;

/** Three stands for three or more. */
export type Sessions = 1 | 2 | 3;

export const SESSION_OPTIONS: readonly { readonly value: Sessions; readonly label: string }[] = [
  { value: 1, label: msg('1 seduta') },
  { value: 2, label: msg('2 sedute') },
  { value: 3, label: msg('3+ sedute') },
];

// Price and hours

export function parseHours(text: string): number {
  const hours = Number.parseInt(text, 10);
  return hours > 0 ? Math.min(hours, PROPOSAL_MAX_HOURS) : PROPOSAL_DEFAULT_HOURS;
}

export function hoursText(hours: number | null | undefined): string {
  return String(hours && hours > 0 ? Math.round(hours) : PROPOSAL_DEFAULT_HOURS);
}

/** "1.200" or "1.234,50": a dot before three digits only sets the thousands apart. */
const WITH_THOUSANDS = /^\d{1,3}(\.\d{3})+(,\d{1,2})?$/;

/** Null for what is no price in whole euros, as everybody reads it, or too high a one. */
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

/** As it is typed. */
export function priceText(cents: number | null | undefined): string {
  return cents == null ? '' : String(Math.round(cents / 100));
}

export type ProposalProblem = 'PRICE' | 'SLOTS';

export const PROPOSAL_PROBLEM_TEXTS: Readonly<Record<ProposalProblem, string>> = {
  PRICE: msg('Scrivi un prezzo in euro: il cliente lo vede prima di scegliere la data.'),
  SLOTS: msg('Scegli almeno una data: tra quelle libere, o una tua con «Scegli tu giorno e ora».'),
};

/** What to say of it, and the values that belong in there. */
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

// Dates: each is known by its start, an instant in the form in which the server writes it

/** The windows that hold so many hours; those that suit the client come first. */
export function visibleWindows(windows: readonly FreeWindow[], hours: number): FreeWindow[] {
  const longEnough = windows.filter(({ freeMinutes }) => freeMinutes >= hours * 60);
  return [
    ...longEnough.filter(({ preferred }) => preferred),
    ...longEnough.filter(({ preferred }) => !preferred),
  ];
}

/**
 * What the calendar has found for these hours, and what was picked among the windows found for others: it stays
 * while its own free time holds them.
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
 * The first two to which the client has the shortest way, one of them at home if nobody knows which is nearer. None is today:
 * that only the artist can promise.
 */
export function preselectWindows(
  visible: readonly FreeWindow[],
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): string[] {
  const later = visible.filter(({ startsAt }) => daysBetweenInstants(now, startsAt, zone) > 0);
  const near = later.filter(({ isFurther }) => !isFurther);
  const [first, ...others] = near.length ? near : later;
  // The studio may stand in another city than the artist's page.
  const elsewhere = others.filter(({ city }) => city !== first.city);
  const second = elsewhere.find(({ city }) => !city) ?? elsewhere[0] ?? others[0];
  return [first, second].flatMap((window) => window?.startsAt ?? []);
}

/** The picks that can still be offered. */
export function keepValidSelection(
  selected: readonly string[],
  offered: readonly { readonly startsAt: string }[],
): string[] {
  return selected.filter((start) => offered.some(({ startsAt }) => startsAt === start));
}

/** Takes a pick back, or adds it; one too many drops the oldest. */
export function toggleCapped(list: readonly string[], key: string, cap = PROPOSAL_MAX_DATES): string[] {
  return list.includes(key) ? list.filter((other) => other !== key) : [...list, key].slice(-cap);
}

/** The dates to send. One that the artist typed has a length of its own, the others last all the hours. */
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

/** "Proponi: Lun 3 mag · 10:00, Mar 4 mag · 15:00" */
export function datesToSendText(starts: readonly string[], zone = DEFAULT_TIME_ZONE): string {
  const dates = joinWithCommas(...starts.map((start) => slotWhenText(start, zone).replaceAll(' ', NBSP)));
  return dates && translate('Proponi: {dates}', { dates });
}

/** "ROMA · VA AL CLIENTE · 4 ORE LIBERE" */
export function windowHint({ freeMinutes, matchesClientPreference, city }: FreeWindow): string {
  return joinParts(
    city && upperCase(city),
    matchesClientPreference ? translate('VA AL CLIENTE') : '',
    upperCase(formatFreeHours(freeMinutes)),
  );
}
