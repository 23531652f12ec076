import { and, desc, eq, gt, inArray, isNotNull, isNull, sql } from 'drizzle-orm';
import { fastify } from 'fastify';
import { describe, expect, it } from 'vitest';
import { heldDepositLines } from '../../src/app/domain/requests/proposal-texts.ts';
import { readBooking } from '../areas/artist-calendar/bookings.ts';
import { requestDetail } from '../areas/requests/records.ts';
import { readTabs } from '../areas/requests/tabs.ts';
import { DAY, HOUR, isoNow } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import { outbox } from '../database/schema/accounts.ts';
import { artistSettings, flashDesigns } from '../database/schema/artists.ts';
import { calendarEntries, openSlots } from '../database/schema/calendar.ts';
import { offeredDates, projects, proposals, submissions, threadItems } from '../database/schema/projects.ts';
import { studioMembers, studios } from '../database/schema/studios.ts';
import { sendDue } from '../outbox/send-due.ts';
import { TEMPLATES, type TemplateData } from '../outbox/templates.ts';
import type { Letter } from '../outbox/transport.ts';
import { openTestDatabase } from '../testing.ts';
import { inDays, newArtist, newRequest, stageOfRequest } from '../testing/submissions.ts';
import { newsCause } from './appointments/appointment-mails.ts';
import { enterAppointment, moveAppointment, setAppointmentStatus } from './appointments/appointments.ts';
import { releaseUnpaidDates } from './appointments/deadlines.ts';
import { noteDeposit } from './appointments/received-deposits.ts';
import { leftDeposits } from './deposits.ts';
import { declineRequests, passToColleague, reopenRequest } from './lifecycle/declining.ts';
import { openSubmission } from './lifecycle/open.ts';
import { removeRequest } from './lifecycle/removing.ts';
import type { Owner } from './locked-submission.ts';
import { askingCause } from './offered-dates.ts';
import { chooseDate, requestChange, withdraw } from './proposals/client-responses.ts';
import { offerDate, takeDateBack } from './proposals/gap-offers.ts';
import { propose } from './proposals/proposals.ts';
import { answerQuestion, ask } from './proposals/questions.ts';
import { wantsDate, type Stage } from './stages.ts';
import { offerCause } from './undo.ts';
import { takersOf } from './views/hand-overs.ts';
import { readReply, repliesOf } from './views/replies.ts';

const { db } = await openTestDatabase();

const QUESTION = { question: 'Mi mandi una foto?', preset: 'ZONE_PHOTO' } as const;
const NO = { reason: 'BOOKS_FULL', suggestAlternatives: true } as const;
const proposal = (...starts: string[]) => ({
  priceCents: 45_000,
  estimatedHours: 3,
  sessions: 1 as const,
  slots: starts.map((startsAt) => ({ startsAt, durationMin: 180 })),
});

const firstDate = (submissionId: string) =>
  db
    .select()
    .from(offeredDates)
    .where(eq(offeredDates.submissionId, submissionId))
    .orderBy(offeredDates.startsAt)
    .then(([date]) => date);
const appointmentOf = (submissionId: string) =>
  db
    .select()
    .from(calendarEntries)
    .where(eq(calendarEntries.submissionId, submissionId))
    .orderBy(calendarEntries.createdAt)
    .then((entries) => entries.at(-1) ?? expect.fail('There is no appointment.'));
/** Cancels the appointment by letting its deposit deadline pass. */
async function loseDate(submissionId: string): Promise<void> {
  const { id } = await appointmentOf(submissionId);
  const isOver = { depositDueAt: inDays(-1, 10) };
  await db.update(calendarEntries).set(isOver).where(eq(calendarEntries.id, id));
  await releaseUnpaidDates(db);
}
/** The statuses of the offered dates, as the client sees them. */
const dateStates = async (submissionId: string) =>
  (await readReply(db, submissionId)).proposal?.slots.map(({ status }) => status) ?? [];
const kindsOf = (submissionId: string) =>
  db
    .select({ kind: threadItems.kind })
    .from(threadItems)
    .where(eq(threadItems.submissionId, submissionId))
    .orderBy(threadItems.seq)
    .then((items) => items.map(({ kind }) => kind));

/** Creates a studio with two artists. */
async function newStudio(settings = {}) {
  const [artist, colleague] = [await newArtist(db, settings), await newArtist(db)];
  const slug = `studio-${artist.id}`;
  const [{ id: studioId }] = await db.insert(studios).values({ slug, name: 'Bottega' }).returning();
  await db.insert(studioMembers).values(
    [artist, colleague].map(({ userId }) => {
      const member = {
        name: 'Nina',
        email: `${userId}@example.org`,
        role: 'ARTIST',
        status: 'ACTIVE',
      } as const;
      return { ...member, studioId, userId };
    }),
  );
  return { artist, colleague };
}

/** Creates a request and takes it to this stage through the usual steps. */
async function requestAt(stage: Stage) {
  const { artist, colleague } = await newStudio({ depositCents: stage === 'CHOSEN' ? 10_000 : 0 });
  const { id, where } = await newRequest(db, artist);
  const book = async () => {
    await propose(db, artist, id, proposal(inDays(9, 10), inDays(10, 10)));
    await chooseDate(db, where, (await firstDate(id)).id);
  };
  const steps: Record<Stage, () => Promise<unknown>> = {
    NEW: async () => undefined,
    INFO_REQUESTED: () => ask(db, artist, id, QUESTION),
    QUOTED: () => propose(db, artist, id, proposal(inDays(9, 10), inDays(10, 10))),
    CHOSEN: book,
    BOOKED: book,
    DONE: async () => {
      await book();
      const { id: entryId } = await appointmentOf(id);
      const [startsAt, endsAt] = [inDays(-1, 10), inDays(-1, 13)];
      await db.update(calendarEntries).set({ startsAt, endsAt }).where(eq(calendarEntries.id, entryId));
      await setAppointmentStatus(db, artist, entryId, 'COMPLETED');
    },
    DECLINED: () => declineRequests(db, artist, [id], NO),
    WITHDRAWN: () => withdraw(db, where),
    PASSED: () => passToColleague(db, artist, id, { toArtistId: colleague.id }),
  };
  await steps[stage]();
  expect(await stageOfRequest(db, id)).toBe(stage);
  return { id, where, artist, colleague };
}

type Request = Awaited<ReturnType<typeof requestAt>>;
const appointment = (status: 'PENDING' | 'CONFIRMED', submissionId: string) => ({
  clientName: 'Marta',
  clientEmail: null,
  clientPhone: null,
  submissionId,
  status,
  startsAt: inDays(20, 10),
  durationMin: 120,
});
const setStatus =
  (status: 'CONFIRMED' | 'COMPLETED' | 'CANCELLED') =>
  async ({ artist, id }: Request) =>
    setAppointmentStatus(db, artist, (await appointmentOf(id)).id, status);

const EVENTS = {
  ask: ({ artist, id }) => ask(db, artist, id, QUESTION),
  answer: ({ where }) => answerQuestion(db, where, { text: 'Eccola', attachments: [] }),
  propose: ({ artist, id }) => propose(db, artist, id, proposal(inDays(12, 10))),
  offer: ({ artist, id }) => offerDate(db, artist, id, { startsAt: inDays(13, 10), durationMin: 120 }),
  change: ({ where }) => requestChange(db, where),
  choose: async ({ where, id }) => chooseDate(db, where, (await firstDate(id))?.id ?? id),
  'enter to confirm': ({ artist, id }) => enterAppointment(db, artist, appointment('PENDING', id)),
  'enter confirmed': ({ artist, id }) => enterAppointment(db, artist, appointment('CONFIRMED', id)),
  confirm: setStatus('CONFIRMED'),
  cancel: setStatus('CANCELLED'),
  decline: ({ artist, id }) => declineRequests(db, artist, [id], NO),
  pass: ({ artist, colleague, id }) => passToColleague(db, artist, id, { toArtistId: colleague.id }),
  reopen: ({ artist, id }) => reopenRequest(db, artist, id),
  withdraw: ({ where }) => withdraw(db, where),
} satisfies Record<string, (request: Request) => Promise<unknown>>;

const STAGES: Stage[] = [
  'NEW',
  'INFO_REQUESTED',
  'QUOTED',
  'CHOSEN',
  'BOOKED',
  'DONE',
  'DECLINED',
  'WITHDRAWN',
  'PASSED',
];
const changed = 'STATE_CHANGED';
const chosen = 'DATE_CHOSEN';

