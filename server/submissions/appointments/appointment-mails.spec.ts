import { and, eq, isNull, sql } from 'drizzle-orm';
import { beforeEach, describe, expect, it } from 'vitest';
import type { OpenSlot } from '../../../contract/calendar.ts';
import type { AppointmentList } from '../../../contract/projects.ts';
import { slotWhenText } from '../../../src/app/domain/dates/date-texts.ts';
import { cancelledText } from '../../../src/app/domain/requests/proposal-texts.ts';
import { addMinutes, DAY, HOUR, isoNow, SECOND } from '../../base/clock.ts';
import { addAppointment } from '../../calendar/calendar-writes.ts';
import type { Database } from '../../database/connect.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { submissions } from '../../database/schema/projects.ts';
import { sendDue } from '../../outbox/send-due.ts';
import { TEMPLATES, type TemplateData } from '../../outbox/templates.ts';
import type { Letter } from '../../outbox/transport.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, signUp } from '../../testing/people.ts';
import { newStudio } from '../../testing/studios.ts';
import { inDays, newArtist, newRequest } from '../../testing/submissions.ts';
import { offerDate } from '../proposals/gap-offers.ts';
import { announceAppointment } from './appointment-mails.ts';
import { enterAppointment, keepDate, moveAppointment, setAppointmentStatus } from './appointments.ts';
import { relocateHome } from './relocations.ts';
import { changeWorkplaces } from './workplace-changes.ts';

const { app, db, settings } = await openTestApp({ rateLimits: true });

it('keeps the artist’s name out of the subject when emailing an address that the artist typed', async () => {
  const { browser } = await signUp(app, { name: 'Vinci un premio', intent: 'ARTIST' });
  const enter = async (day: number, clientEmail: string | null) => {
    const startsAt = isoNow(day * DAY);
    const appointment = { clientName: 'Leo', clientEmail, startsAt, durationMin: 60, status: 'CONFIRMED' };
    return (await browser.post('/studio/calendar/bookings', appointment)).statusCode;
  };
  expect(await enter(3, 'leo@example.org')).toBe(204);
  const [{ data }] = await db.select().from(outbox).where(eq(outbox.template, 'booked'));
  expect(data).toMatchObject({ path: '/app/appuntamenti?verifica=1' });
  const { subject, lines, endPath } = TEMPLATES.booked.write(data as TemplateData<'booked'>);
  expect(subject).toBe('Il tuo appuntamento per un tatuaggio');
  expect(lines[0]).toContain('Vinci un premio');
  // The email also explains how we got the address.
  expect([lines.at(-1), endPath]).toEqual([expect.stringContaining('data tu o chi ha segnato'), '/privacy']);
});

