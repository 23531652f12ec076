/** An artist's working hours and days off. */
import { and, asc, eq, gt, gte, sql } from 'drizzle-orm';
import type {
  ScheduleBody,
  ScheduleCheck,
  UnavailableBody,
  UnavailablePatch,
  UnavailablePeriod,
  WorkingHoursRule,
} from '../../contract/calendar.ts';
import { PERIOD_MAX_DAYS } from '../../contract/limits.ts';
import type { DateKey, HoursRule } from '../../contract/shared.ts';
import { daysBetweenKeys, toDateKey } from '../../src/app/domain/dates/day-keys.ts';
import { mergeWeekChanges } from '../../src/app/domain/dates/week-hours.ts';
import type { ArtistRef } from '../auth/person.ts';
import { HttpError } from '../base/errors.ts';
import { zonesOf } from '../catalog/values.ts';
import type { Database } from '../database/connect.ts';
import { isExactly } from '../database/is-exactly.ts';
import { calendarEntries, unavailablePeriods, workingHours } from '../database/schema/calendar.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { lockCalendar, settleCalendar } from './calendar-writes.ts';
import { bookedClient } from './client-name.ts';
import { daysOf, openHours } from './days.ts';
import { isLiveBooking } from './entries.ts';
import { readCalendars } from './person-calendar.ts';
import { contains, spanOf } from './spans.ts';

export async function readWeek(db: Database, personId: string): Promise<WorkingHoursRule[]> {
  const { weekday, startMin, endMin, work, label } = workingHours;
  const rules = await db
    .select({ weekday, startMin, endMin, work, label })
    .from(workingHours)
    .where(eq(workingHours.personId, personId))
    .orderBy(asc(weekday));
  return rules.map(({ label, ...rule }) => ({ ...rule, ...(label && { label }) })) as WorkingHoursRule[];
}

/** Replaces the working week. Existing appointments stay. */
export async function saveWeek(db: Database, personId: string, change: ScheduleBody): Promise<void> {
  await db.transaction(async (tx) => {
    await lockCalendar(tx, personId);
    const rules = changedWeek(await readWeek(tx, personId), change);
    await tx.delete(workingHours).where(eq(workingHours.personId, personId));
    const rows = rules.map(({ weekday, startMin, endMin, work, label }) => ({
      ...{ personId, weekday, startMin, endMin, label },
      work: work || 'CUSTOM',
    }));
    if (rows.length) await tx.insert(workingHours).values(rows);
    await settleCalendar(tx, personId);
  });
}

/** Applies the user's changes since `from` to the stored week, which another device may have changed. */
export function changedWeek<Rule extends HoursRule>(
  stored: readonly Rule[],
  { rules, from }: { readonly rules: readonly Rule[]; readonly from?: readonly Rule[] },
): readonly Rule[] {
  if (isOddWeek(rules)) throw new HttpError('INVALID');
  const week = from ? mergeWeekChanges(stored, from, rules) : rules;
  if (isOddWeek(week)) throw new HttpError('STATE_CHANGED');
  return week;
}

/** Whether a weekday is listed twice, or ends before it starts. */
function isOddWeek(rules: readonly HoursRule[]): boolean {
  return (
    new Set(rules.map(({ weekday }) => weekday)).size < rules.length ||
    rules.some(({ startMin, endMin }) => endMin <= startMin)
  );
}

/** Returns the upcoming appointments that aren't entirely within these hours. */
export async function checkWeek(
  db: Database,
  { userId, timezone }: ArtistRef,
  change: ScheduleBody,
): Promise<ScheduleCheck> {
  const rules = changedWeek(await readWeek(db, userId), change);
  const { id, startsAt, endsAt, clientName, submissionId, personId } = calendarEntries;
  const coming = await db
    .select({ id, startsAt, endsAt, clientName, submissionId, zoneSlugs: projects.zoneSlugs })
    .from(calendarEntries)
    .leftJoin(submissions, eq(submissions.id, submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .where(and(eq(personId, userId), isLiveBooking, gt(endsAt, sql`now()`)))
    .orderBy(startsAt);
  const now = Date.now();
  const calendars = await readCalendars(db, [userId], { start: now, end: now });
  const opening = { zone: timezone, hours: rules, journeys: calendars.get(userId)?.journeys };
  const outside = coming.filter((entry) => {
    const span = spanOf(entry);
    return !contains(openHours(opening, daysOf(timezone, span)), span);
  });
  return {
    outside: outside.map(({ id, startsAt, endsAt, zoneSlugs, ...entry }) => ({
      appointmentId: id,
      startsAt,
      endsAt,
      projectWord: zonesOf(zoneSlugs ?? []).at(0)?.name ?? null,
      client: entry.clientName ? bookedClient(entry) : null,
    })),
  };
}

// Days off

/** Days off that aren't over yet. */
export function readDaysOff(db: Database, { userId, timezone }: ArtistRef): Promise<UnavailablePeriod[]> {
  const { id, personId, startsOn, endsOn, note } = unavailablePeriods;
  return db
    .select({ id, startsOn, endsOn, note })
    .from(unavailablePeriods)
    .where(and(eq(personId, userId), gte(endsOn, toDateKey(timezone, Date.now()))))
    .orderBy(startsOn, endsOn);
}

/** Adds days off. They may overlap others, and existing appointments stay. */
export async function addDaysOff(
  db: Database,
  personId: string,
  { startsOn, endsOn, note }: UnavailableBody,
): Promise<UnavailablePeriod> {
  if (!isPeriod(startsOn, endsOn)) throw new HttpError('INVALID');
  return db.transaction(async (tx) => {
    await lockCalendar(tx, personId);
    const days = { startsOn, endsOn, note: note || null };
    const { id } = unavailablePeriods;
    const same = isExactly(unavailablePeriods, { ...days, personId });
    const [known] = await tx.select({ id }).from(unavailablePeriods).where(same);
    if (known) return { ...known, ...days };
    const [added] = await tx
      .insert(unavailablePeriods)
      .values({ ...days, personId })
      .returning({ id });
    await settleCalendar(tx, personId);
    return { ...added, ...days };
  });
}

export async function changeDaysOff(
  db: Database,
  personId: string,
  id: string,
  patch: UnavailablePatch,
): Promise<UnavailablePeriod> {
  const period = and(eq(unavailablePeriods.id, id), eq(unavailablePeriods.personId, personId));
  return db.transaction(async (tx) => {
    await lockCalendar(tx, personId);
    const [stored] = await tx.select().from(unavailablePeriods).where(period);
    if (!stored) throw new HttpError('NOT_FOUND');
    const { startsOn, endsOn, note } = { ...stored, ...patch };
    if (!isPeriod(startsOn, endsOn)) throw new HttpError('STATE_CHANGED');
    const days = { startsOn, endsOn, note: note || null };
    await tx.update(unavailablePeriods).set(days).where(period);
    await settleCalendar(tx, personId);
    return { id, ...days };
  });
}

function isPeriod(startsOn: DateKey, endsOn: DateKey): boolean {
  const days = daysBetweenKeys(startsOn, endsOn);
  return days >= 0 && days <= PERIOD_MAX_DAYS;
}

/** Succeeds even if the days off have been deleted already. */
export async function removeDaysOff(db: Database, personId: string, id: string): Promise<void> {
  await db
    .delete(unavailablePeriods)
    .where(and(eq(unavailablePeriods.id, id), eq(unavailablePeriods.personId, personId)));
}