/** For each event, the resulting stage or error code, in the order of `STAGES`. */
const MOVES: [event: keyof typeof EVENTS, outcomes: string[]][] = [
  [
    'ask',
    ['INFO_REQUESTED', 'INFO_REQUESTED', changed, changed, changed, changed, changed, changed, changed],
  ],
  ['answer', [changed, 'NEW', changed, changed, changed, changed, changed, changed, changed]],
  ['propose', ['QUOTED', 'QUOTED', 'QUOTED', changed, changed, changed, changed, changed, changed]],
  ['offer', ['QUOTED', 'QUOTED', 'QUOTED', ...Array(6).fill('SLOT_TAKEN')]],
  ['change', [changed, changed, 'QUOTED', changed, changed, changed, changed, changed, changed]],
  // Choosing the same date again has no effect.
  ['choose', [changed, changed, 'BOOKED', 'CHOSEN', 'BOOKED', 'DONE', changed, changed, changed]],
  ['enter to confirm', [...Array(4).fill('CHOSEN'), 'BOOKED', 'DONE', 'DECLINED', 'WITHDRAWN', 'PASSED']],
  ['enter confirmed', [...Array(6).fill('BOOKED'), 'DECLINED', 'WITHDRAWN', 'PASSED']],
  ['decline', ['DECLINED', 'DECLINED', 'DECLINED', chosen, chosen, chosen, 'DECLINED', changed, changed]],
  ['pass', ['PASSED', 'PASSED', changed, changed, changed, changed, changed, changed, 'PASSED']],
  ['reopen', ['NEW', 'INFO_REQUESTED', 'QUOTED', 'CHOSEN', 'BOOKED', 'DONE', 'NEW', changed, 'NEW']],
  [
    'withdraw',
    ['WITHDRAWN', 'WITHDRAWN', 'WITHDRAWN', chosen, chosen, chosen, changed, 'WITHDRAWN', changed],
  ],
];

describe('a request', () => {
  it.each(MOVES)('accepts "%s" only at the right stages', async (event, outcomes) => {
    const found: string[] = [];
    for (const stage of STAGES) {
      const request = await requestAt(stage);
      const refused = await EVENTS[event](request).then(
        () => null,
        (error: unknown) => (error instanceof HttpError ? error.code : Promise.reject(error)),
      );
      const now = await stageOfRequest(db, request.id);
      if (refused) expect(now).toBe(stage);
      found.push(refused ?? now ?? 'gone');
    }
    expect(found).toEqual(outcomes);
  });

  it.each([
    ['confirm', ['BOOKED', 'BOOKED', changed]],
    ['cancel', ['QUOTED', 'QUOTED', changed]],
  ] as const)('has the right stage after the event "%s" of its appointment', async (event, outcomes) => {
    const found: string[] = [];
    for (const stage of ['CHOSEN', 'BOOKED', 'DONE'] as const) {
      const request = await requestAt(stage);
      const refused = await EVENTS[event](request).then(
        () => null,
        (error: HttpError) => error.code,
      );
      found.push(refused ?? (await stageOfRequest(db, request.id)) ?? 'gone');
    }
    expect(found).toEqual(outcomes);
  });
});

it('ignores a repeated answer, even after the artist has sent a proposal', async () => {
  const { artist, id, where } = await requestAt('INFO_REQUESTED');
  const answer = () => answerQuestion(db, where, { text: 'Eccola', attachments: [] });
  await answer();
  await propose(db, artist, id, proposal(inDays(9, 10)));
  expect(await answer()).toBe(id);
  expect(await stageOfRequest(db, id)).toBe('QUOTED');
  expect((await kindsOf(id)).filter((kind) => kind === 'INFO_ANSWERED')).toHaveLength(1);
});

it('sends a question to the client once if the artist submits it twice', async () => {
  const { artist, id } = await requestAt('NEW');
  await Promise.all([ask(db, artist, id, QUESTION), ask(db, artist, id, QUESTION)]);
  await ask(db, artist, id, { ...QUESTION, question: 'E una del polso?' });
  expect(await kindsOf(id)).toEqual(['BRIEF_RECEIVED', 'INFO_REQUESTED', 'INFO_REQUESTED']);
});

