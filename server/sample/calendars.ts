/** Working weeks and calendar entries of the sample artists. */
import { randomBytes, randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { DEFAULT_TIME_ZONE, weekdayOf } from '../../src/app/domain/dates/day-keys.ts';
import { blockTime } from '../areas/artist-calendar/blocked-time.ts';
import { publishSlot } from '../areas/artist-calendar/own-open-slots.ts';
import { DAY, addMinutes, instantOf } from '../base/clock.ts';
import { freeTime } from '../calendar/availability.ts';
import type { NewEntry } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries, consents, openSlotClaims, workingHours } from '../database/schema/calendar.ts';
import { enterAppointment, setAppointmentStatus } from '../submissions/appointments/appointments.ts';
import type { Owner } from '../submissions/locked-submission.ts';
import { onDay } from './days.ts';
import type { Person, SeatOf } from './marketplace.ts';

/** Weekdays with opening and closing hour. */
const WEEKS: readonly { days: readonly number[]; from: number; to: number }[] = [
  { days: [2, 3, 4, 5, 6], from: 10, to: 19 },
  { days: [1, 2, 3, 4, 5], from: 11, to: 20 },
  { days: [3, 4, 5, 6], from: 13, to: 21 },
];
const weekOf = (index: number) => WEEKS[index % WEEKS.length];

const CLIENTS = [
  'Giulia Norberti',
  'Marco Tesini',
  'Elisa Prandoni',
  'Andrea Valsecco',
  'Sara Mondelli',
  'Luca Ferrantini',
  'Chiara Bonvicini',
  'Davide Romagnoli',
  'Anita Lucchesi',
  'Omar Benassi',
  'Valentina Corsini',
  'Stefano Malaguti',
  'Noemi Tarquini',
];

/** Sessions with their length in hours. Touch-ups are free. */
const TOUCH_UP = ['Ritocco', 1] as const;
const SMALL_WORK = [
  ['Ramo sulla clavicola', 3],
  ['Rondine sul polso', 2],
  TOUCH_UP,
  ['Luna sull’avambraccio', 3],
  ['Scritta sul costato', 2],
  ['Due fiori, uno per caviglia', 3],
  ['Stelle dietro la spalla', 2],
] as const;
const LARGE_WORK = [
  ['Manica, terza seduta', 5],
  ['Polpaccio, un pezzo solo', 4],
  TOUCH_UP,
  ['Schiena, contorni', 5],
  ['Avambraccio, ombre', 3],
  ['Coscia, seconda seduta', 4],
  ['Spalla e petto, prima seduta', 5],
] as const;
const LARGE_FROM_CENTS = 18_000;

/** Number of clients on successive working days, with a day for drawing and a free day in between. */
const RHYTHM = [2, 1, 'DRAWING', 2, 1, 0] as const;
const PAST_DAYS = 14;
const DAYS_AHEAD = 21;
/** After this many days, at most one client a day is booked. */
const BUSY_DAYS = 9;

/**
 * Days until each artist has free time again: for some tomorrow, for most in one to five weeks, for a few in
 * three months.
 */
const TIME_AGAIN = [
  0, 0, 1, 9, 16, 23, 1, 12, 34, 5, 19, 92, 1, 27, 8, 14, 31, 3, 21, 11, 86, 1, 25, 17, 7, 29,
];
const timeAgain = (index: number) => TIME_AGAIN[index % TIME_AGAIN.length];

export async function fillCalendars(tx: Database, people: readonly Person[], seatOf: SeatOf): Promise<void> {
  await tx.insert(workingHours).values(
    people.flatMap(({ userId }, index) => {
      const { days, from, to } = weekOf(index);
      return days.map((weekday) => ({ personId: userId, weekday, startMin: from * 60, endMin: to * 60 }));
    }),
  );

  const entries = people.flatMap((person, index) =>
    Array.from(
      { length: PAST_DAYS + Math.max(DAYS_AHEAD, timeAgain(index)) },
      (_, place) => place - PAST_DAYS,
    )
      .filter((day) => weekOf(index).days.includes(weekdayOf(DEFAULT_TIME_ZONE, onDay(day, 12))))
      .flatMap((day, count) => entriesOf(person, { index, day, count, seatOf })),
  );
  await tx.insert(calendarEntries).values(entries);
  const signed = entries.filter(({ studioId, status }) => studioId && status === 'COMPLETED');
  await tx.insert(consents).values(
    signed.map(({ id: entryId, studioId, startsAt: signedAt }) => ({
      entryId,
      studioId,
      state: 'SIGNED' as const,
      signedAt,
    })),
  );
}

