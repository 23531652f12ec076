import { randomUUID } from 'node:crypto';
import { and, eq, inArray, isNull } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import { isoNow, MINUTE } from '../../base/clock.ts';
import { outbox } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions, threadItems } from '../../database/schema/projects.ts';
import {
  askToMove,
  moveAppointment,
  setAppointmentStatus,
} from '../../submissions/appointments/appointments.ts';
import { denyDeposit, noteDeposit } from '../../submissions/appointments/received-deposits.ts';
import { declineRequests, reopenRequest } from '../../submissions/lifecycle/declining.ts';
import { removeRequests } from '../../submissions/lifecycle/removing.ts';
import { whereRequest } from '../../submissions/locked-submission.ts';
import { requestChange } from '../../submissions/proposals/client-responses.ts';
import { propose } from '../../submissions/proposals/proposals.ts';
import { ask } from '../../submissions/proposals/questions.ts';
import { addToThread } from '../../submissions/thread-items.ts';
import { countUnread } from '../../submissions/views/unread.ts';
import { openTestDatabase } from '../../testing.ts';
import { agreeOn, inDays, newArtist, newRequest } from '../../testing/submissions.ts';
import { mailTime, postMessage, readThread, type Side } from './threads.ts';

describe('a mail about new messages', () => {
  it.each([
    ['the first message', [0], 0],
    ['a message seconds after another', [0, 0.1], 0],
    ['a message soon after the first mail', [0, 2, 9], 10],
    ['a message soon after the second mail', [0, 2, 11], 20],
    ['a message long after the last mail', [0, 2, 25], 25],
  ])('goes out for %s: %s', (_case, minutes, expected) => {
    expect(mailTime(minutes.map((minute) => minute * MINUTE))).toBe(expected * MINUTE);
  });

  it('goes to the other side, with all messages that haven’t been emailed, read or responded to', async () => {
    const { db } = await openTestDatabase();
    const artist = await newArtist(db);
    const request = await newRequest(db, artist);
    await agreeOn(db, artist, request, inDays(3, 10));
    const [{ id }] = await db.select().from(calendarEntries);
    const write = (side: Side, text: string) =>
      postMessage(db, request.where, side, { text, clientMessageId: text, attachments: [] });
    /** The texts of the unsent emails, except for those that wait longer than a minute. */
    const waiting = async () => {
      const isMail = and(eq(outbox.channel, 'MAIL'), inArray(outbox.template, ['message', 'client-message']));
      const mails = await db
        .select()
        .from(outbox)
        .where(and(isMail, isNull(outbox.droppedAt)));
      return mails.map(({ data, sendAfter }) => (sendAfter < isoNow(MINUTE) ? data['text'] : 'later'));
    };

    await write('ARTIST', 'Ciao');
    await write('ARTIST', 'Lo studio è chiuso');
    expect(await waiting()).toEqual(['Ciao\n\nLo studio è chiuso']);
    await readThread(db, request.where, 'ARTIST');
    await write('ARTIST', 'Ci vediamo in via Roma');
    expect(await waiting()).toEqual(['Ciao\n\nLo studio è chiuso\n\nCi vediamo in via Roma']);
    await readThread(db, request.where, 'CLIENT');
    expect(await waiting()).toEqual([]);

    // The client's wish for another day has an email of its own.
    await askToMove(db, id, 'Meglio mercoledì');
    await write('CLIENT', 'O giovedì');
    expect(await waiting()).toEqual(['O giovedì']);
    // The mail server was down. The email keeps its time.
    await db.update(threadItems).set({ createdAt: isoNow(-MINUTE) });
    await write('CLIENT', 'O sabato');
    expect(await waiting()).toEqual(['O giovedì\n\nO sabato']);
    // The email is being sent, so nothing can be added to it.
    await db.update(outbox).set({ attempts: 1, sendAfter: isoNow(MINUTE / 2) });
    await write('CLIENT', 'O venerdì');
    expect(await waiting()).toEqual(['O giovedì\n\nO sabato', 'later']);
    await db.update(outbox).set({ sentAt: isoNow() }).where(eq(outbox.attempts, 1));
    // The artist responds without a message.
    await moveAppointment(db, artist, id, { startsAt: inDays(5, 10), durationMin: 120, notify: true });
    await write('CLIENT', 'Grazie');
    expect(await waiting()).toEqual(['O giovedì\n\nO sabato', 'O venerdì\n\nGrazie']);
  });

  it('is dropped if the other side reads the message first', async () => {
    const { db } = await openTestDatabase();
    const artist = await newArtist(db);
    const { id } = await newRequest(db, artist);
    const where = whereRequest(artist.id, id);
    await postMessage(db, where, 'ARTIST', { text: 'Ciao', clientMessageId: 'a', attachments: [] });
    const [written] = await db.select().from(outbox).where(eq(outbox.template, 'message'));
    expect(written.sendAfter > isoNow()).toBe(true);
    const isDropped = async () =>
      (await db.select().from(outbox).where(eq(outbox.template, 'message')))[0].droppedAt !== null;
    // A page that was left open doesn't mark the message as read.
    await readThread(db, where, 'CLIENT', { unattended: true });
    expect(await isDropped()).toBe(false);
    await readThread(db, where, 'CLIENT');
    expect(await isDropped()).toBe(true);
  });

  it('replaces the mail that the client wants another proposal', async () => {
    const { db } = await openTestDatabase();
    const artist = await newArtist(db);
    const { id, where } = await newRequest(db, artist);
    const slots = [{ startsAt: inDays(3, 10), durationMin: 120 }];
    await propose(db, artist, id, { priceCents: 20_000, estimatedHours: 2, sessions: 1, slots });
    await db.delete(outbox);
    await requestChange(db, where);
    const waiting = async () => {
      const mails = await db
        .select()
        .from(outbox)
        .where(and(eq(outbox.channel, 'MAIL'), isNull(outbox.droppedAt)));
      return mails.map(({ template, sendAfter }) => [template, sendAfter > isoNow(MINUTE)]);
    };
    expect(await waiting()).toEqual([['client-reply', true]]);
    // An undone refusal leaves the mail as it was.
    await declineRequests(db, artist, [id], { reason: 'BOOKS_FULL', suggestAlternatives: false });
    await reopenRequest(db, artist, id);
    expect(await waiting()).toEqual([['client-reply', true]]);
    await postMessage(db, where, 'CLIENT', { text: 'Più piccolo', clientMessageId: 'm', attachments: [] });
    expect(await waiting()).toEqual([['client-message', false]]);
  });
});