describe('a chosen date', () => {
  /** Returns the text of the newest email of this kind. */
  async function newestMail(template: 'cancelled' | 'deposit-dropped' | 'deposit-received') {
    const [{ data }] = await db
      .select({ data: outbox.data })
      .from(outbox)
      .where(eq(outbox.template, template))
      .orderBy(desc(outbox.createdAt));
    type Data = TemplateData<'cancelled'> &
      TemplateData<'deposit-dropped'> &
      TemplateData<'deposit-received'>;
    return TEMPLATES[template].write(data as Data).lines;
  }

  it('becomes an appointment, and its time is no longer offered to others', async () => {
    const artist = await newArtist(db, { depositCents: 10_000, paymentLink: 'https://pay.example' });
    const [one, other] = [await newRequest(db, artist), await newRequest(db, artist)];
    const slot = { artistId: artist.id, startsAt: inDays(5, 12), endsAt: inDays(5, 14) };
    await db.insert(openSlots).values(slot);
    await propose(db, artist, one.id, proposal(inDays(5, 10), inDays(6, 10)));
    await propose(db, artist, other.id, proposal(inDays(5, 12), inDays(7, 10)));
    await chooseDate(db, one.where, (await firstDate(one.id)).id);

    expect(await appointmentOf(one.id)).toMatchObject({
      status: 'PENDING',
      startsAt: inDays(5, 10),
      endsAt: inDays(5, 13),
      priceCents: 45_000,
      clientName: 'Marta Rossi',
      clientEmail: 'marta@example.org',
      title: 'Lupo sul braccio',
      depositState: 'DUE',
      depositCents: 10_000,
    });
    // Payment pages don't notify us, so the client may have paid.
    expect((await readReply(db, one.id)).appointment?.deposit).toMatchObject({ mayBePaid: true });
    const told = eq(outbox.cause, newsCause((await appointmentOf(one.id)).id));
    expect(await db.select().from(outbox).where(told)).toMatchObject([{ data: { mayBePaid: true } }]);
    expect(await dateStates(one.id)).toEqual(['CHOSEN', 'WITHDRAWN']);
    expect(await dateStates(other.id)).toEqual(['TAKEN', 'OFFERED']);
    expect(await db.select({ status: openSlots.status }).from(openSlots)).toEqual([{ status: 'CLOSED' }]);

    await setAppointmentStatus(db, artist, (await appointmentOf(one.id)).id, 'CONFIRMED');
    expect((await appointmentOf(one.id)).depositState).toBe('PAID_VERIFIED');
    expect(await kindsOf(one.id)).toEqual([
      'BRIEF_RECEIVED',
      'PROPOSAL_SENT',
      'DATE_CHOSEN',
      'DEPOSIT_DUE',
      'DEPOSIT_PAID',
      'BOOKED',
    ]);
  });

  it('needs no second deposit if the client has paid one for a cancelled date', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    const settle = async (status: 'CONFIRMED' | 'CANCELLED') =>
      setAppointmentStatus(db, artist, (await appointmentOf(id)).id, status);
    const chooseAgain = async () => {
      const { proposal } = await readReply(db, id);
      expect(proposal?.deposit).toBeNull();
      const next = proposal?.slots.find(({ status }) => status === 'OFFERED');
      await chooseDate(db, where, next?.id ?? '');
      expect(await appointmentOf(id)).toMatchObject({
        status: 'CONFIRMED',
        depositState: 'PAID_VERIFIED',
        depositCents: 10_000,
      });
    };
    await settle('CONFIRMED');
    await settle('CANCELLED');
    await chooseAgain();
    await settle('CANCELLED');
    await propose(db, artist, id, proposal(inDays(15, 10)));
    await chooseAgain();
    await settle('CANCELLED');
    // The same goes for dates that the artist enters.
    for (const status of ['CONFIRMED', 'PENDING'] as const) {
      await enterAppointment(db, artist, appointment(status, id));
      expect(await appointmentOf(id)).toMatchObject({ status, depositState: 'PAID_VERIFIED' });
      await settle('CANCELLED');
    }
  });

  it('stays confirmed if its deposit no longer counts, but the next date needs a new deposit', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    const entry = await appointmentOf(id);
    await setAppointmentStatus(db, artist, entry.id, 'CONFIRMED');
    await noteDeposit(db, artist, id, false);
    await db
      .update(calendarEntries)
      .set({ depositDueAt: inDays(-1, 10) })
      .where(eq(calendarEntries.id, entry.id));
    await releaseUnpaidDates(db);
    expect(await readReply(db, id)).toMatchObject({ state: 'BOOKED', appointment: { deposit: null } });
    // The artist can correct a mistake.
    await noteDeposit(db, artist, id, true);
    const paid = { state: 'PAID_VERIFIED', amountCents: 10_000 };
    expect((await readReply(db, id)).appointment?.deposit).toMatchObject(paid);
    const told = await db
      .select({ template: outbox.template })
      .from(outbox)
      .where(eq(outbox.toEmail, 'marta@example.org'))
      .orderBy(outbox.createdAt);
    expect(told.slice(-2).map(({ template }) => template)).toEqual(['deposit-dropped', 'deposit-received']);

    await setAppointmentStatus(db, artist, entry.id, 'CANCELLED');
    await noteDeposit(db, artist, id, false);
    expect((await readReply(db, id)).proposal?.deposit).toMatchObject({ amountCents: 10_000 });
    expect((await kindsOf(id)).slice(-5)).toEqual([
      ...['BOOKED', 'DEPOSIT_DROPPED', 'DEPOSIT_PAID', 'CANCELLED', 'DEPOSIT_DROPPED'],
    ]);
  });

  it('isn’t called confirmed in emails about its deposit while it has to be moved', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    const { id: entryId } = await appointmentOf(id);
    await setAppointmentStatus(db, artist, entryId, 'CONFIRMED');
    for (const placeLost of [false, true]) {
      await db.update(calendarEntries).set({ placeLost }).where(eq(calendarEntries.id, entryId));
      for (const template of ['deposit-dropped', 'deposit-received'] as const) {
        await noteDeposit(db, artist, id, template === 'deposit-received');
        const lines = await newestMail(template);
        expect(lines.includes('Il tuo appuntamento resta confermato.')).toBe(!placeLost);
      }
    }
  });

  it('leads to a single email if the artist corrects a mistake about its deposit', async () => {
    const { artist, id } = await requestAt('DONE');
    await db
      .update(calendarEntries)
      .set({ depositState: 'PAID_VERIFIED', depositCents: 10_000 })
      .where(eq(calendarEntries.submissionId, id));
    await db.delete(outbox);
    for (const received of [false, true]) await noteDeposit(db, artist, id, received);
    const told = await db.select({ template: outbox.template }).from(outbox).where(isNull(outbox.droppedAt));
    expect(told).toEqual([{ template: 'deposit-received' }]);
  });

  it('still shows how to pay its deposit when the artist enters an earlier appointment', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    const { startsAt } = await appointmentOf(id);
    const earlier = new Date(Date.parse(startsAt) - DAY).toISOString();
    await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), startsAt: earlier });
    expect(await readReply(db, id)).toMatchObject({
      state: 'DATE_CHOSEN',
      appointment: { startsAt, deposit: { state: 'DUE', amountCents: 10_000 } },
    });
  });

  it('that was cancelled with the deposit unconfirmed warns the client not to pay twice', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    const paymentLink = 'https://pay.example';
    await db.update(artistSettings).set({ paymentLink }).where(eq(artistSettings.artistId, artist.id));
    await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
    const linesOf = async (template: 'cancelled' | 'proposal' | 'deposit-due') => {
      const ofTemplate = and(eq(outbox.template, template), eq(outbox.toEmail, 'marta@example.org'));
      const mails = await db.select().from(outbox).where(ofTemplate).orderBy(outbox.createdAt);
      const data = mails.at(-1)?.data as TemplateData<'cancelled'> &
        TemplateData<'proposal'> &
        TemplateData<'deposit-due'>;
      const { lines, action } = TEMPLATES[template].write(data);
      return { lines: lines.join('\n'), path: action.path };
    };
    const warning = 'Se l’hai già versata, non versarla di nuovo: scrivi a Nina Ferri.';
    const told = await linesOf('cancelled');
    expect(told.lines).toContain(`Caparra: 100 €\nNina Ferri non ha confermato la caparra. ${warning}`);
    expect(told.path).toMatch(/progetti\/.+\/artist-/);

    await propose(db, artist, id, proposal(inDays(12, 10)));
    expect((await linesOf('proposal')).lines).toContain(`Caparra: 100 €\n${warning}`);
    const held = { amountCents: 10_000, isPaid: false };
    const offered = await readReply(db, id);
    expect(offered).toMatchObject({
      held,
      proposal: { deposit: { amountCents: 10_000, paymentLink: null } },
    });
    const next = offered.proposal?.slots.find(({ status }) => status === 'OFFERED');
    await chooseDate(db, where, next?.id ?? '');
    expect(await readReply(db, id)).toMatchObject({
      held,
      appointment: { deposit: { paymentLink, mayBePaid: true } },
    });
    expect((await linesOf('deposit-due')).lines).toContain(warning);

    // The next date has passed by the time the deposit turns up, so it isn't announced.
    const { id: nextId } = await appointmentOf(id);
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 13) };
    await db.update(calendarEntries).set(yesterday).where(eq(calendarEntries.id, nextId));
    await noteDeposit(db, artist, id, true);
    expect(await appointmentOf(id)).toMatchObject({ depositState: 'PAID_VERIFIED' });
    expect(await db.$count(outbox, eq(outbox.cause, newsCause(nextId)))).toBe(1);
  });

  it('promises the client a paid deposit back only if the date is cancelled in time', async () => {
    const cancelAhead = async (days: number, template: 'cancelled' | 'deposit-received' = 'cancelled') => {
      const { artist, id } = await requestAt('CHOSEN');
      const { id: entryId } = await appointmentOf(id);
      const time = { startsAt: inDays(days, 15), endsAt: inDays(days, 18) };
      await db.update(calendarEntries).set(time).where(eq(calendarEntries.id, entryId));
      if (template === 'cancelled') await setAppointmentStatus(db, artist, entryId, 'CONFIRMED');
      await setAppointmentStatus(db, artist, entryId, 'CANCELLED');
      if (template === 'deposit-received') await noteDeposit(db, artist, id, true);
      const { held } = await readReply(db, id);
      return { mailed: await newestMail(template), shown: held && heldDepositLines(held, 'Nina Ferri') };
    };
    const promise = [
      'Caparra versata: 100 €',
      expect.stringContaining('non serve un’altra caparra. Se vuoi indietro quella'),
    ];
    const cancelled = [expect.stringContaining('è stato annullato.'), expect.any(String)];
    const other = 'Su Vellora puoi cercare un’altra data o un altro artista.';
    expect(await cancelAhead(4)).toEqual({ mailed: [...cancelled, ...promise, other], shown: promise });
    // Less than two days ahead, the artist may keep the deposit.
    const talk = ['Hai versato una caparra di 100 €: per parlarne scrivi a Nina Ferri.'];
    expect(await cancelAhead(1)).toEqual({ mailed: [...cancelled, ...talk], shown: talk });
    // The artist may only confirm it after the cancellation.
    expect(await cancelAhead(1, 'deposit-received')).toEqual({ mailed: talk, shown: talk });
  });

  it('is confirmed when the deposit for an earlier date turns up', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
    const { proposal } = await readReply(db, id);
    await chooseDate(db, where, proposal?.slots.find(({ status }) => status === 'OFFERED')?.id ?? '');
    await noteDeposit(db, artist, id, true);
    expect(await readReply(db, id)).toMatchObject({
      state: 'BOOKED',
      appointment: { deposit: { state: 'PAID_VERIFIED' } },
    });
    expect((await kindsOf(id)).slice(-2)).toEqual(['DEPOSIT_PAID', 'BOOKED']);
  });

  it('still tells the client which artist holds the deposit after the request is declined or passed on', async () => {
    const { artist, colleague, id } = await requestAt('CHOSEN');
    const { id: entryId } = await appointmentOf(id);
    for (const status of ['CONFIRMED', 'CANCELLED'] as const) {
      await setAppointmentStatus(db, artist, entryId, status);
    }
    const isPaid = { amountCents: 10_000, isPaid: true };
    expect((await readReply(db, id)).held).toEqual(isPaid);
    await declineRequests(db, artist, [id], NO);
    expect((await readReply(db, id)).held).toEqual(isPaid);
    await db
      .update(submissions)
      .set({ closedAt: inDays(-1, 10) })
      .where(eq(submissions.id, id));
    await reopenRequest(db, artist, id);
    await passToColleague(db, artist, id, { toArtistId: colleague.id });
    expect(await leftDeposits(db, eq(submissions.id, id))).toEqual([
      { artist: { slug: artist.slug, displayName: 'Nina Ferri' }, ...isPaid },
    ]);
  });

  it('shows the deposit and the balance until the day after the last session', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    const { id: entryId } = await appointmentOf(id);
    await setAppointmentStatus(db, artist, entryId, 'CONFIRMED');
    const takesPlace = (startsAt: string, endsAt: string) =>
      db.update(calendarEntries).set({ startsAt, endsAt }).where(eq(calendarEntries.id, entryId));
    await takesPlace(isoNow(-2 * HOUR), isoNow(-HOUR));
    const paid = { state: 'PAID_VERIFIED', amountCents: 10_000, remainingCents: 35_000 };
    expect((await readReply(db, id)).appointment?.deposit).toMatchObject(paid);
    // The artist has earned the deposit, so its record can't be changed any more.
    expect((await readBooking(db, artist, entryId)).depositNote).toBeUndefined();
    await takesPlace(isoNow(-DAY - 2 * HOUR), isoNow(-DAY - HOUR));
    expect((await readReply(db, id)).appointment?.deposit).toBeNull();
    // A touch-up shows neither the deposit nor the price again.
    await enterAppointment(db, artist, appointment('CONFIRMED', id));
    const touchUp = { startsAt: inDays(20, 10), deposit: null, isExtra: true };
    expect((await readReply(db, id)).appointment).toMatchObject(touchUp);
    // If three sessions are planned, the new date may be the third one, so the deposit counts for it.
    for (const day of [-9, -8]) {
      const ended = { startsAt: inDays(day, 10), endsAt: inDays(day, 13) };
      const next = eq(calendarEntries.id, (await appointmentOf(id)).id);
      await db.update(calendarEntries).set(ended).where(next);
      await enterAppointment(db, artist, appointment('CONFIRMED', id));
    }
    await db.update(proposals).set({ sessions: 3 }).where(eq(proposals.submissionId, id));
    expect((await readReply(db, id)).appointment?.deposit).toMatchObject(paid);
  });

  it('shares its deposit with the other sessions, whichever of them is cancelled', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    const first = await appointmentOf(id);
    await setAppointmentStatus(db, artist, first.id, 'CONFIRMED');
    await enterAppointment(db, artist, appointment('CONFIRMED', id));
    const second = await appointmentOf(id);
    await setAppointmentStatus(db, artist, first.id, 'CANCELLED');
    const paid = { state: 'PAID_VERIFIED', amountCents: 10_000, remainingCents: 35_000 };
    expect((await readReply(db, id)).appointment?.deposit).toMatchObject(paid);
    await setAppointmentStatus(db, artist, second.id, 'CANCELLED');
    expect((await readReply(db, id)).proposal?.deposit).toBeNull();

    const next = await firstDate(id).then(({ proposalId }) =>
      db
        .select()
        .from(offeredDates)
        .where(and(eq(offeredDates.proposalId, proposalId), eq(offeredDates.status, 'OFFERED'))),
    );
    await chooseDate(db, where, next[0].id);
    await db.update(proposals).set({ sessions: 2 }).where(eq(proposals.submissionId, id));
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 13) };
    const { id: entryId } = await appointmentOf(id);
    await db.update(calendarEntries).set(yesterday).where(eq(calendarEntries.id, entryId));
    expect(await readReply(db, id)).toMatchObject({ state: 'BOOKED', appointment: { deposit: paid } });
  });

  it('that was lost for a late deposit passes the deposit on to the next date, with the original amount', async () => {
    for (const depositCents of [20_000, 0]) {
      const { artist, id } = await requestAt('CHOSEN');
      await loseDate(id);
      await db.update(artistSettings).set({ depositCents }).where(eq(artistSettings.artistId, artist.id));
      await propose(db, artist, id, proposal(inDays(15, 10)));
      await enterAppointment(db, artist, appointment('CONFIRMED', id));
      const deposit = { depositState: 'PAID_VERIFIED', depositCents: 10_000 };
      expect(await appointmentOf(id)).toMatchObject(deposit);
    }
  });

  it('still needs its deposit when the artist adds another session, even if an earlier date was lost over a missing deposit', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    await loseDate(id);
    await chooseDate(db, where, (await firstDate(id)).id);
    await enterAppointment(db, artist, appointment('CONFIRMED', id));
    const dates = await db.select().from(calendarEntries).where(eq(calendarEntries.submissionId, id));
    expect(dates.map(({ depositState }) => depositState).toSorted()).toEqual(['DUE', 'DUE', 'NONE']);
    // A client who has paid for the lost date is still told not to pay again.
    expect(await readReply(db, id)).toMatchObject({
      state: 'DATE_CHOSEN',
      held: { amountCents: 10_000, isPaid: false },
    });
  });

  it('still needs its deposit when the one for an earlier date is rejected, and the email says so', async () => {
    const { artist, id, where } = await requestAt('CHOSEN');
    const paymentLink = 'https://pay.example';
    await db.update(artistSettings).set({ paymentLink }).where(eq(artistSettings.artistId, artist.id));
    await loseDate(id);
    await chooseDate(db, where, (await firstDate(id)).id);
    await noteDeposit(db, artist, id, false);
    const deposit = (await readReply(db, id)).appointment?.deposit;
    expect(deposit?.state).toBe('DUE');
    // The earlier payment no longer counts, so the client has to pay again.
    expect(deposit?.mayBePaid).toBeUndefined();
    const [{ data }] = await db
      .select({ data: outbox.data })
      .from(outbox)
      .where(eq(outbox.template, 'deposit-dropped'))
      .orderBy(desc(outbox.createdAt))
      .limit(1);
    const { lines } = TEMPLATES['deposit-dropped'].write(data as TemplateData<'deposit-dropped'>);
    expect(lines).toContain('Nina Ferri conferma la data quando riceve la caparra di 100 €.');
  });

  it('shows the client that the deposit for a cancelled date is unconfirmed, also after the next one is confirmed', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
    await enterAppointment(db, artist, appointment('CONFIRMED', id));
    const { depositNote } = await readBooking(db, artist, (await appointmentOf(id)).id);
    expect(depositNote).toEqual({ amountCents: 10_000, received: null });
    expect((await readReply(db, id)).held).toEqual({ amountCents: 10_000, isPaid: false });
  });

  it('needs its deposit until it begins, even after it is moved', async () => {
    const artist = await newArtist(db, { depositCents: 10_000, depositDueHours: 72, paymentNote: 'IBAN' });
    const { userId: ownerId } = await newArtist(db);
    const choose = async (startsAt: string) => {
      const { id, where, project } = await newRequest(db, artist, { ownerId });
      await propose(db, artist, id, proposal(startsAt));
      await chooseDate(db, where, (await firstDate(id)).id);
      return { id, path: `/app/progetti/${project.publicToken}` };
    };
    const soon = inDays(1, 15);
    const { id, path } = await choose(soon);
    const { id: entryId } = await appointmentOf(id);
    const mailed = async (template: string) => {
      const mail = and(eq(outbox.userId, ownerId), eq(outbox.template, template));
      return (await db.select({ data: outbox.data }).from(outbox).where(mail))[0].data;
    };
    expect(await mailed('deposit-due')).toMatchObject({ path, dueAt: soon, released: false });
    await setAppointmentStatus(db, artist, entryId, 'CANCELLED');
    expect(await mailed('cancelled')).toMatchObject({ path });

    const later = await choose(inDays(9, 10));
    const { id: laterId, depositDueAt } = await appointmentOf(later.id);
    const depositShown = async () => (await readReply(db, later.id)).appointment?.deposit;
    expect(await depositShown()).toMatchObject({ dueAt: depositDueAt, released: true });
    const move = (startsAt: string) =>
      moveAppointment(db, artist, laterId, { startsAt, durationMin: 180, notify: false });
    await move(soon);
    expect(await depositShown()).toMatchObject({ dueAt: soon, released: false });
    // The client was told to pay in person, and may not know of this deadline. So it doesn't release the date.
    await move(inDays(9, 10));
    expect(await depositShown()).toMatchObject({ dueAt: depositDueAt, released: false });
    await move(soon);

    expect(await depositShown()).toMatchObject({ state: 'DUE', remainingCents: 35_000 });
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 13) };
    await db.update(calendarEntries).set(yesterday).where(eq(calendarEntries.id, laterId));
    expect(await depositShown()).toBeNull();
    // The artist hasn't confirmed it, so it doesn't count as having taken place.
    expect((await readReply(db, later.id)).state).toBe('TO_CONFIRM');
    expect(await requestDetail(db, artist.id, later.id)).toMatchObject({
      tab: 'in-corso',
      micro: 'DATE_CHOSEN',
    });
    expect((await readTabs(db, artist.id))['in-corso']).toContain(later.id);
    // After a move to a later day, the old deadline doesn't cancel it.
    await db
      .update(calendarEntries)
      .set({ depositDueAt: inDays(-1, 10) })
      .where(eq(calendarEntries.id, laterId));
    await move(inDays(9, 10));
    await releaseUnpaidDates(db);
    expect(await appointmentOf(later.id)).toMatchObject({ status: 'PENDING' });
    // If it is confirmed after it has begun, no deposit is due any more, even if it is then moved.
    await db.update(calendarEntries).set(yesterday).where(eq(calendarEntries.id, laterId));
    await setAppointmentStatus(db, artist, laterId, 'CONFIRMED');
    await move(inDays(9, 10));
    expect(await depositShown()).toBeNull();
    expect((await readBooking(db, artist, laterId)).depositDueCents).toBeNull();
  });

  it('that the artist entered without confirming it asks for a deposit only if one is due', async () => {
    for (const [depositCents, state] of [
      [10_000, 'DATE_CHOSEN'],
      [0, 'TO_CONFIRM'],
    ] as const) {
      const artist = await newArtist(db, { depositCents });
      const { id } = await newRequest(db, artist);
      await propose(db, artist, id, proposal(inDays(3, 10)));
      await enterAppointment(db, artist, appointment('PENDING', id));
      expect((await readReply(db, id)).state).toBe(state);
      // The artist entered this date, the client didn't choose it.
      expect(await requestDetail(db, artist.id, id)).toMatchObject({
        chosenSlotAt: null,
        firstSessionAt: inDays(20, 10),
      });
    }
  });

  it('shows the artist its unpaid deposit even if another appointment comes before it', async () => {
    const { artist, id } = await requestAt('CHOSEN');
    await enterAppointment(db, artist, { ...appointment('PENDING', id), startsAt: inDays(5, 10) });
    expect(await requestDetail(db, artist.id, id)).toMatchObject({
      firstSessionAt: inDays(5, 10),
      deposit: { amountCents: 10_000, state: 'DUE' },
    });
  });

  it('is reported as changed, not as taken, if a new proposal has the same time', async () => {
    const artist = await newArtist(db);
    const { id, where } = await newRequest(db, artist);
    await propose(db, artist, id, proposal(inDays(3, 15)));
    const read = await firstDate(id);
    await propose(db, artist, id, { ...proposal(inDays(3, 15)), priceCents: 99_000 });
    await expect(chooseDate(db, where, read.id)).rejects.toThrow('STATE_CHANGED');
  });

  it('goes to exactly one of fifty clients who choose the same time at once', async () => {
    const artist = await newArtist(db);
    const dates: { where: Request['where']; id: string }[] = [];
    for (let client = 0; client < 50; client++) {
      const { id, where } = await newRequest(db, artist);
      await propose(db, artist, id, proposal(inDays(3, 15)));
      dates.push({ where, id: (await firstDate(id)).id });
    }
    const results = await Promise.allSettled(dates.map(({ where, id }) => chooseDate(db, where, id)));
    const refusals = results.flatMap((result) => (result.status === 'rejected' ? [result.reason.code] : []));
    expect(refusals).toEqual(Array(49).fill('SLOT_TAKEN'));
    expect(await db.$count(calendarEntries, eq(calendarEntries.personId, artist.userId))).toBe(1);
  });

  it('isn’t offered again after the artist cancels it, but the other dates are if they are still free', async () => {
    const { artist, id } = await requestAt('BOOKED');
    await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'OFFERED']);
    const block = {
      personId: artist.userId,
      kind: 'BLOCK',
      startsAt: inDays(10, 9),
      endsAt: inDays(10, 11),
    } as const;
    await db.insert(calendarEntries).values(block);
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'TAKEN']);
  });

  it('that the client missed is only replaced if the artist offers another one', async () => {
    const { artist, id } = await requestAt('BOOKED');
    const { id: entryId } = await appointmentOf(id);
    const begun = { startsAt: isoNow(-HOUR), endsAt: isoNow(HOUR) };
    await db.update(calendarEntries).set(begun).where(eq(calendarEntries.id, entryId));
    await setAppointmentStatus(db, artist, entryId, 'CANCELLED');
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'WITHDRAWN']);
    await declineRequests(db, artist, [id], NO);
    await reopenRequest(db, artist, id);
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'WITHDRAWN']);
    // A date that the artist offers now is restored when a refusal is undone.
    await offerDate(db, artist, id, { startsAt: inDays(5, 10), durationMin: 180 });
    await declineRequests(db, artist, [id], NO);
    await reopenRequest(db, artist, id);
    expect(await dateStates(id)).toEqual(['OFFERED', 'WITHDRAWN', 'WITHDRAWN']);

    const other = await requestAt('QUOTED');
    await offerDate(db, other.artist, other.id, { startsAt: inDays(12, 10), durationMin: 180 });
    await chooseDate(db, other.where, (await firstDate(other.id)).id);
    const missed = await appointmentOf(other.id);
    await db.update(calendarEntries).set(begun).where(eq(calendarEntries.id, missed.id));
    await setAppointmentStatus(db, other.artist, missed.id, 'CANCELLED');
    expect(await dateStates(other.id)).toEqual(['WITHDRAWN', 'WITHDRAWN', 'WITHDRAWN']);
  });

  it('that the artist missed doesn’t count as missed by the client, who can choose another date', async () => {
    const { artist, id } = await requestAt('BOOKED');
    const { id: entryId } = await appointmentOf(id);
    const begun = { startsAt: isoNow(-HOUR), endsAt: isoNow(HOUR), placeLost: true };
    await db.update(calendarEntries).set(begun).where(eq(calendarEntries.id, entryId));
    await setAppointmentStatus(db, artist, entryId, 'CANCELLED');
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'OFFERED']);
    expect(await db.$count(submissions, and(eq(submissions.id, id), wantsDate))).toBe(1);
  });

  it('that was moved to the time of another offered date and then cancelled withdraws both dates', async () => {
    const { artist, id, where } = await requestAt('NEW');
    const choose = async () => chooseDate(db, where, (await firstDate(id)).id);
    const cancel = async () => setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
    const calledOff = inDays(5, 10);
    await propose(db, artist, id, proposal(inDays(3, 10), calledOff, inDays(7, 10)));
    await choose();
    const there = { startsAt: calledOff, durationMin: 180, notify: false };
    await moveAppointment(db, artist, (await appointmentOf(id)).id, there);
    await cancel();
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'WITHDRAWN', 'OFFERED']);

    // If the artist proposes the same time again, it is offered.
    await propose(db, artist, id, proposal(inDays(2, 10), calledOff));
    await choose();
    await cancel();
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'OFFERED']);

    // The same goes for a single date in the time that became free.
    await offerDate(db, artist, id, { startsAt: inDays(2, 11), durationMin: 120 });
    await declineRequests(db, artist, [id], NO);
    await reopenRequest(db, artist, id);
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'OFFERED', 'OFFERED']);
  });

  it('that was lost for a missing deposit is offered again, unless the artist had moved it', async () => {
    for (const [startsAt, state] of [
      [inDays(9, 10), 'OFFERED'],
      [inDays(11, 10), 'WITHDRAWN'],
    ] as const) {
      const { artist, id } = await requestAt('CHOSEN');
      const { id: entryId } = await appointmentOf(id);
      await moveAppointment(db, artist, entryId, { startsAt, durationMin: 180, notify: true });
      await loseDate(id);
      expect(await dateStates(id)).toEqual([state, 'OFFERED']);
    }
  });

  it('counts as withdrawn after it was moved and then cancelled', async () => {
    const { artist, id } = await requestAt('BOOKED');
    const { id: entryId } = await appointmentOf(id);
    const elsewhere = { startsAt: inDays(11, 10), durationMin: 180, notify: false };
    await moveAppointment(db, artist, entryId, elsewhere);
    const other = { ...appointment('CONFIRMED', id), submissionId: null, startsAt: inDays(9, 10) };
    await enterAppointment(db, artist, other);
    await setAppointmentStatus(db, artist, entryId, 'CANCELLED');
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'OFFERED']);
  });

  it('is replaced by the next session once it is over, even if not marked as completed', async () => {
    const { artist, id } = await requestAt('BOOKED');
    await enterAppointment(db, artist, appointment('PENDING', id));
    const shown = async () => {
      const { state, appointment } = await readReply(db, id);
      return [state, appointment?.startsAt];
    };
    expect(await shown()).toEqual(['BOOKED', inDays(9, 10)]);
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 13) };
    await db
      .update(calendarEntries)
      .set(yesterday)
      .where(and(eq(calendarEntries.submissionId, id), eq(calendarEntries.startsAt, inDays(9, 10))));
    expect(await shown()).toEqual(['TO_CONFIRM', inDays(20, 10)]);
  });

  it('completes the project only if it was the last session', async () => {
    const { artist, id } = await requestAt('DONE');
    const stateOf = async (sessions: number) => {
      await db.update(proposals).set({ sessions }).where(eq(proposals.submissionId, id));
      return (await readReply(db, id)).state;
    };
    expect(await stateOf(1)).toBe('DONE');
    expect(await stateOf(2)).toBe('BOOKED');
    for (const day of [20, 21]) {
      await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), startsAt: inDays(day, 10) });
    }
    await db.update(calendarEntries).set({ status: 'COMPLETED' }).where(eq(calendarEntries.submissionId, id));
    expect(await stateOf(2)).toBe('DONE');
    // The artist chose "3+ sedute", so more may follow.
    expect(await stateOf(3)).toBe('BOOKED');
  });

  it('completes the project after a cancelled guest spot only if the artist says so', async () => {
    const { id } = await requestAt('BOOKED');
    const yesterday = { startsAt: inDays(-1, 10), endsAt: inDays(-1, 13) };
    const stateAfter = async (status: 'CONFIRMED' | 'COMPLETED') => {
      await db
        .update(calendarEntries)
        .set({ ...yesterday, placeLost: true, status })
        .where(eq(calendarEntries.submissionId, id));
      return (await readReply(db, id)).state;
    };
    expect(await stateAfter('CONFIRMED')).toBe('TO_CONFIRM');
    expect(await stateAfter('COMPLETED')).toBe('DONE');
  });

  it.each([
    ['marta@example.org', true],
    ['nina@example.org', false],
  ])('entered for %s sends an email with a link to Marta’s project: %s', async (clientEmail, hasKey) => {
    const artist = await newArtist(db);
    const { id, project } = await newRequest(db, artist);
    await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), clientEmail });
    const [mail] = await db
      .select({ to: outbox.toEmail, data: outbox.data })
      .from(outbox)
      .where(
        and(eq(outbox.template, 'booked'), sql`${outbox.data} ->> 'id' = ${(await appointmentOf(id)).id}`),
      );
    expect(mail.to).toBe(clientEmail);
    expect(JSON.stringify(mail.data).includes(project.publicToken)).toBe(hasKey);
  });

  it('can only be moved to a free time', async () => {
    const { artist, id } = await requestAt('BOOKED');
    await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), submissionId: null });
    const { id: entryId } = await appointmentOf(id);
    const move = (startsAt: string) =>
      moveAppointment(db, artist, entryId, { startsAt, durationMin: 180, notify: true });
    await expect(move(inDays(20, 11))).rejects.toMatchObject({
      code: 'BOOKING_CONFLICT',
      details: {
        conflict: { kind: 'APPOINTMENT', startsAt: inDays(20, 10), endsAt: inDays(20, 12), who: 'Marta' },
      },
    });
    await expect(move(inDays(-1, 10))).rejects.toThrow('IN_THE_PAST');
    // The appointment doesn't conflict with itself.
    await move(inDays(9, 11));
    expect((await appointmentOf(id)).startsAt).toBe(inDays(9, 11));
    expect((await kindsOf(id)).at(-1)).toBe('RESCHEDULED');
  });
});

