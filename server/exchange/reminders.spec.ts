import { eq } from 'drizzle-orm';
import { beforeEach, expect, it } from 'vitest';
import { DAY, fromNow, HOUR, MINUTE } from '../clock.ts';
import { outbox } from '../database/schema/accounts.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { offeredDates, proposals } from '../database/schema/projects.ts';
import { openTestDatabase } from '../testing.ts';
import { inDays, newArtist, newRequest, stageOfRequest } from '../testing/exchange.ts';
import { chooseDate } from './choices.ts';
import { propose } from './proposals.ts';
import {
  releaseUnpaidDates,
  remindOfAppointments,
  remindOfProposals,
  warnOfUnpaidDates,
} from './reminders.ts';

const { db } = await openTestDatabase();
beforeEach(async () => void (await db.delete(outbox)));

/** The mails written since the last look. */
async function newMails(): Promise<string[]> {
  const rows = await db.select({ template: outbox.template }).from(outbox).where(eq(outbox.channel, 'MAIL'));
  return rows.map(({ template }) => template);
}

async function quoted(settings: Parameters<typeof newArtist>[1] = {}) {
  const artist = await newArtist(db, settings);
  const { id, which } = await newRequest(db, artist);
  const slots = [{ startsAt: inDays(6, 10), durationMin: 120 }];
  await propose(db, artist, id, { priceCents: 20_000, estimatedHours: 2, sessions: 1, slots });
  const [date] = await db.select().from(offeredDates).where(eq(offeredDates.submissionId, id));
  return {
    id,
    artist,
    date,
    choose: () => chooseDate(db, which, date.id),
    ofRequest: eq(calendarEntries.submissionId, id),
  };
}

it('warns of a date whose deposit is missing, then frees it', async () => {
  const { id, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
  const kept = await quoted({ depositCents: 5000, releaseUnpaidSlot: false });
  await choose();
  await kept.choose();
  await db.delete(outbox);
  await warnOfUnpaidDates(db);
  await releaseUnpaidDates(db);
  expect(await newMails()).toEqual([]);

  await db.update(calendarEntries).set({ depositDueAt: fromNow(11 * HOUR) });
  await warnOfUnpaidDates(db);
  await warnOfUnpaidDates(db);
  expect(await newMails()).toEqual(['deposit-expiring']);

  await db.update(calendarEntries).set({ depositDueAt: fromNow(-1) });
  await releaseUnpaidDates(db);
  await releaseUnpaidDates(db);
  expect((await newMails()).sort()).toEqual(['cancelled', 'deposit-expired', 'deposit-expiring']);
  expect([await stageOfRequest(db, id), await stageOfRequest(db, kept.id)]).toEqual([
    'quoted',
    'date-chosen',
  ]);
  const [entry] = await db.select().from(calendarEntries).where(ofRequest);
  expect(entry).toMatchObject({ status: 'CANCELLED', cancelReason: 'DEPOSIT_EXPIRED' });
  // The client may still want it.
  await choose();
  expect(await stageOfRequest(db, id)).toBe('date-chosen');
});

it('takes no date away from a client who already sits there', async () => {
  const { id, choose, ofRequest } = await quoted({ depositCents: 5000 });
  await choose();
  const [startsAt, endsAt, depositDueAt] = [-2 * HOUR, HOUR, -HOUR].map(fromNow);
  await db.update(calendarEntries).set({ startsAt, endsAt, depositDueAt }).where(ofRequest);
  await releaseUnpaidDates(db);
  expect(await stageOfRequest(db, id)).toBe('date-chosen');
});

it('reminds of an appointment once for each of its times', async () => {
  const { choose, ofRequest } = await quoted({ appointmentReminderHours: 48 });
  const silent = await quoted({ smartRulesOff: ['APPOINTMENT_REMINDER'] });
  await choose();
  await silent.choose();
  await db.delete(outbox);
  const comesIn = async (hours: number, madeBefore = 5 * DAY) => {
    const [startsAt, endsAt, createdAt] = [hours * HOUR, (hours + 2) * HOUR, -madeBefore].map(fromNow);
    await db.update(calendarEntries).set({ startsAt, endsAt, createdAt }).where(ofRequest);
    await db.update(calendarEntries).set({ createdAt }).where(silent.ofRequest);
    await remindOfAppointments(db);
    await remindOfAppointments(db);
    return (await newMails()).length;
  };
  expect(await comesIn(49)).toBe(0);
  expect(await comesIn(47, 0)).toBe(0);
  expect(await comesIn(46)).toBe(1);
  expect(await comesIn(40)).toBe(2);
});

it('reminds of a proposal that waits, not of one that was answered or has no free date left', async () => {
  const waiting = await quoted({ proposalReminderHours: 24 });
  const { choose } = await quoted({ proposalReminderHours: 24 });
  await choose();
  const { artist, date } = await quoted({ proposalReminderHours: 24 });
  const { startsAt, endsAt } = date;
  await db.insert(calendarEntries).values({ personId: artist.userId, kind: 'BLOCK', startsAt, endsAt });
  await db.delete(outbox);
  await remindOfProposals(db);
  expect(await newMails()).toEqual([]);
  await db.update(proposals).set({ sentAt: fromNow(-25 * HOUR) });
  await remindOfProposals(db);
  await remindOfProposals(db);
  expect(await newMails()).toEqual(['proposal-reminder']);
  const [{ dedupeKey }] = await db.select({ dedupeKey: outbox.dedupeKey }).from(outbox);
  const [{ id }] = await db.select().from(proposals).where(eq(proposals.submissionId, waiting.id));
  expect(dedupeKey).toBe(`proposal:${id}`);
});

it('reminds everybody, however many come before them who left no address', async () => {
  const { userId: personId } = await newArtist(db);
  const entry = (minute: number, more = {}) => ({
    personId,
    kind: 'BOOKING' as const,
    createdAt: fromNow(-5 * DAY),
    ...more,
    startsAt: fromNow(HOUR + minute * MINUTE),
    endsAt: fromNow(HOUR + (minute + 1) * MINUTE),
  });
  await db.insert(calendarEntries).values(Array.from({ length: 600 }, (_, minute) => entry(minute)));
  await db.insert(calendarEntries).values(entry(700, { clientEmail: 'last@example.org' }));
  await remindOfAppointments(db);
  expect(await db.$count(outbox, eq(outbox.toEmail, 'last@example.org'))).toBe(1);
});
