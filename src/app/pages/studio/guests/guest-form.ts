import { GUEST_LIMITS } from '../../../../../contract/limits.ts';
import type { Instant } from '../../../../../contract/shared.ts';
import type { GuestBody, GuestPatch, StudioGuest, WorkKind } from '../../../../../contract/studio-team.ts';
import { changedFields } from '../../../domain/changes.ts';
import { isValidEmail, normalizeEmail } from '../../../domain/contacts/typed-email.ts';
import { type DateKey, dateKeyToInstant, toDateKey } from '../../../domain/dates/day-keys.ts';
import { WORK_KINDS } from '../../../domain/studios/studio-options.ts';
import { translate } from '../../../domain/translate.ts';

export interface GuestForm {
  readonly name: string;
  readonly city: string;
  readonly email: string;
  readonly from: DateKey | '';
  readonly to: DateKey | '';
  readonly stationId: string | null;
  readonly works: readonly WorkKind[];
  /** 0 if undecided. */
  readonly slots: number;
}

const EMPTY: GuestForm = {
  name: '',
  city: '',
  email: '',
  from: '',
  to: '',
  stationId: null,
  works: [],
  slots: 0,
};

export function guestForm(guest: StudioGuest | null, zone: string): GuestForm {
  if (!guest) return EMPTY;
  return {
    name: guest.name,
    city: guest.city ?? '',
    email: guest.email ?? '',
    from: toDateKey(zone, guest.startsAt),
    to: toDateKey(zone, guest.endsAt),
    stationId: guest.stationId,
    works: inOrder(guest.works),
    slots: guest.slotsTotal ?? 0,
  };
}

const inOrder = (works: readonly WorkKind[]) => WORK_KINDS.filter((kind) => works.includes(kind));

export function toggleGuestWork(works: readonly WorkKind[], kind: WorkKind): WorkKind[] {
  return inOrder(works.includes(kind) ? works.filter((other) => other !== kind) : [...works, kind]);
}

export interface GuestProblem {
  readonly field: 'name' | 'email' | 'to';
  readonly message: string;
}

/** Validates the form. The email address is only checked for a new guest, because it can't be changed later. */
export function guestProblems({ name, email, from, to }: GuestForm, editing: boolean): GuestProblem[] {
  const problems: GuestProblem[] = [];
  if (name.trim().length < GUEST_LIMITS.nameMin) {
    problems.push({ field: 'name', message: translate('Scrivi il nome: almeno 2 lettere.') });
  }
  if (!editing && email.trim() && !isValidEmail(email)) {
    problems.push({ field: 'email', message: translate('Questa email non sembra giusta: controllala.') });
  }
  if (from && to && to < from) {
    problems.push({ field: 'to', message: translate('Riparte prima di arrivare: controlla le date.') });
  }
  return problems;
}

/** Returns only the fields that were changed. Whitespace around a text isn't a change. */
export function guestPatch(form: GuestForm, guest: StudioGuest, zone: string): GuestPatch {
  return changedFields(guestBody(guestForm(guest, zone), zone, guest), guestBody(form, zone, guest));
}

const LAST_MINUTE = 23 * 60 + 59;

/**
 * A stay lasts from the first minute of its first day to the last minute of its last day. If a day wasn't
 * changed, its stored time is kept.
 */
export function guestBody(form: GuestForm, zone: string, stored: StudioGuest | null): GuestBody {
  const momentOn = (day: DateKey, minute: number, before?: Instant) =>
    before && toDateKey(zone, before) === day ? before : dateKeyToInstant(zone, day, minute).toISOString();
  return {
    name: form.name.trim(),
    city: form.city.trim() || null,
    startsAt: momentOn(form.from, 0, stored?.startsAt),
    endsAt: momentOn(form.to, LAST_MINUTE, stored?.endsAt),
    stationId: form.stationId,
    works: [...form.works],
    slotsTotal: Math.min(form.slots, GUEST_LIMITS.slotsMax) || null,
    ...(!stored && { email: normalizeEmail(form.email) || null }),
  };
}

/** The earliest days that can be selected in the date fields. */
export function guestDateMins(form: GuestForm, today: DateKey, guest: StudioGuest | null, zone: string) {
  const begun = guest && toDateKey(zone, guest.startsAt);
  const from = begun && begun < today ? begun : today;
  return { from, to: form.from || from };
}