describe('a proposal', () => {
  it('is rejected as a whole if one of its dates is taken', async () => {
    const { artist, id } = await requestAt('NEW');
    await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), submissionId: null });
    await expect(propose(db, artist, id, proposal(inDays(8, 10), inDays(20, 11)))).rejects.toMatchObject({
      code: 'BOOKING_CONFLICT',
      details: { slotIndex: 1 },
    });
    expect(await dateStates(id)).toEqual([]);
    await expect(propose(db, artist, id, proposal(inDays(8, 10), inDays(7, 10)))).rejects.toThrow('INVALID');
    await expect(propose(db, artist, id, proposal(inDays(-1, 10)))).rejects.toThrow('IN_THE_PAST');
  });

  it('never asks for a deposit above its price, and names it in the email', async () => {
    const artist = await newArtist(db, { depositCents: 10_000 });
    const deposits: unknown[] = [];
    const mailed: unknown[] = [];
    for (const priceCents of [45_000, 8000, 0]) {
      const { id } = await newRequest(db, artist);
      await propose(db, artist, id, { ...proposal(inDays(9, 10)), priceCents });
      deposits.push((await readReply(db, id)).proposal?.deposit?.amountCents);
      const [{ data }] = await db
        .select()
        .from(outbox)
        .where(eq(outbox.cause, askingCause(id)));
      mailed.push(TEMPLATES.proposal.write(data as TemplateData<'proposal'>).lines[1]);
    }
    expect(deposits).toEqual([10_000, 8000, undefined]);
    expect(mailed).toEqual(['Caparra: 100 €', 'Caparra: 80 €', expect.stringContaining('Data proposta')]);
  });

  it('is sent once if repeated, unless the client asked for a change', async () => {
    const { artist, id, where } = await requestAt('NEW');
    const send = (...starts: string[]) => propose(db, artist, id, proposal(...starts));
    const proposalsSent = async () => (await kindsOf(id)).filter((kind) => kind === 'PROPOSAL_SENT').length;
    await Promise.all([send(inDays(9, 10), inDays(10, 10)), send(inDays(9, 10), inDays(10, 10))]);
    expect(await proposalsSent()).toBe(1);
    await send(inDays(9, 10));
    expect(await proposalsSent()).toBe(2);
    await requestChange(db, where);
    await send(inDays(9, 10));
    expect(await proposalsSent()).toBe(3);
  });

  it('doesn’t replace a newer one that was sent from another device', async () => {
    const { artist, id } = await requestAt('QUOTED');
    const lastSentAt = async () => (await requestDetail(db, artist.id, id)).proposal?.sentAt;
    const from = await lastSentAt();
    await propose(db, artist, id, { ...proposal(inDays(9, 10)), from });
    const newer = await lastSentAt();
    for (const outdated of [from, null]) {
      const sent = propose(db, artist, id, { ...proposal(inDays(10, 10)), from: outdated });
      await expect(sent).rejects.toThrow('STATE_CHANGED');
    }
    // A retry after a lost response has no effect.
    await propose(db, artist, id, { ...proposal(inDays(9, 10)), from });
    expect(await lastSentAt()).toBe(newer);
  });

  it('made up of dates offered one by one disappears once all of them are withdrawn', async () => {
    const { artist, id, where } = await requestAt('INFO_REQUESTED');
    const offer = (day: number) => offerDate(db, artist, id, { startsAt: inDays(day, 10), durationMin: 120 });
    /** The unsent emails that the client wants another proposal. */
    const wishes = () =>
      db
        .select()
        .from(outbox)
        .where(and(eq(outbox.cause, `change:${id}`), isNull(outbox.droppedAt)));
    const first = await offer(3);
    await requestChange(db, where);
    expect(await wishes()).not.toEqual([]);
    const mistaken = await offer(5);
    expect(await wishes()).toEqual([]);
    await takeDateBack(db, artist, id, mistaken);
    expect(await wishes()).not.toEqual([]);
    const second = await offer(4);
    expect(await wishes()).toEqual([]);
    expect(await offer(4)).toBe(second);
    await takeDateBack(db, artist, id, first);
    expect(await stageOfRequest(db, id)).toBe('QUOTED');
    await requestChange(db, where);
    await takeDateBack(db, artist, id, second);
    await takeDateBack(db, artist, id, second);
    // The client has to answer the artist's question, and no longer waits for another proposal.
    expect(await readReply(db, id)).toMatchObject({ state: 'INFO_REQUESTED', changeRequestedAt: null });
    expect(await wishes()).toEqual([]);
    expect(await kindsOf(id)).toEqual([
      'BRIEF_RECEIVED',
      'INFO_REQUESTED',
      'CHANGE_REQUESTED',
      'CHANGE_REQUESTED',
    ]);
  });

  it.each<[string, (request: Request, date: string) => Promise<unknown>]>([
    ['is taken back', ({ artist, id }, date) => takeDateBack(db, artist, id, date)],
    ['is chosen', ({ where }, date) => chooseDate(db, where, date)],
  ])('with a single date is emailed after a short delay, unless the date %s first', async (_, end) => {
    const request = await requestAt('NEW');
    const slot = { startsAt: inDays(3, 10), durationMin: 120 };
    const date = await offerDate(db, request.artist, request.id, slot);
    const offer = and(eq(outbox.cause, offerCause(date)), isNull(outbox.droppedAt));
    const waiting = () =>
      db.$count(outbox, and(offer, gt(outbox.sendAfter, sql`now() + interval '30 seconds'`)));
    expect(await waiting()).toBe(1);
    await end(request, date);
    expect(await waiting()).toBe(0);
  });

  it('with a withdrawn date doesn’t count as a response: the request can be taken back from the colleague', async () => {
    const { artist, colleague, id } = await requestAt('PASSED');
    const [continued] = await db.select().from(submissions).where(eq(submissions.passedFrom, id));
    const date = await offerDate(db, colleague, continued.id, { startsAt: inDays(3, 10), durationMin: 120 });
    await takeDateBack(db, colleague, continued.id, date);
    await reopenRequest(db, artist, id);
    expect(await stageOfRequest(db, id)).toBe('NEW');
  });

  it('with a single date can be withdrawn even after its time was booked', async () => {
    const { artist, id } = await requestAt('INFO_REQUESTED');
    const slot = { startsAt: inDays(3, 10), durationMin: 120 };
    const date = await offerDate(db, artist, id, slot);
    await enterAppointment(db, artist, { ...appointment('CONFIRMED', id), ...slot, submissionId: null });
    await takeDateBack(db, artist, id, date);
    expect(await stageOfRequest(db, id)).toBe('INFO_REQUESTED');
  });

  it('gets its dates back when a refusal is undone', async () => {
    const { artist, id } = await requestAt('NEW');
    const date = await offerDate(db, artist, id, { startsAt: inDays(3, 10), durationMin: 120 });
    const waitingMails = async () => {
      const ofRequest = inArray(outbox.cause, [offerCause(date), askingCause(id)]);
      const rows = await db
        .select()
        .from(outbox)
        .where(and(ofRequest, isNull(outbox.droppedAt)));
      return rows.map(({ data }) => data['dates']);
    };
    await declineRequests(db, artist, [id], NO);
    // The email with the dates is held back, as the refusal would follow right after it.
    expect(await waitingMails()).toEqual([]);
    await expect(takeDateBack(db, artist, id, date)).rejects.toThrow(changed);
    await reopenRequest(db, artist, id);
    expect(await dateStates(id)).toEqual(['OFFERED']);
    expect(await waitingMails()).toEqual([[inDays(3, 10)]]);
    // Only the email about the latest proposal is left.
    for (const day of [8, 9]) await propose(db, artist, id, proposal(inDays(day, 10)));
    expect(await waitingMails()).toEqual([[inDays(9, 10)]]);
  });
});

