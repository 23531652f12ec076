import { and, eq, isNull, sql, type Column, type SQL } from 'drizzle-orm';
import { beforeEach, expect, it } from 'vitest';
import { removeWindow } from '../../areas/artist-settings/work-windows.ts';
import { postMessage } from '../../areas/threads/threads.ts';
import { addMinutes, DAY, HOUR, isoNow, MINUTE } from '../../base/clock.ts';
import { STATUS_NOW, statusNow } from '../../calendar/entries.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { calendarEntries, workWindows } from '../../database/schema/calendar.ts';
import { offeredDates, proposals, submissions, threadItems } from '../../database/schema/projects.ts';
import { TEMPLATES, type TemplateData } from '../../outbox/templates.ts';
import { openTestDatabase } from '../../testing.ts';
import { inDays, newArtist, newRequest, stageOfRequest } from '../../testing/submissions.ts';
import { CAN_LOSE_DATE, dateLostAt, IS_DEPOSIT_AWAITED, isDepositAwaited } from '../deposits.ts';
import type { Owner } from '../locked-submission.ts';
import { chooseDate, requestChange } from '../proposals/client-responses.ts';
import { propose } from '../proposals/proposals.ts';
import { addToThread } from '../thread-items.ts';
import { readReply } from '../views/replies.ts';
import { newsCause } from './appointment-mails.ts';
import { askToMove, moveAppointment, setAppointmentStatus } from './appointments.ts';
import { keepMissedDates, releaseUnpaidDates, remindOfDeposits, warnOfUnpaidDates } from './deadlines.ts';
import { noteDeposit } from './received-deposits.ts';
import { remindOfAppointments, remindOfProposals, remindOfWaitingClients } from './reminders.ts';

const { db } = await openTestDatabase();
beforeEach(async () => void (await db.delete(outbox)));

/** Templates of all emails in the outbox. */
async function newMails(): Promise<string[]> {
  const rows = await db.select({ template: outbox.template }).from(outbox).where(eq(outbox.channel, 'MAIL'));
  return rows.map(({ template }) => template);
}

const MESSAGE = { text: 'Fatto!', clientMessageId: 'done', attachments: [] };

async function quoted(settings: Parameters<typeof newArtist>[1] = {}) {
  const artist = await newArtist(db, settings);
  const { id, where } = await newRequest(db, artist);
  const slots = [{ startsAt: inDays(6, 10), durationMin: 120 }];
  await propose(db, artist, id, { priceCents: 20_000, estimatedHours: 2, sessions: 1, slots });
  const [date] = await db.select().from(offeredDates).where(eq(offeredDates.submissionId, id));
  return {
    id,
    artist,
    date,
    choose: () => chooseDate(db, where, date.id),
    ofRequest: eq(calendarEntries.submissionId, id),
  };
}

it('warns the artist about a missing deposit, then cancels the appointment', async () => {
  const { id, artist, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
  await newRequest(db, artist, { sizeCm: 4 });
  const kept = await quoted({ depositCents: 5000, releaseUnpaidSlot: false });
  await choose();
  await kept.choose();
  await db.delete(outbox);
  await warnOfUnpaidDates(db);
  await releaseUnpaidDates(db);
  expect(await newMails()).toEqual([]);

  await db.update(calendarEntries).set({ depositDueAt: isoNow(11 * HOUR) });
  await warnOfUnpaidDates(db);
  await warnOfUnpaidDates(db);
  expect(await newMails()).toEqual(['deposit-expiring']);

  await db.update(calendarEntries).set({ depositDueAt: isoNow(-1) });
  await releaseUnpaidDates(db);
  await releaseUnpaidDates(db);
  await warnOfUnpaidDates(db);
  // One email for each side. The artist's also mentions the request that would fit into the free time.
  expect((await newMails()).sort()).toEqual(['cancelled', 'deposit-expired', 'deposit-expiring']);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'deposit-expired'));
  expect(data).toMatchObject({ count: 1 });
  expect([await stageOfRequest(db, id), await stageOfRequest(db, kept.id)]).toEqual(['QUOTED', 'CHOSEN']);
  const [entry] = await db.select().from(calendarEntries).where(ofRequest);
  expect(entry).toMatchObject({ status: 'CANCELLED', cancelReason: 'DEPOSIT_EXPIRED' });
  // The client can choose the same date again.
  await choose();
  expect(await stageOfRequest(db, id)).toBe('CHOSEN');
});