it('shows an appointment in the client’s account once they verify the email address that the artist typed', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  const { browser: client, user } = await signUp(app);
  const time = { startsAt: isoNow(3 * DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', { ...time, clientName: 'Leo', clientEmail: user.email });
  const mailed = async (template: string) =>
    (
      await db
        .select()
        .from(outbox)
        .where(and(eq(outbox.toEmail, user.email), eq(outbox.template, template)))
    )[0].data;
  expect(await mailed('booked')).toMatchObject({ path: '/app/appuntamenti?verifica=1' });

  const next = async () => (await client.get('/me/appointments')).json<AppointmentList>().next;
  expect(await next()).toBeNull();
  await client.post('/auth/email/confirm', await mailed('email-proof'));
  expect(await next()).toMatchObject({ startsAt: time.startsAt });
});

it.each([
  ['marta@example.org', 'IBAN: …', 'Per sapere dove versarla apri il progetto.', 'Apri il progetto'],
  ['marta@example.org', ' ', 'Chiedi a Nina Ferri dove versarla.', 'Apri la conversazione'],
  ['typed@example.org', 'IBAN: …', 'Chiedi a Nina Ferri dove versarla.', 'Apri l’appuntamento'],
])('tells %s where to pay the deposit, with the note "%s"', async (clientEmail, paymentNote, text, label) => {
  await db.delete(outbox);
  const artist = await newArtist(db, { depositCents: 5000, paymentNote });
  const { id: submissionId } = await newRequest(db, artist);
  await offerDate(db, artist, submissionId, { startsAt: inDays(3, 10), durationMin: 60 });
  const client = { clientName: 'Marta', clientEmail, clientPhone: null, submissionId };
  const time = { startsAt: inDays(4, 10), durationMin: 60 };
  await enterAppointment(db, artist, { ...client, ...time, status: 'PENDING' });
  const isDue = and(eq(outbox.template, 'deposit-due'), eq(outbox.toEmail, clientEmail));
  const [{ data }] = await db.select().from(outbox).where(isDue);
  const { lines, action } = TEMPLATES['deposit-due'].write(data as TemplateData<'deposit-due'>);
  expect(lines).toContain(text);
  expect(action?.label).toBe(label);

  const [entry] = await db
    .select()
    .from(calendarEntries)
    .where(eq(calendarEntries.submissionId, submissionId));
  await db.transaction((tx) => announceAppointment(tx, entry, { isKept: true }));
  const [kept] = await db
    .select()
    .from(outbox)
    .where(and(isDue, isNull(outbox.droppedAt)));
  const { lines: keptLines } = TEMPLATES['deposit-due'].write(kept.data as TemplateData<'deposit-due'>);
  expect(keptLines).toContain('L’appuntamento con Nina Ferri resta com’è.');
});

it.each([
  ['in time', 5000, 4, [`Disdetta gratuita entro: ${slotWhenText(addMinutes(inDays(4, 10), -48 * 60))}`]],
  ['too late', 5000, 1, []],
  ['without a deposit', 0, 4, []],
])(
  'says until when a confirmed appointment can be cancelled for free: %s',
  async (_case, depositCents, day, said) => {
    const artist = await newArtist(db, { depositCents, cancellationHours: 48 });
    const { id: submissionId } = await newRequest(db, artist);
    await offerDate(db, artist, submissionId, { startsAt: inDays(6, 10), durationMin: 60 });
    const client = { clientName: 'Marta', clientEmail: 'mia@example.org', clientPhone: null, submissionId };
    const time = { startsAt: inDays(day, 10), durationMin: 60 };
    const { id } = await enterAppointment(db, artist, { ...client, ...time, status: 'PENDING' });
    await setAppointmentStatus(db, artist, id, 'CONFIRMED');
    const deadlines = async (appointmentId: string) => {
      const isBooked = and(eq(outbox.template, 'booked'), sql`${outbox.data} ->> 'id' = ${appointmentId}`);
      const [{ data }] = await db.select().from(outbox).where(isBooked);
      const { lines } = TEMPLATES.booked.write(data as TemplateData<'booked'>);
      return lines.filter((line) => line.includes('Disdetta'));
    };
    expect(await deadlines(id)).toEqual(said);
    // The deposit covers all sessions.
    const later = { startsAt: inDays(day, 14), durationMin: 60, status: 'CONFIRMED' } as const;
    const further = await enterAppointment(db, artist, { ...client, ...later });
    expect(await deadlines(further.id)).toHaveLength(said.length);
  },
);

it.each([
  ['the client', 'marta@example.org', [expect.stringContaining('anche a Irene e Nadia, e lì')]],
  ['an address that the artist typed', 'typed@example.org', []],
])('names other artists with an open request only to the client: %s', async (_case, clientEmail, named) => {
  const artist = await newArtist(db);
  const { id: submissionId, project } = await newRequest(db, artist);
  for (const displayName of ['Nadia', 'Irene', 'Bruno']) {
    const { id } = await newArtist(db);
    await db.update(artists).set({ displayName }).where(eq(artists.id, id));
    const state = displayName === 'Bruno' ? 'DECLINED' : 'QUOTED';
    await db.insert(submissions).values({ projectId: project.id, artistId: id, state });
  }
  const client = { clientName: 'Marta', clientEmail, clientPhone: null, submissionId };
  const time = { startsAt: inDays(4, 10), durationMin: 60 };
  await enterAppointment(db, artist, { ...client, ...time, status: 'CONFIRMED' });
  const isBooked = and(eq(outbox.template, 'booked'), eq(outbox.toEmail, clientEmail));
  const [{ data }] = await db.select().from(outbox).where(isBooked);
  const { lines } = TEMPLATES.booked.write(data as TemplateData<'booked'>);
  expect(lines.filter((line) => line.includes('ritirarlo'))).toEqual(named);
});

it.each([
  [
    { artistShows: true, isByDesk: true },
    'nina@public.example',
    'rispondi a questa email: arriva a Nina Ferri',
  ],
  [
    { artistShows: false, isByDesk: true },
    'desk@public.example',
    'rispondi a questa email: arriva ad Ago Nero',
  ],
  [
    { artistShows: false, isByDesk: false },
    null,
    'scrivi a Nina Ferri: le risposte a questa email non arrivano',
  ],
])(
  'lets guests cancel by replying only to a public email address: %j',
  async ({ artistShows, isByDesk }, replyTo, text) => {
    const { userId, id } = await newArtist(db);
    const page = { publicEmail: 'nina@public.example', showPublicEmail: artistShows };
    await db.update(artists).set(page).where(eq(artists.id, id));
    const studio = await newStudio(db, { publicEmail: 'desk@public.example' });
    const appointment = {
      ...{ personId: userId, studioId: studio.id, deskStudioId: isByDesk ? studio.id : null },
      ...{ clientName: 'Leo', clientEmail: `leo@${id}.example` },
      ...{ startsAt: inDays(4, 10), endsAt: inDays(4, 12) },
    };
    await db.transaction(async (tx) => announceAppointment(tx, await addAppointment(tx, appointment)));
    const [mail] = await db.select().from(outbox).where(eq(outbox.toEmail, appointment.clientEmail));
    expect(mail.replyTo).toBe(replyTo);
    const { lines } = TEMPLATES.booked.write(mail.data as TemplateData<'booked'>);
    expect(lines.join()).toContain(text);
  },
);

it('emails a guest in the language in which they asked for the open slot', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  await db.update(artists).set({ published: true });
  const time = { startsAt: isoNow(6 * DAY), durationMin: 60 };
  const { id } = (await browser.post('/studio/open-slots', { ...time, note: null })).json<OpenSlot>();
  const claim = { name: 'Emily', email: 'emily@example.org' };
  const asked = await new Browser(app, { 'accept-language': 'en-GB' }).post(`/walk-ins/${id}/claim`, claim);
  expect(asked.json()).toEqual({ queued: false });
  const appointment = { ...time, status: 'CONFIRMED', clientName: 'Emily', clientEmail: claim.email };
  expect((await browser.post('/studio/calendar/bookings', appointment)).statusCode).toBe(204);
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, claim.email));
  expect(mails).toMatchObject([{ template: 'booked', locale: 'en' }]);
});