it('drops the unsent email with a question once it is answered or the request is declined', async () => {
  const { artist, id, where } = await requestAt('INFO_REQUESTED');
  const waiting = () =>
    db.$count(
      outbox,
      and(eq(outbox.cause, askingCause(id)), eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt)),
    );
  expect(await waiting()).toBe(1);
  await declineRequests(db, artist, [id], NO);
  expect(await waiting()).toBe(0);
  await reopenRequest(db, artist, id);
  expect(await waiting()).toBe(1);
  await answerQuestion(db, where, { text: 'Sul polso', attachments: [] });
  expect(await waiting()).toBe(0);
});

describe('a refusal', () => {
  const waitingMails = (template: 'declined' | 'passed' | 'new-request', cause: string) =>
    db.$count(
      outbox,
      and(
        eq(outbox.template, template),
        eq(outbox.cause, cause),
        eq(outbox.channel, 'MAIL'),
        isNull(outbox.droppedAt),
      ),
    );

  it('that is undone at once leaves no trace', async () => {
    const { artist, id } = await requestAt('QUOTED');
    await declineRequests(db, artist, [id], NO);
    expect(await dateStates(id)).toEqual(['WITHDRAWN', 'WITHDRAWN']);
    expect(await waitingMails('declined', `close:${id}`)).toBe(1);
    await reopenRequest(db, artist, id);
    expect(await stageOfRequest(db, id)).toBe('QUOTED');
    expect(await dateStates(id)).toEqual(['OFFERED', 'OFFERED']);
    expect(await waitingMails('declined', `close:${id}`)).toBe(0);
    expect((await kindsOf(id)).at(-1)).toBe('PROPOSAL_SENT');
  });

  it('that is undone after a minute turns the request into a new one', async () => {
    const { artist, id } = await requestAt('QUOTED');
    await declineRequests(db, artist, [id], NO);
    await db
      .update(submissions)
      .set({ closedAt: sql`now() - interval '61 seconds'` })
      .where(eq(submissions.id, id));
    await reopenRequest(db, artist, id);
    expect(await stageOfRequest(db, id)).toBe('NEW');
    expect((await kindsOf(id)).at(-1)).toBe('DECLINED');
  });

  it('of several requests applies to all of them or none', async () => {
    const artist = await newArtist(db);
    const [open, booked] = [await newRequest(db, artist), await newRequest(db, artist)];
    await enterAppointment(db, artist, appointment('CONFIRMED', booked.id));
    await expect(declineRequests(db, artist, [open.id, booked.id], NO)).rejects.toThrow('DATE_CHOSEN');
    expect(await stageOfRequest(db, open.id)).toBe('NEW');
  });

  it('that passes the request on can be undone until the colleague has responded', async () => {
    const { artist, colleague, id } = await requestAt('PASSED');
    const continued = () =>
      db
        .select({ id: submissions.id })
        .from(submissions)
        .where(eq(submissions.passedFrom, id))
        .then(([request]) => request?.id);
    expect(await kindsOf((await continued()) ?? '')).toEqual(['BRIEF_RECEIVED', 'PASSED']);
    expect(await waitingMails('new-request', `close:${id}`)).toBe(1);
    await reopenRequest(db, artist, id);
    expect(await continued()).toBeUndefined();
    expect(await waitingMails('new-request', `close:${id}`)).toBe(0);

    await passToColleague(db, artist, id, { toArtistId: colleague.id });
    const taken = (await continued()) ?? '';
    await ask(db, colleague, taken, QUESTION);
    await expect(reopenRequest(db, artist, id)).rejects.toThrow('COLLEAGUE_HAS_IT');
    await declineRequests(db, colleague, [taken], NO);
    await expect(reopenRequest(db, artist, id)).rejects.toThrow('COLLEAGUE_DECLINED');
    const stranger: Owner = await newArtist(db);
    const { id: another } = await newRequest(db, artist);
    await expect(passToColleague(db, artist, another, { toArtistId: stranger.id })).rejects.toThrow(
      'FORBIDDEN',
    );
  });
});