it('reminds the client once of a deposit, a day before the deadline but not right after the first email', async () => {
  const { artist, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 48 });
  await choose();
  const [{ id }] = await db.select().from(calendarEntries).where(ofRequest);
  const remindersAt = async (told: number, due: number) => {
    const [createdAt, toldAt, depositDueAt] = [-told * HOUR, -told * HOUR, due * HOUR].map(isoNow);
    await db.update(calendarEntries).set({ createdAt, toldAt, depositDueAt }).where(ofRequest);
    await remindOfDeposits(db);
    await remindOfDeposits(db);
    return db.select().from(outbox).where(eq(outbox.template, 'deposit-reminder'));
  };
  expect(await remindersAt(23, 25)).toEqual([]);
  expect(await remindersAt(5, 19)).toEqual([]);
  const [{ data }, ...others] = await remindersAt(25, 23);
  expect(others).toEqual([]);
  const { lines } = TEMPLATES['deposit-reminder'].write(data as TemplateData<'deposit-reminder'>);
  expect(lines).toEqual(
    expect.arrayContaining([
      'Caparra: 50 €',
      expect.stringContaining('Da versare entro: '),
      'Senza caparra la data torna libera.',
      'Chiedi a Nina Ferri dove versarla.',
    ]),
  );

  // A reminder that is still unsent is dropped once the artist confirms the deposit.
  await setAppointmentStatus(db, artist, id, 'CONFIRMED');
  expect(await remindersAt(25, 23)).toMatchObject([{ droppedAt: expect.any(String) }]);
});

it('also reminds clients who have written since booking, but doesn’t say that they lose the date', async () => {
  const { id, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
  await choose();
  await postMessage(db, eq(submissions.id, id), 'CLIENT', MESSAGE);
  await db
    .update(calendarEntries)
    .set({ createdAt: isoNow(-DAY), toldAt: isoNow(-DAY) })
    .where(ofRequest);
  await remindOfDeposits(db);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'deposit-reminder'));
  const { lines } = TEMPLATES['deposit-reminder'].write(data as TemplateData<'deposit-reminder'>);
  expect(lines).toContainEqual(expect.stringContaining('Da versare entro: '));
  expect(lines).not.toContain('Senza caparra la data torna libera.');
});

it('doesn’t cancel an appointment that has already begun because of a missing deposit', async () => {
  const { id, choose, ofRequest } = await quoted({ depositCents: 5000 });
  await choose();
  const [startsAt, endsAt, depositDueAt] = [-2 * HOUR, HOUR, -HOUR].map(isoNow);
  await db.update(calendarEntries).set({ startsAt, endsAt, depositDueAt }).where(ofRequest);
  await releaseUnpaidDates(db);
  expect(await stageOfRequest(db, id)).toBe('CHOSEN');
});

it('sends no email when an appointment is cancelled after it has taken place', async () => {
  const { artist, choose, ofRequest } = await quoted();
  await choose();
  const [{ id }] = await db.select().from(calendarEntries).where(ofRequest);
  const [startsAt, endsAt] = [-3 * HOUR, -HOUR].map(isoNow);
  await db.update(calendarEntries).set({ startsAt, endsAt }).where(ofRequest);
  await db.delete(outbox);
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  expect(await newMails()).toEqual([]);
});

it('repeats the deposit terms in the email about a moved appointment', async () => {
  const { artist, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
  await choose();
  const [{ id }] = await db.select().from(calendarEntries).where(ofRequest);
  await db.delete(outbox);
  await moveAppointment(db, artist, id, { startsAt: inDays(8, 10), durationMin: 120, notify: true });
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'moved'));
  const { lines } = TEMPLATES.moved.write(data as TemplateData<'moved'>);
  expect(lines).toEqual(expect.arrayContaining(['Caparra: 50 €', 'Senza caparra la data torna libera.']));
  expect(lines.join()).not.toContain('deve ancora confermare');
});