it('a client’s message puts the request back on the artist’s list if it was removed', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db);
  const request = await newRequest(db, artist);
  await db.update(submissions).set({ removedAt: isoNow() });
  await postMessage(db, request.where, 'CLIENT', { text: 'Ciao', clientMessageId: 'm', attachments: [] });
  expect(await db.select().from(submissions)).toMatchObject([{ removedAt: null }]);
});

it('a client’s messages after a question are stored as its answer', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db);
  const { id } = await newRequest(db, artist);
  const where = whereRequest(artist.id, id);
  const write = (text: string) =>
    postMessage(db, where, 'CLIENT', { text, clientMessageId: text, attachments: [] });
  const stored = () =>
    db
      .select({ stage: submissions.state, answer: submissions.answerText })
      .from(submissions)
      .where(eq(submissions.id, id));
  await write('Buongiorno');
  await ask(db, artist, id, { question: 'Hai una cicatrice?', preset: 'CUSTOM' });
  for (const text of ['Ciao!', 'Sì, piccola']) await write(text);
  const complete = [{ stage: 'NEW', answer: 'Ciao!\nSì, piccola' }];
  expect(await stored()).toEqual(complete);
  await readThread(db, where, 'ARTIST');
  await write('A presto');
  expect(await stored()).toEqual(complete);
  const mails = await db
    .select({ template: outbox.template })
    .from(outbox)
    .where(and(eq(outbox.userId, artist.userId), eq(outbox.channel, 'MAIL')))
    .orderBy(outbox.createdAt);
  expect(mails.map(({ template }) => template)).toEqual([
    ...['new-request', 'client-message', 'client-reply', 'client-message', 'client-message'],
  ]);
});