it('lets a colleague pass a request back with a note, and undo that', async () => {
  const { artist, colleague, id } = await requestAt('PASSED');
  const waitForEmails = () =>
    db
      .update(submissions)
      .set({ closedAt: sql`now() - interval '2 minutes'` })
      .where(eq(submissions.id, id));
  await waitForEmails();
  const [{ id: taken }] = await db.select().from(submissions).where(eq(submissions.passedFrom, id));
  const stages = async () => [await stageOfRequest(db, id), await stageOfRequest(db, taken)];
  expect(await takersOf(db, colleague, taken)).toMatchObject([{ artistId: artist.id }]);

  await passToColleague(db, colleague, taken, { toArtistId: artist.id, note: 'Fa per te' });
  expect(await stages()).toEqual(['NEW', 'PASSED']);
  const told = and(
    eq(outbox.cause, `close:${taken}`),
    eq(outbox.userId, artist.userId),
    isNull(outbox.droppedAt),
  );
  const [{ data }, ...push] = await db
    .select()
    .from(outbox)
    .where(and(told, eq(outbox.template, 'new-request')));
  expect(push).toHaveLength(1);
  const { lines } = TEMPLATES['new-request'].write(data as TemplateData<'new-request'>);
  expect(lines).toContain('Te l’ha passata Nina Ferri, dello stesso studio · «Fa per te»');
  await reopenRequest(db, colleague, taken);
  expect(await stages()).toEqual(['PASSED', 'NEW']);
  expect(await db.$count(outbox, told)).toBe(0);
  const passings = () => db.$count(outbox, and(eq(outbox.template, 'passed'), eq(outbox.channel, 'MAIL')));
  const before = await passings();
  await waitForEmails();
  await reopenRequest(db, artist, id);
  expect(await stages()).toEqual(['NEW', undefined]);
  // The first email has been sent, so another one tells the client who responds now.
  expect(await passings()).toBe(before + 1);

  // Once a proposal has been sent, the request can't be passed on.
  await passToColleague(db, artist, id, { toArtistId: colleague.id });
  const [again] = await db.select().from(submissions).where(eq(submissions.passedFrom, id));
  await propose(db, colleague, again.id, proposal(inDays(9, 10)));
  expect(await takersOf(db, colleague, again.id)).toEqual([]);
});