it('doesn’t warn of losing the date if the deposit has no deadline', async () => {
  const { choose } = await quoted({ depositCents: 5000, depositDueHours: null });
  await db.delete(outbox);
  await choose();
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'deposit-due'));
  const { lines } = TEMPLATES['deposit-due'].write(data as TemplateData<'deposit-due'>);
  expect(lines).toContain('Caparra: 50 €');
  expect(lines).not.toContain('Senza caparra la data torna libera.');
});

it('sends one appointment reminder, and another if the appointment is moved', async () => {
  const { choose, ofRequest } = await quoted({ appointmentReminderHours: 48 });
  const silent = await quoted({ smartRulesOff: ['APPOINTMENT_REMINDER'] });
  await choose();
  await silent.choose();
  await db.delete(outbox);
  const comesIn = async (hours: number, madeBefore = 5 * DAY, toldBefore = madeBefore) => {
    const [startsAt, endsAt, createdAt] = [hours * HOUR, (hours + 2) * HOUR, -madeBefore].map(isoNow);
    const toldAt = isoNow(-toldBefore);
    await db.update(calendarEntries).set({ startsAt, endsAt, createdAt, toldAt }).where(ofRequest);
    await db.update(calendarEntries).set({ createdAt }).where(silent.ofRequest);
    await remindOfAppointments(db);
    await remindOfAppointments(db);
    return (await newMails()).length;
  };
  expect(await comesIn(49)).toBe(0);
  expect(await comesIn(47, 0)).toBe(0);
  // The client was told of a change an hour ago, after the reminder was due or just before it.
  expect([await comesIn(45, 5 * DAY, HOUR), await comesIn(47.5, 5 * DAY, HOUR)]).toEqual([0, 0]);
  expect(await comesIn(46)).toBe(1);
  expect(await comesIn(40)).toBe(2);
});

it('repeats in the appointment reminder that the artist won’t be there, and asks for no deposit until the date is moved', async () => {
  const { artist, choose, ofRequest } = await quoted({ depositCents: 5000 });
  const days = { startsAt: inDays(0, 0), endsAt: inDays(9, 0) };
  const tour = { kind: 'GUEST_SPOT', title: 'Tour', city: 'Firenze', ...days } as const;
  const [{ id }] = await db
    .insert(workWindows)
    .values({ ...tour, artistId: artist.id })
    .returning();
  await choose();
  const [startsAt, endsAt, longAgo] = [20 * HOUR, 22 * HOUR, -5 * DAY].map(isoNow);
  const times = { startsAt, endsAt, createdAt: longAgo, depositDueAt: isoNow(10 * HOUR) };
  const [entry] = await db.update(calendarEntries).set(times).where(ofRequest).returning();
  await db.delete(outbox);
  await removeWindow(db, artist, id);
  await db.update(calendarEntries).set({ toldAt: longAgo }).where(ofRequest);
  await remindOfAppointments(db);
  await remindOfDeposits(db);
  const ofAppointment = and(eq(outbox.channel, 'MAIL'), eq(outbox.cause, newsCause(entry.id)));
  const mails = await db.select().from(outbox).where(ofAppointment).orderBy(outbox.createdAt);
  const [first, reminder, ...others] = mails.map(({ template, data }) =>
    TEMPLATES[template as 'moved'].write(data as TemplateData<'moved'>),
  );
  expect(first.lines).toContain('Nina Ferri quel giorno non ci sarà.');
  expect([reminder, ...others]).toEqual([first]);
  const depositShown = async () => (await readReply(db, entry.submissionId ?? '')).appointment?.deposit;
  expect(await depositShown()).toBeNull();
  await moveAppointment(db, artist, entry.id, { startsAt: inDays(6, 10), durationMin: 120, notify: true });
  expect(await depositShown()).toMatchObject({ dueAt: entry.depositDueAt, released: false });
  await db.delete(calendarEntries).where(ofRequest);
});