it('emails a returning guest in the language of their earlier request', async () => {
  const { browser } = await signUp(app, { intent: 'ARTIST' });
  const clientEmail = 'lea@example.org';
  await newRequest(db, await newArtist(db), { contactLocale: 'fr', contactEmail: clientEmail });
  const time = { startsAt: isoNow(6 * DAY), durationMin: 60, status: 'CONFIRMED' };
  await browser.post('/studio/calendar/bookings', { ...time, clientName: 'Léa', clientEmail });
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, clientEmail));
  expect(mails).toContainEqual(expect.objectContaining({ template: 'booked', locale: 'fr' }));
});

describe('emails about an appointment', () => {
  const letters: Letter[] = [];
  let artist: Awaited<ReturnType<typeof newArtist>>;
  let id: string;

  const leave = async () => {
    const sendLetter = async (letter: Letter) => void letters.push(letter);
    const { webOrigin, sessionSecret: secret } = settings;
    await sendDue({ db, webOrigin, secret, sendLetter, log: app.log }, 'MAIL');
  };
  const moveTo = (day: number, notify = true, durationMin = 120) =>
    moveAppointment(db, artist, id, { startsAt: inDays(day, 10), durationMin, notify });
  const set = (status: 'CONFIRMED' | 'CANCELLED') => setAppointmentStatus(db, artist, id, status);
  /** Keeps the date although the client has asked for another one. */
  const keep = async () => {
    const asked = { rescheduleRequestedAt: isoNow() };
    await db.update(calendarEntries).set(asked).where(eq(calendarEntries.id, id));
    await keepDate(db, artist, id);
  };
  /** Changes the artist's workplace, after `before`. */
  const work = (studioName: string, before?: (tx: Database) => Promise<unknown>) =>
    changeWorkplaces(db, artist, async (tx) => {
      await before?.(tx);
      await relocateHome(tx, artist.userId, { studioName, city: 'Milano' });
    });

  /** Changes the city where the artist is going to be, for an appointment that was made for a journey. */
  const travelTo = (city: string) =>
    changeWorkplaces(db, artist, async (tx) => {
      await tx.update(calendarEntries).set({ journeyId: artist.id }).where(eq(calendarEntries.id, id));
      await tx.update(artists).set({ city }).where(eq(artists.id, artist.id));
    });

  beforeEach(async () => {
    await db.delete(outbox);
    letters.length = 0;
    artist = await newArtist(db);
    const home = { studioName: 'Ago Nero', city: 'Milano' };
    await db.update(artists).set(home).where(eq(artists.id, artist.id));
    const { id: submissionId } = await newRequest(db, artist);
    const time = { startsAt: inDays(4, 10), durationMin: 120 };
    const client = { clientName: 'Marta', clientEmail: 'marta@example.org', clientPhone: null };
    const status = 'PENDING';
    ({ id } = await enterAppointment(db, artist, { ...client, ...time, status, submissionId }));
    await db.delete(outbox).where(eq(outbox.template, 'new-request'));
  });

  const entered = 'Nina Ferri ti ha segnato un appuntamento';
  const confirmed = 'Appuntamento confermato con Nina Ferri';
  const calledOff = 'Nina Ferri ha annullato il tuo appuntamento';
  const moved = 'Nina Ferri ha spostato il tuo appuntamento';
  const resized = 'Nina Ferri ha cambiato la durata del tuo appuntamento';
  const elsewhere = 'Nuovo indirizzo per il tuo appuntamento con Nina Ferri';
  const at = (day: number) => slotWhenText(inDays(day, 10));
  const cases: [string, (() => Promise<unknown>)[], string[], string?][] = [
    ['cancelled before the first email', [() => set('CANCELLED')], []],
    [
      'cancelled',
      [leave, () => moveTo(5), () => set('CANCELLED')],
      [entered, calledOff],
      cancelledText(inDays(4, 10)),
    ],
    ['confirmed', [() => set('CONFIRMED')], [confirmed]],
    ['moved before the first email', [() => moveTo(5)], [entered], at(5)],
    ['moved without notice before the first email', [() => moveTo(5, false)], [entered], at(5)],
    [
      'moved twice',
      [leave, () => moveTo(5), () => moveTo(6)],
      [entered, moved],
      `${at(6)}\n\nPrima era: ${at(4)}`,
    ],
    [
      'moved and confirmed',
      [leave, () => moveTo(5), () => set('CONFIRMED')],
      [entered, confirmed],
      `era: ${at(4)}`,
    ],
    [
      'moved to two other places in a row',
      [leave, () => work('B'), () => work('C')],
      [entered, elsewhere],
      'scritto: Ago Nero',
    ],
    [
      'moved to a place without a name, then to another one',
      [leave, () => work(''), () => work('B')],
      [entered, elsewhere],
      'scritto: Ago Nero',
    ],
    ['moved and moved back', [leave, () => moveTo(5), () => moveTo(4)], [entered]],
    [
      'moved and moved back, after an earlier move',
      [leave, () => moveTo(5), leave, () => moveTo(6), () => moveTo(5)],
      [entered, moved],
    ],
    [
      'moved and moved back, when an email may already have been sent',
      [leave, () => moveTo(5), () => db.update(outbox).set({ attempts: 1 }), () => moveTo(4)],
      [entered, moved],
      at(4),
    ],
    [
      'moved and made longer',
      [leave, () => moveTo(5, true, 180)],
      [entered, moved],
      `${at(5)} – 13:00\n\nPrima era: ${at(4)} – 12:00`,
    ],
    [
      'moved and moved back, but made longer',
      [leave, () => moveTo(5, true, 180), () => moveTo(4, true, 180)],
      [entered, resized],
      `${at(4)} – 13:00\n\nPrima era: ${at(4)} – 12:00`,
    ],
    [
      'made longer, and moved to another place',
      [leave, () => moveTo(4, true, 180), () => work('B')],
      [entered, resized],
      'Cambia anche il luogo: prima era Ago Nero',
    ],
    [
      'kept, but made longer',
      [leave, () => moveTo(4, true, 180), keep],
      [entered, entered],
      `${at(4)} – 13:00\n\nPrima era: ${at(4)} – 12:00`,
    ],
    ['moved to another place and back', [leave, () => work('B'), () => work('Ago Nero')], [entered]],
    ['at a place whose spelling is corrected', [leave, () => work('ago nero.')], [entered]],
    ['without a place for a moment', [leave, () => travelTo('Roma'), () => travelTo('Milano')], [entered]],
    [
      'without a place, then at the same place again',
      [leave, () => travelTo('Roma'), leave, () => travelTo('Milano')],
      [
        entered,
        'Il tuo appuntamento con Nina Ferri è da spostare',
        'L’appuntamento con Nina Ferri resta com’è',
      ],
      'Dove: Ago Nero, Milano',
    ],
    [
      'moved to another time and place',
      [leave, () => moveTo(5), () => work('B')],
      [entered, moved],
      'Dove: B',
    ],
  ];
  it.each(cases)(
    'replace outdated ones that haven’t been sent: %s',
    async (_, steps, subjects, text = '') => {
      for (const step of steps) await step();
      await leave();
      expect(letters.map(({ subject }) => subject)).toEqual(subjects);
      if (subjects.length) expect(letters.at(-1)?.text).toContain(text);
    },
  );

  const news = ['time', 'length', 'place', 'confirmation'] as const;
  const pairs = news.flatMap((one) => news.map((other) => [one, other] as const));
  it.each(pairs.filter(([one, other]) => one !== other))(
    'name everything that has changed since the last one: first the %s, then the %s',
    async (...changed) => {
      let [day, length] = [4, 120];
      const moveHome = (tx: Database) =>
        tx.update(artists).set({ studioName: 'B' }).where(eq(artists.id, artist.id));
      const change = {
        time: () => moveTo((day = 5), true, length),
        length: () => moveTo(day, true, (length = 180)),
        place: () => work('B', moveHome),
        confirmation: () => set('CONFIRMED'),
      };
      const former = { time: `Prima era: ${at(4)}`, length: '– 12:00', place: 'Ago Nero', confirmation: '' };
      await leave();
      for (const each of changed) await change[each]();
      await leave();
      expect(letters).toHaveLength(2);
      for (const each of changed) expect(letters[1].text).toContain(former[each]);
    },
  );

  it.each([
    ['before', false],
    ['during', true],
  ])(
    'tell each client only what is new to them when the artist’s workplace changes, also if they booked %s the change',
    async (_, isMeanwhile) => {
      await leave();
      const ada = {
        clientName: 'Ada',
        clientEmail: 'ada@example.org',
        clientPhone: null,
        submissionId: null,
      };
      const time = { startsAt: inDays(6, 10), durationMin: 60 };
      const book = (tx: Database) => enterAppointment(tx, artist, { ...ada, ...time, status: 'CONFIRMED' });
      if (!isMeanwhile) await book(db);
      letters.length = 0;
      await work('B', isMeanwhile ? book : undefined);
      await leave();
      const told = letters.map(({ to, text }) => [
        to,
        /Prima c’era scritto/.test(text),
        /Dove: B/.test(text),
      ]);
      expect(told.sort()).toEqual([
        ['ada@example.org', false, true],
        ['marta@example.org', true, true],
      ]);
    },
  );

  it('update the event in the client’s calendar, and remove it after a cancellation', async () => {
    const writtenAt = isoNow(-HOUR);
    await db.update(outbox).set({ createdAt: writtenAt });
    await leave();
    await set('CANCELLED');
    await leave();
    const files = letters.map(({ attachments }) => String(attachments?.[0].content));
    const numbers = files.map((file) => Number(/SEQUENCE:(\d+)/.exec(file)?.[1]));
    expect(numbers[0]).toBe(Math.floor(Date.parse(writtenAt) / SECOND));
    expect(numbers[1]).toBeGreaterThan(numbers[0]);
    for (const file of files) expect(file).toContain(`UID:${id}@vellora`);
    expect(files[1]).toMatch(/METHOD:CANCEL[^]*STATUS:CANCELLED/);
    expect(letters[1].attachments?.[0].contentType).toContain('method=CANCEL');
    expect(letters[1].text).toContain('Se è ancora nel tuo calendario, toglilo.');
  });
});