it('leaves a request with one artist at a time, however often it is passed on', async () => {
  const { artist, colleague, id, where } = await requestAt('PASSED');
  const [{ studioId }] = await db.select().from(studioMembers).where(eq(studioMembers.userId, artist.userId));
  const third = await newArtist(db);
  const member = { name: 'Zoe', email: 'zoe@example.org', role: 'ARTIST', status: 'ACTIVE' } as const;
  await db.insert(studioMembers).values({ ...member, studioId, userId: third.userId });
  const givenBy = async (from: string) => {
    const [given] = await db.select().from(submissions).where(eq(submissions.passedFrom, from));
    return given.id;
  };
  const taken = await givenBy(id);
  await passToColleague(db, colleague, taken, { toArtistId: third.id });
  const last = await givenBy(taken);
  await declineRequests(db, third, [last], NO);
  await removeRequest(db, third, last, true);
  await db
    .update(submissions)
    .set({ closedAt: sql`now() - interval '2 minutes'` })
    .where(eq(submissions.id, taken));
  await reopenRequest(db, colleague, taken);
  await reopenRequest(db, artist, id);
  await expect(reopenRequest(db, colleague, taken)).rejects.toThrow('COLLEAGUE_HAS_IT');
  expect([await stageOfRequest(db, id), await stageOfRequest(db, taken)]).toEqual(['NEW', 'PASSED']);

  // The same goes for hand-overs between the other two.
  const project = db.select({ id: submissions.projectId }).from(submissions).where(where);
  const ofProject = inArray(projects.id, project);
  await passToColleague(db, artist, id, { toArtistId: colleague.id });
  await passToColleague(db, colleague, taken, { toArtistId: third.id });
  await passToColleague(db, third, await givenBy(taken), { toArtistId: colleague.id });
  for (const entryMode of ['DIRECT', 'DISCOVERY'] as const) {
    await db.update(projects).set({ entryMode }).where(ofProject);
    await expect(reopenRequest(db, artist, id)).rejects.toThrow('COLLEAGUE_HAS_IT');
  }

  // Another artist whom the client chose has a request of their own.
  const other = await newArtist(db);
  const [sent] = await db.select().from(projects).where(ofProject);
  const chosen = await db.transaction((tx) => openSubmission(tx, sent, other.id));
  await declineRequests(db, other, [chosen], NO);
  await reopenRequest(db, other, chosen);
  expect(await stageOfRequest(db, chosen)).toBe('NEW');

  // Artists can take their own request back from a colleague, even if they have been given the first request in the
  // meantime.
  const lia = { ...member, name: 'Lia', email: 'lia@example.org' };
  await db.insert(studioMembers).values({ ...lia, studioId, userId: other.userId });
  await passToColleague(db, other, chosen, { toArtistId: artist.id });
  await db
    .update(submissions)
    .set({ closedAt: sql`now() - interval '2 minutes'` })
    .where(eq(submissions.id, chosen));
  await passToColleague(db, colleague, taken, { toArtistId: other.id });
  await reopenRequest(db, colleague, taken);
  await reopenRequest(db, other, chosen);
  await declineRequests(db, colleague, [taken], NO);
  await reopenRequest(db, colleague, taken);
  expect([await stageOfRequest(db, taken), await stageOfRequest(db, chosen)]).toEqual(['NEW', 'NEW']);
});

it('names the colleague who took over, even after that colleague has deleted the request', async () => {
  const { artist, colleague, id } = await requestAt('PASSED');
  const [continued] = await db.select().from(submissions).where(eq(submissions.passedFrom, id));
  expect((await readReply(db, continued.id)).passedFrom).toEqual({ displayName: 'Nina Ferri' });
  await declineRequests(db, colleague, [continued.id], NO);
  await removeRequest(db, colleague, continued.id, true);
  const { state, decline } = await requestDetail(db, artist.id, id);
  expect([state, decline?.passedTo]).toEqual(['PASSED', 'Nina Ferri']);
  const replies = (await repliesOf(db, [continued.projectId])).get(continued.projectId);
  expect(replies).toMatchObject([{ state: 'DECLINED', decline: { reason: NO.reason } }]);
});

it('puts a removed request back on the list when its appointment is cancelled', async () => {
  const { artist, id } = await requestAt('BOOKED');
  await removeRequest(db, artist, id, false);
  await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
  expect((await readTabs(db, artist.id))['in-corso']).toEqual([id]);
});