it.each<[string, (artist: Owner, requestId: string, dateId: string) => Promise<void>]>([
  ['confirms the date', (artist, _, dateId) => setAppointmentStatus(db, artist, dateId, 'CONFIRMED')],
  ['records it for an earlier date', (artist, requestId) => noteDeposit(db, artist, requestId, true)],
])(
  'keeps a deposit that arrives before the date is moved to another place, if the artist %s',
  async (_, receive) => {
    const { id, artist, choose, ofRequest } = await quoted({ depositCents: 5000 });
    await choose();
    await db
      .update(calendarEntries)
      .set({ depositDueAt: isoNow(-1) })
      .where(ofRequest);
    await releaseUnpaidDates(db);
    await choose();
    const isPending = and(ofRequest, eq(calendarEntries.status, 'PENDING'));
    const [entry] = await db.update(calendarEntries).set({ placeLost: true }).where(isPending).returning();
    await db.delete(outbox);
    await receive(artist, id, entry.id);
    expect(await newMails()).toEqual(['deposit-received']);
    const paid = { appointment: { deposit: { state: 'PAID_VERIFIED', amountCents: 5000 } } };
    expect(await readReply(db, id)).toMatchObject({ state: 'TO_CONFIRM', ...paid });
    await moveAppointment(db, artist, entry.id, { startsAt: inDays(8, 10), durationMin: 120, notify: true });
    expect(await readReply(db, id)).toMatchObject({ state: 'BOOKED', ...paid });
  },
);

it('reminds clients of an open proposal, even if its dates are taken, but not if it was accepted', async () => {
  const waiting = await quoted({ proposalReminderHours: 24 });
  const { choose } = await quoted({ proposalReminderHours: 24 });
  await choose();
  const { artist, date } = await quoted({ proposalReminderHours: 24 });
  const { startsAt, endsAt } = date;
  await db.insert(calendarEntries).values({ personId: artist.userId, kind: 'BLOCK', startsAt, endsAt });
  await db.delete(outbox);
  await remindOfProposals(db);
  expect(await newMails()).toEqual([]);
  await happened(25 * HOUR);
  await remindOfProposals(db);
  await remindOfProposals(db);
  expect(await newMails()).toEqual(['proposal-reminder', 'proposal-reminder']);
  const ofTaken = sql`${outbox.data} ->> 'lostDates' = '1'`;
  const [lost] = await db.select().from(outbox).where(ofTaken);
  const { action, lines } = TEMPLATES['proposal-reminder'].write(
    lost.data as TemplateData<'proposal-reminder'>,
  );
  expect([lines[0], action?.label]).toEqual([
    expect.stringContaining('La data proposta non vale più'),
    'Chiedi nuove date',
  ]);
  await db.delete(outbox).where(ofTaken);
  const [{ dedupeKey, data }] = await db.select().from(outbox);
  const [{ id }] = await db.select().from(proposals).where(eq(proposals.submissionId, waiting.id));
  // `isPlain`, because the artist's email address isn't verified.
  expect([dedupeKey, data['isPlain']]).toEqual([`proposal:${id}`, true]);
  await waiting.choose();
  const [{ droppedAt }] = await db.select().from(outbox).where(eq(outbox.template, 'proposal-reminder'));
  expect(droppedAt).not.toBeNull();
});