interface WorkingDay {
  /** The artist's position in the list. */
  readonly index: number;
  /** Days from today. Negative in the past. */
  readonly day: number;
  /** Number of working days before this one. */
  readonly count: number;
  readonly seatOf: SeatOf;
}

function entriesOf(person: Person, { index, day, count, seatOf }: WorkingDay): (NewEntry & { id: string })[] {
  const { from, to } = weekOf(index);
  const entry = (hour: number, hours: number) => {
    const startsAt = onDay(day, hour);
    return { id: randomUUID(), personId: person.userId, startsAt, endsAt: addMinutes(startsAt, hours * 60) };
  };
  const isFull = day >= 0 && day < timeAgain(index);
  const plan = isFull ? Infinity : RHYTHM[(count + index) % RHYTHM.length];
  if (plan === 'DRAWING') return [{ ...entry(from, 3), kind: 'BLOCK', notes: 'Disegni della settimana' }];

  const lowestCents = person.settings.priceMinCents ?? 0;
  const work = lowestCents < LARGE_FROM_CENTS ? SMALL_WORK : LARGE_WORK;
  const maxPerDay = person.settings.maxPerDay ?? (isFull ? Infinity : 2);
  const most = Math.min(plan, !isFull && day > BUSY_DAYS ? 1 : maxPerDay);
  const sessions: (NewEntry & { id: string })[] = [];
  let hour = isFull ? from : from + (count % 3) / 2;
  for (let place = 0; place < most && hour < to; place++) {
    const turn = index + 2 * count + place;
    const [title, usual] = work[turn % work.length];
    const isLast = isFull && (place === most - 1 || hour + usual > to);
    const hours = isLast ? to - hour : usual;
    if (hour + hours > to) break;
    sessions.push({
      ...entry(hour, hours),
      ...seatOf(person, day),
      venue: person.studioName,
      city: person.city,
      kind: 'BOOKING',
      status: day < 0 ? 'COMPLETED' : 'CONFIRMED',
      clientName: CLIENTS[(turn + 3 * index) % CLIENTS.length],
      title,
      priceCents: title === TOUCH_UP[0] ? null : priceOf(hours, lowestCents),
      calendarKey: randomBytes(24).toString('base64url'),
    });
    hour += isFull ? hours : hours + 1;
  }
  return sessions;
}

/**
 * Price of a session, rounded up to tens of euros. Artists with a high minimum price charge more per hour.
 */
function priceOf(hours: number, lowestCents: number): number {
  const hourlyCents = Math.max(7000, lowestCents / 4);
  return Math.max(lowestCents, Math.ceil((hours * hourlyCents) / 1000) * 1000);
}

/** Adds what typically comes up in a week to an artist's calendar, wherever there is free time. */
export async function keepCalendar(tx: Database, artist: Owner): Promise<void> {
  const roomFor = async (hours: number, inDays: number) => {
    const from = Date.parse(onDay(inDays, 0));
    const span = { start: from, end: from + 14 * DAY };
    const [first] = await freeTime(tx, artist.userId, span, hours * 60);
    return { startsAt: instantOf(first.start), durationMin: hours * 60 };
  };
  const enter = async (clientName: string, hours: number, inDays: number, notes?: string) => {
    const clientEmail = `${clientName.split(' ')[0].toLowerCase()}.cliente@example.org`;
    const client = { clientName, clientEmail, clientPhone: null, submissionId: null };
    const time = await roomFor(hours, inDays);
    const { id } = await enterAppointment(tx, artist, { ...client, ...time, status: 'PENDING' });
    if (notes) await tx.update(calendarEntries).set({ notes }).where(eq(calendarEntries.id, id));
    return id;
  };
  await enter('Ilaria Mezzadri', 2, 1, 'Scrive da Instagram. Deve ancora mandarmi la foto della zona.');
  await blockTime(tx, artist.userId, { ...(await roomFor(1, 1)), note: 'Consegna aghi' });
  const cancelled = await enter('Pietro Sandrelli', 2, 2);
  await setAppointmentStatus(tx, artist, cancelled, 'CANCELLED');
  const { id: openSlotId } = await publishSlot(tx, artist, { ...(await roomFor(2, 2)), note: null });
  await tx.insert(openSlotClaims).values({
    openSlotId,
    name: 'Bianca Torresani',
    email: 'bianca.cliente@example.org',
    phone: '+39 333 0000177',
    note: 'Lavoro lì accanto, posso venire anche con poco preavviso.',
  });
}