it('reserves a flash design for one client, and sells it with the appointment', async () => {
  const artist = await newArtist(db, { depositCents: 5_000 });
  const flash = { artistId: artist.id, title: 'Rosa', priceCents: 15_000, sizeCm: 8 };
  const [{ id: sourceFlashId }] = await db.insert(flashDesigns).values(flash).returning();
  const answers = { entryMode: 'FLASH', sourceFlashId, targetArtistId: artist.id } as const;
  const design = () =>
    db
      .select({ status: flashDesigns.status, heldBy: flashDesigns.heldBy })
      .from(flashDesigns)
      .where(eq(flashDesigns.id, sourceFlashId))
      .then(([row]) => row);

  const { id, where } = await newRequest(db, artist, answers);
  expect(await design()).toEqual({ status: 'RESERVED', heldBy: id });
  await expect(newRequest(db, artist, answers)).rejects.toThrow('FLASH_TAKEN');
  await declineRequests(db, artist, [id], NO);
  expect(await design()).toEqual({ status: 'AVAILABLE', heldBy: null });
  await reopenRequest(db, artist, id);
  await propose(db, artist, id, proposal(inDays(3, 10), inDays(5, 10)));
  await chooseDate(db, where, (await firstDate(id)).id);
  expect(await design()).toEqual({ status: 'SOLD', heldBy: id });
  const cancel = async () => setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
  await cancel();
  expect(await design()).toEqual({ status: 'AVAILABLE', heldBy: null });

  // The client can still choose one of the other dates, even after the design's last day on sale.
  await db.update(flashDesigns).set({ availableUntil: inDays(-1, 10) });
  const chooseOther = async () => {
    const [other] = await db
      .select()
      .from(offeredDates)
      .where(and(eq(offeredDates.submissionId, id), eq(offeredDates.status, 'OFFERED')));
    await chooseDate(db, where, other.id);
  };
  await chooseOther();
  expect(await design()).toEqual({ status: 'SOLD', heldBy: id });
  await cancel();
  await propose(db, artist, id, proposal(inDays(4, 10), inDays(6, 10)));
  expect(await design()).toEqual({ status: 'RESERVED', heldBy: id });

  // A client who has paid keeps the design when the artist cancels a date, or declines and undoes that.
  await chooseOther();
  await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CONFIRMED');
  await cancel();
  expect(await design()).toEqual({ status: 'SOLD', heldBy: id });
  await declineRequests(db, artist, [id], NO);
  await reopenRequest(db, artist, id);
  expect(await design()).toEqual({ status: 'SOLD', heldBy: id });
  await chooseOther();
  await cancel();
  // Without a deposit, the client loses the design. A deposit that is recorded later brings it back.
  await noteDeposit(db, artist, id, false);
  expect(await design()).toEqual({ status: 'AVAILABLE', heldBy: null });
  await noteDeposit(db, artist, id, true);
  expect(await design()).toEqual({ status: 'SOLD', heldBy: id });
  await propose(db, artist, id, proposal(inDays(8, 10)));
  await noteDeposit(db, artist, id, false);
  expect(await design()).toEqual({ status: 'RESERVED', heldBy: id });
  await declineRequests(db, artist, [id], NO);
  expect(await design()).toEqual({ status: 'AVAILABLE', heldBy: null });
});

it('sells a flash design to only one client, and emails the others once the date is confirmed', async () => {
  const artist = await newArtist(db, { depositCents: 5_000 });
  const flash = { artistId: artist.id, title: 'Falena', priceCents: 15_000, sizeCm: 8 };
  const [{ id: sourceFlashId }] = await db.insert(flashDesigns).values(flash).returning();
  const answers = { entryMode: 'FLASH', sourceFlashId, targetArtistId: artist.id } as const;
  const askOnceFree = async (contactEmail: string) => {
    const isHeld = and(eq(flashDesigns.id, sourceFlashId), eq(flashDesigns.status, 'RESERVED'));
    await db
      .update(flashDesigns)
      .set({ reservedUntil: inDays(-1, 10) })
      .where(isHeld);
    return newRequest(db, artist, { ...answers, contactEmail });
  };
  // The buyer's own earlier request causes no email.
  await askOnceFree('anna@example.org');
  const first = await askOnceFree('anna@example.org');
  const second = await askOnceFree('bea@example.org');
  const told = async () => {
    const ofDesign = and(eq(outbox.template, 'flash-taken'), sql`${outbox.data} ->> 'title' = 'Falena'`);
    return (await db.select().from(outbox).where(ofDesign)).map(({ toEmail }) => toEmail);
  };
  const isTaken = async () => [
    (await requestDetail(db, artist.id, first.id)).designTaken,
    (await requestDetail(db, artist.id, second.id)).designTaken,
  ];
  expect(await isTaken()).toEqual([true, false]);
  const late = () => propose(db, artist, first.id, proposal(inDays(3, 10)));
  await expect(late()).rejects.toThrow('FLASH_TAKEN');

  // After the second client's appointment is cancelled, both clients have dates to choose from.
  await propose(db, artist, second.id, proposal(inDays(4, 10), inDays(5, 10)));
  await chooseDate(db, second.where, (await firstDate(second.id)).id);
  await expect(late()).rejects.toThrow('FLASH_TAKEN');
  await setAppointmentStatus(db, artist, (await appointmentOf(second.id)).id, 'CANCELLED');
  await late();
  await chooseDate(db, first.where, (await firstDate(first.id)).id);
  const { proposal: offer } = await readReply(db, second.id);
  const left = offer?.slots.find(({ status }) => status === 'OFFERED')?.id ?? '';
  await expect(chooseDate(db, second.where, left)).rejects.toThrow('FLASH_TAKEN');
  expect(await stageOfRequest(db, second.id)).toBe('QUOTED');
  expect(await told()).toEqual([]);
  await setAppointmentStatus(db, artist, (await appointmentOf(first.id)).id, 'CONFIRMED');
  expect(await told()).toEqual(['bea@example.org']);
});

it('lets the artist return a deposit after another client has got the flash design', async () => {
  const artist = await newArtist(db, { depositCents: 5_000 });
  const flash = { artistId: artist.id, title: 'Rosa', priceCents: 15_000, sizeCm: 8 };
  const [{ id: sourceFlashId }] = await db.insert(flashDesigns).values(flash).returning();
  const answers = { entryMode: 'FLASH', sourceFlashId, targetArtistId: artist.id } as const;
  const { id, where } = await newRequest(db, artist, answers);
  await propose(db, artist, id, proposal(inDays(3, 10), inDays(5, 10)));
  await chooseDate(db, where, (await firstDate(id)).id);
  await setAppointmentStatus(db, artist, (await appointmentOf(id)).id, 'CANCELLED');
  const other = await newRequest(db, artist, answers);
  await noteDeposit(db, artist, id, true);
  await noteDeposit(db, artist, id, false);
  expect((await requestDetail(db, artist.id, id)).depositNote?.received).toBe(false);
  const [{ heldBy }] = await db.select().from(flashDesigns).where(eq(flashDesigns.id, sourceFlashId));
  expect(heldBy).toBe(other.id);
});

it('reserves a flash design only until the latest offered date', async () => {
  const artist = await newArtist(db);
  const flash = { artistId: artist.id, title: 'Rosa', priceCents: 15_000, sizeCm: 8 };
  const [{ id: sourceFlashId }] = await db.insert(flashDesigns).values(flash).returning();
  const { id } = await newRequest(db, artist, { sourceFlashId, targetArtistId: artist.id });
  const heldUntil = async () =>
    (await db.select().from(flashDesigns).where(eq(flashDesigns.id, sourceFlashId)))[0].reservedUntil ?? '';
  const offer = (day: number) => offerDate(db, artist, id, { startsAt: inDays(day, 10), durationMin: 120 });
  const [near, far] = [await offer(5), await offer(20)];
  expect(await heldUntil()).toBe(inDays(20, 10));
  await takeDateBack(db, artist, id, far);
  expect(await heldUntil()).toBe(inDays(5, 10));
  await takeDateBack(db, artist, id, near);
  expect(Date.parse(await heldUntil()) - Date.now()).toBeCloseTo(DAY, -5);
  for (const day of [60, 7]) await propose(db, artist, id, proposal(inDays(day, 10)));
  expect(await heldUntil()).toBe(inDays(7, 10));
});

it('renders all queued emails in German, without missing texts', async () => {
  const letters: Letter[] = [];
  const sendLetter = async (letter: Letter) => void letters.push(letter);
  await db.update(outbox).set({ sendAfter: sql`now()`, locale: 'de' });
  await sendDue({ db, sendLetter, webOrigin: 'https://vellora.example', secret: '', log: fastify().log });
  const { template, lastError } = outbox;
  expect(await db.select({ template, lastError }).from(outbox).where(isNotNull(lastError))).toEqual([]);
  const texts = letters.map(({ subject, text }) => `${subject} ${text}`);
  expect(texts.filter((text) => /\{\w+\}|undefined|null/.test(text))).toEqual([]);
  const booked = letters.find(({ subject }) => subject === 'Dein Termin bei Nina Ferri ist bestätigt');
  expect(booked?.attachments).toMatchObject([
    { content: expect.stringContaining('SUMMARY:Tattoo bei Nina Ferri') },
  ]);
});

it('notifies artists who keep their books open once when their request limit is reached', async () => {
  const artist = await newArtist(db, { requestLimit: 2 });
  for (let request = 0; request < 3; request++) await newRequest(db, artist);
  const mail = and(eq(outbox.userId, artist.userId), eq(outbox.template, 'books-limit'));
  expect(await db.$count(outbox, and(mail, eq(outbox.channel, 'MAIL')))).toBe(1);
});