it('reminds clients only of the latest proposal, and not after they have missed the session', async () => {
  await db.delete(proposals);
  const { id, artist, ofRequest } = await quoted({ proposalReminderHours: 24 });
  const own = eq(submissions.id, id);
  await requestChange(db, own);
  const slots = [{ startsAt: inDays(7, 10), durationMin: 120 }];
  await propose(db, artist, id, { priceCents: 18_000, estimatedHours: 2, sessions: 1, slots });
  const remindersTomorrow = async () => {
    const dayBefore = (moment: Column) => sql`${moment} - interval '25 hours'`;
    await db.update(proposals).set({ sentAt: dayBefore(proposals.sentAt) });
    await db.update(threadItems).set({ createdAt: dayBefore(threadItems.createdAt) });
    await db.delete(outbox);
    await remindOfProposals(db);
    return db.select({ data: outbox.data }).from(outbox).where(eq(outbox.template, 'proposal-reminder'));
  };
  expect(await remindersTomorrow()).toMatchObject([{ data: { lostDates: 0 } }]);

  const [{ id: dateId }] = (await readReply(db, id)).proposal?.slots ?? [];
  await chooseDate(db, own, dateId);
  const [startsAt, endsAt] = [-3 * HOUR, -HOUR].map(isoNow);
  const [session] = await db.update(calendarEntries).set({ startsAt, endsAt }).where(ofRequest).returning();
  await setAppointmentStatus(db, artist, session.id, 'CANCELLED');
  expect(await remindersTomorrow()).toEqual([]);
});

it('sends no proposal reminder while the client has a date with another artist', async () => {
  await db.delete(proposals);
  const taken = await quoted();
  const left = await quoted();
  const [{ projectId }] = await db.select().from(submissions).where(eq(submissions.id, taken.id));
  await db.update(submissions).set({ projectId }).where(eq(submissions.id, left.id));
  let before = 0;
  const reminders = async () => {
    await remindOfProposals(db);
    const all = (await newMails()).filter((template) => template === 'proposal-reminder').length;
    const since = all - before;
    before = all;
    return since;
  };
  // Before the client chooses, there is a reminder of each proposal.
  await happened(49 * HOUR);
  expect(await reminders()).toBe(2);
  await taken.choose();
  await happened(49 * HOUR);
  expect(await reminders()).toBe(0);
  // The date may be cancelled weeks after the proposals were sent.
  await happened(20 * DAY);
  const [{ id }] = await db.select().from(calendarEntries).where(taken.ofRequest);
  await setAppointmentStatus(db, taken.artist, id, 'CANCELLED');
  expect(await reminders()).toBe(0);
  await db
    .update(threadItems)
    .set({ createdAt: isoNow(-49 * HOUR) })
    .where(eq(threadItems.kind, 'CANCELLED'));
  // The client can choose the other artist's date, or ask this one for new dates.
  expect(await reminders()).toBe(2);
});

/** Backdates all proposals and conversations. */
async function happened(ago: number): Promise<void> {
  await db.update(proposals).set({ sentAt: isoNow(-ago) });
  await db.update(threadItems).set({ createdAt: isoNow(-ago) });
}

it('sends a proposal reminder before its last date passes, but not right after a cancellation', async () => {
  const { artist, date, choose, ofRequest } = await quoted({ proposalReminderHours: 48 });
  const remind = async () => {
    await remindOfProposals(db);
    return (await newMails()).filter((template) => template === 'proposal-reminder').length;
  };
  await happened(13 * HOUR);
  expect(await remind()).toBe(0);
  const soon = { startsAt: isoNow(20 * HOUR), endsAt: isoNow(22 * HOUR) };
  await db.update(offeredDates).set(soon).where(eq(offeredDates.id, date.id));
  await choose();
  const [{ id }] = await db.select().from(calendarEntries).where(ofRequest);
  await db.update(calendarEntries).set({ depositState: 'DUE' }).where(ofRequest);
  await happened(13 * HOUR);
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  await db.update(offeredDates).set({ status: 'OFFERED' }).where(eq(offeredDates.id, date.id));
  expect(await remind()).toBe(0);
  await happened(13 * HOUR);
  expect(await remind()).toBe(1);
});