it('a conversation stays open while the artist may have the client’s deposit, however the request ended', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db, { depositCents: 5000 });
  const request = await newRequest(db, artist);
  const where = whereRequest(artist.id, request.id);
  const write = (side: Side) =>
    postMessage(db, where, side, { text: 'La caparra?', clientMessageId: randomUUID(), attachments: [] });
  const isClosed = async () => (await readThread(db, where, 'CLIENT')).closed;
  await agreeOn(db, artist, request, inDays(5, 10));
  const [{ id }] = await db
    .select()
    .from(calendarEntries)
    .where(eq(calendarEntries.submissionId, request.id));
  await setAppointmentStatus(db, artist, id, 'CANCELLED');
  await declineRequests(db, artist, [request.id], { reason: 'BOOKS_FULL', suggestAlternatives: false });
  // The client may have paid before the artist declined.
  await Promise.all([write('CLIENT'), write('ARTIST')]);
  await denyDeposit(db, where);
  expect(await isClosed()).toBe(true);
  // If the artist confirms that they have the deposit, the client can't deny it any more.
  await noteDeposit(db, artist, request.id, true);
  await expect(denyDeposit(db, where)).rejects.toMatchObject({ code: 'STATE_CHANGED' });
  expect(await isClosed()).toBe(false);
  expect(await removeRequests(db, artist, [request.id], true)).toEqual([request.id]);

  await noteDeposit(db, artist, request.id, false);
  expect(await isClosed()).toBe(true);
  await expect(write('CLIENT')).rejects.toMatchObject({ code: 'CONVERSATION_CLOSED' });
  expect(await removeRequests(db, artist, [request.id], true)).toEqual([]);
});

it('a conversation shows the artist that the client has deleted their account', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db);
  const { id, project } = await newRequest(db, artist);
  const read = () => readThread(db, whereRequest(artist.id, id), 'ARTIST');
  expect(await read()).toMatchObject({ closed: false, readerGone: false });
  await db.update(projects).set({ ownerId: null, contactEmail: null }).where(eq(projects.id, project.id));
  expect(await read()).toMatchObject({ closed: true, readerGone: true });
});

it('a conversation keeps each new note of a proposal, without notifying the client twice', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db);
  const { id } = await newRequest(db, artist);
  const where = whereRequest(artist.id, id);
  const offer = (day: number, note: string) => {
    const slots = [{ startsAt: inDays(day, 10), durationMin: 120 }];
    return propose(db, artist, id, { priceCents: 9000, estimatedHours: 2, sessions: 1, slots, note });
  };
  await offer(3, 'Porto due bozzetti');
  await offer(4, 'Porto due bozzetti');
  await offer(5, 'Porto tre bozzetti');
  const unread = await countUnread(db, 'CLIENT', where);
  expect([unread.size, await db.$count(outbox, eq(outbox.template, 'message'))]).toEqual([0, 0]);
  const { items } = await readThread(db, where, 'CLIENT');
  expect(items.slice(1).map(({ kind, text }) => [kind, text])).toEqual([
    ['PROPOSAL_SENT', 'Porto due bozzetti'],
    ['PROPOSAL_SENT', null],
    ['PROPOSAL_SENT', 'Porto tre bozzetti'],
  ]);
});

it('a conversation hides notes between artists from the client', async () => {
  const { db } = await openTestDatabase();
  const artist = await newArtist(db);
  const { id } = await newRequest(db, artist);
  await addToThread(db, id, { side: 'ARTIST', kind: 'PASSED', text: 'Paga sempre tardi', data: {} });
  const lastText = async (side: Side) =>
    (await readThread(db, whereRequest(artist.id, id), side)).items.at(-1)?.text;
  expect([await lastText('CLIENT'), await lastText('ARTIST')]).toEqual([null, 'Paga sempre tardi']);
});