it('replaces unsent reminders when the appointment changes', async () => {
  const { artist, choose, ofRequest } = await quoted({ depositCents: 5000, appointmentReminderHours: 72 });
  await choose();
  const [{ id }] = await db.select().from(calendarEntries).where(ofRequest);
  const [startsAt, endsAt] = [inDays(2, 10), inDays(2, 12)];
  const longAgo = { createdAt: isoNow(-5 * DAY), toldAt: isoNow(-5 * DAY) };
  await db
    .update(calendarEntries)
    .set({ startsAt, endsAt, depositDueAt: isoNow(11 * HOUR), ...longAgo })
    .where(ofRequest);
  await db.delete(outbox);
  const remind = async () => {
    for (const job of [warnOfUnpaidDates, remindOfAppointments]) await job(db);
    return db
      .select({ template: outbox.template, data: outbox.data })
      .from(outbox)
      .where(and(eq(outbox.cause, newsCause(id)), eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt)))
      .orderBy(outbox.template);
  };
  const reminders = [{ template: 'appointment-reminder' }, { template: 'deposit-expiring' }];
  expect(await remind()).toMatchObject(reminders);
  await moveAppointment(db, artist, id, { startsAt, durationMin: 60, notify: false });
  const [reminder, ...others] = await remind();
  expect([reminder, ...others]).toMatchObject(reminders);
  expect(reminder.data).toMatchObject({ endsAt: inDays(2, 11) });
  await setAppointmentStatus(db, artist, id, 'CONFIRMED');
  expect(await remind()).toMatchObject([{ template: 'booked' }]);
});

it('sends a reminder even if hundreds of earlier appointments have no email address', async () => {
  const { userId: personId } = await newArtist(db);
  const entry = (minute: number, more = {}) => ({
    personId,
    kind: 'BOOKING' as const,
    createdAt: isoNow(-5 * DAY),
    ...more,
    startsAt: isoNow(HOUR + minute * MINUTE),
    endsAt: isoNow(HOUR + (minute + 1) * MINUTE),
  });
  await db.insert(calendarEntries).values(Array.from({ length: 600 }, (_, minute) => entry(minute)));
  await db.insert(calendarEntries).values(entry(700, { clientEmail: 'last@example.org' }));
  await remindOfAppointments(db);
  expect(await db.$count(outbox, eq(outbox.toEmail, 'last@example.org'))).toBe(1);
});

it('leaves a date to the artist if its deposit deadline passed while the server was down', async () => {
  const { id, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
  await choose();
  await db
    .update(calendarEntries)
    .set({ depositDueAt: isoNow(-10 * MINUTE) })
    .where(ofRequest);
  for (const job of [keepMissedDates, releaseUnpaidDates]) await job(db);
  expect(await stageOfRequest(db, id)).toBe('CHOSEN');
});

it('reminds the artist once of the clients for whom the promised response time has just ended', async () => {
  const artist = await newArtist(db, { respondsInDays: 2 });
  const waitingFor = async (days: number) => {
    const { id, where } = await newRequest(db, artist);
    await db
      .update(submissions)
      .set({ receivedAt: inDays(-days, 12) })
      .where(where);
    return id;
  };
  const [first, second, answered] = [await waitingFor(3), await waitingFor(3), await waitingFor(3)];
  for (const days of [2, 4]) await waitingFor(days);
  await addToThread(db, answered, { side: 'ARTIST', kind: 'TEXT', text: 'Ci penso' });
  await db.delete(outbox);
  for (let run = 0; run < 2; run++) await remindOfWaitingClients(db);
  const mails = await db.select().from(outbox).where(eq(outbox.channel, 'MAIL'));
  expect(mails).toMatchObject([{ userId: artist.userId, template: 'clients-waiting' }]);
  const { requests } = mails[0].data as TemplateData<'clients-waiting'>;
  expect(requests.map(({ id }) => id).sort()).toEqual([first, second].sort());
});

it('decides in SQL exactly as in TypeScript which deposits are due, when a date is lost, and whether it took place', async () => {
  await db.delete(calendarEntries);
  const { userId: personId } = await newArtist(db);
  const entries: (typeof calendarEntries.$inferInsert)[] = [];
  for (const startsAt of [-DAY, DAY].map(isoNow)) {
    for (const depositDueAt of [null, ...[-1, 0, 1].map((minutes) => addMinutes(startsAt, minutes))]) {
      for (const depositState of ['DUE', 'PAID_VERIFIED'] as const) {
        for (const status of ['PENDING', 'CONFIRMED'] as const) {
          const entry = { personId, startsAt, endsAt: addMinutes(startsAt, 60), kind: 'BOOKING' } as const;
          const deposit = { depositDueAt, depositState, status, forced: true };
          for (const depositRelease of [true, false]) {
            for (const placeLost of [true, false]) {
              entries.push({ ...entry, ...deposit, depositRelease, placeLost });
            }
          }
        }
      }
    }
  }
  await db.insert(calendarEntries).values(entries);
  const { depositDueAt } = calendarEntries;
  const rows = await db
    .select({
      entry: calendarEntries,
      isAwaited: sql<boolean>`${IS_DEPOSIT_AWAITED}`,
      lostAt: sql`CASE WHEN ${CAN_LOSE_DATE} THEN ${depositDueAt} END`.mapWith(depositDueAt),
      status: STATUS_NOW,
    })
    .from(calendarEntries);
  for (const { entry, ...decided } of rows) {
    expect(decided).toEqual({
      isAwaited: isDepositAwaited(entry),
      lostAt: dateLostAt(entry) ?? null,
      status: statusNow(entry),
    });
  }
});

it.each<[string, (where: SQL, dateId: string, choose: () => Promise<unknown>) => Promise<unknown>, boolean]>([
  ['no message', () => Promise.resolve(), true],
  ['a message from the artist', (where) => postMessage(db, where, 'ARTIST', MESSAGE), true],
  ['a message from the client', (where) => postMessage(db, where, 'CLIENT', MESSAGE), false],
  ['a request from the client for another date', (_, dateId) => askToMove(db, dateId, undefined), false],
  [
    'an earlier deposit that the artist hasn’t confirmed',
    async (_, dateId, choose) => {
      await db
        .update(calendarEntries)
        .set({ depositDueAt: isoNow(-1) })
        .where(eq(calendarEntries.id, dateId));
      await releaseUnpaidDates(db);
      await choose();
    },
    false,
  ],
])(
  'releases an unpaid date unless the client has written since booking it, or may have paid for an earlier one: %s',
  async (_, write, isReleased) => {
    await db.delete(calendarEntries);
    const { id, choose, ofRequest } = await quoted({ depositCents: 5000, depositDueHours: 24 });
    const where = eq(submissions.id, id);
    await postMessage(db, where, 'CLIENT', { ...MESSAGE, clientMessageId: 'before' });
    await choose();
    const longAgo = { createdAt: isoNow(-DAY), toldAt: isoNow(-DAY) };
    const [date] = await db.update(calendarEntries).set(longAgo).where(ofRequest).returning();
    /** Runs the jobs this long before the deadline, and returns the subjects of the new emails. */
    const mailsAt = async (time: number) => {
      await db.update(outbox).set({ sentAt: isoNow() });
      const depositDueAt = isoNow(time);
      await db.update(calendarEntries).set({ depositDueAt }).where(ofRequest);
      for (const job of [keepMissedDates, releaseUnpaidDates, remindOfDeposits, warnOfUnpaidDates]) {
        await job(db);
      }
      const isNew = and(eq(outbox.channel, 'MAIL'), isNull(outbox.sentAt));
      const mails = await db.select().from(outbox).where(isNew).orderBy(outbox.template);
      return mails.map(
        ({ template, data }) => TEMPLATES[template as 'moved'].write(data as TemplateData<'moved'>).subject,
      );
    };
    expect(await mailsAt(10 * HOUR)).toEqual([
      'Caparra in scadenza: Marta Rossi',
      'Promemoria: la caparra per l’appuntamento con Nina Ferri',
    ]);
    await write(where, date.id, choose);
    expect(await mailsAt(9 * HOUR)).toEqual([]);
    expect(await mailsAt(-1)).toEqual(
      isReleased
        ? [expect.stringContaining('annullato'), 'Data tornata libera: Marta Rossi']
        : ['Caparra non confermata in tempo · Marta Rossi'],
    );
    expect(await stageOfRequest(db, id)).toBe(isReleased ? 'QUOTED' : 'CHOSEN');
  },
);
