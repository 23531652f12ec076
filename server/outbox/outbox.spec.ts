import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { eq, sql } from 'drizzle-orm';
import { fastify } from 'fastify';
import { afterEach, describe, expect, it } from 'vitest';
import { outbox, users } from '../database/schema/accounts.ts';
import { openTestDatabase, testSettings } from '../testing.ts';
import { dropWaiting, enqueueMail } from './enqueue.ts';
import { sendDue } from './send-due.ts';
import { mailTransport, type Letter } from './transport.ts';

const { db } = await openTestDatabase();
const settings = testSettings();
const { log } = fastify();
const webOrigin = 'https://vellora.example';
const guest = { email: 'guest@example.org', locale: 'it' } as const;

const sent: Letter[] = [];
const outgoing = {
  db,
  webOrigin,
  secret: settings.sessionSecret,
  log,
  sendLetter: async (letter: Letter) => void sent.push(letter),
};
afterEach(async () => {
  sent.length = 0;
  await db.delete(outbox);
});

const question = { token: 'abc', artist: 'Nina & <Co>', question: 'Quanto è grande?\n"Tanto"?' };

describe('a mail', () => {
  it('goes out once, in the language of its reader, with every value escaped', async () => {
    const mail = { template: 'question', to: { ...guest, locale: 'en' }, data: question } as const;
    await enqueueMail(db, { ...mail, dedupeKey: 'question:1' });
    await enqueueMail(db, { ...mail, dedupeKey: 'question:1' });
    await Promise.all([sendDue(outgoing), sendDue(outgoing)]);
    await sendDue(outgoing);

    expect(sent).toHaveLength(1);
    const [{ to, subject, text, html }] = sent;
    expect({ to, subject }).toEqual({
      to: 'guest@example.org',
      subject: 'Nina & <Co> has a question about your project',
    });
    expect(text).toContain('https://vellora.example/app/progetti/abc?lang=en');
    expect(html).toContain('Nina &amp; &lt;Co&gt; has a question');
    expect(html).toContain('Quanto è grande?<br>&quot;Tanto&quot;?');
    const [row] = await db.select().from(outbox);
    expect(row).toMatchObject({ data: {}, attempts: 1, sentAt: expect.any(String) });
  });

  it('reaches an account by mail and push, unless the account has switched it off', async () => {
    const account = { email: 'ada@example.org', name: 'Ada', locale: 'fr' } as const;
    const [{ id: userId }] = await db.insert(users).values(account).returning();
    const ask = () =>
      enqueueMail(db, { template: 'question', to: { userId }, data: question, dedupeKey: 'q' });
    await ask();
    await ask();
    const rows = await db.select().from(outbox).orderBy(outbox.channel);
    expect(rows).toMatchObject([
      { channel: 'MAIL', toEmail: 'ada@example.org', locale: 'fr' },
      { channel: 'PUSH', userId, locale: 'fr' },
    ]);

    await db.delete(outbox);
    await db.update(users).set({ notificationsOff: ['INFO_REQUESTED'] });
    await ask();
    expect(await db.$count(outbox)).toBe(0);
  });

  it('reaches its reader after those that were written before it', async () => {
    const names = ['Ada', 'Bea', 'Cleo', 'Dora', 'Emma'];
    for (const [minute, artist] of names.entries()) {
      await enqueueMail(db, { template: 'question', to: guest, data: { ...question, artist } });
      const createdAt = new Date(Date.now() - minute * 60_000).toISOString();
      await db
        .update(outbox)
        .set({ createdAt })
        .where(sql`${outbox.data} ->> 'artist' = ${artist}`);
    }
    await sendDue(outgoing);
    expect(sent.map(({ subject }) => subject?.split(' ')[0])).toEqual(names.toReversed());
  });

  it('is tried five times, further and further apart, then given up', async () => {
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    const failing = { ...outgoing, sendLetter: () => Promise.reject(new Error('no route')) };
    const pauses: number[] = [];
    for (let attempt = 1; attempt <= 6; attempt++) {
      await sendDue(failing);
      await sendDue(failing);
      const minutes = sql<number>`round(extract(epoch FROM ${outbox.sendAfter} - now()) / 60)::int`;
      const [row] = await db.select({ minutes, attempts: outbox.attempts }).from(outbox);
      if (row.attempts === attempt) pauses.push(row.minutes);
      await db.update(outbox).set({ sendAfter: sql`now()` });
    }
    expect(pauses).toEqual([1, 5, 30, 120, 0]);
    const [row] = await db.select().from(outbox);
    expect(row).toMatchObject({
      lastError: 'no route',
      data: {},
      sentAt: null,
      droppedAt: expect.any(String),
    });
  });

  it('waits for its time and is dropped when its cause is undone', async () => {
    const sendAfter = new Date(Date.now() + 15_000).toISOString();
    const later = { template: 'question', to: guest, data: question, sendAfter } as const;
    await enqueueMail(db, { ...later, cause: 'decline:1' });
    await enqueueMail(db, { ...later, cause: 'decline:2' });
    await sendDue(outgoing);
    expect(sent).toEqual([]);

    await dropWaiting(db, 'decline:1');
    await db.update(outbox).set({ sendAfter: sql`now()` });
    await sendDue(outgoing);
    expect(sent).toHaveLength(1);
    expect(await db.$count(outbox, eq(outbox.cause, 'decline:1'))).toBe(1);
  });
});

describe('without a mail server', () => {
  it('a mail becomes a file that a mail program opens', async () => {
    const sendLetter = mailTransport(settings, log);
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    await sendDue({ ...outgoing, sendLetter });
    const folder = join(settings.dataDir, 'mail');
    const [file] = readdirSync(folder);
    const message = readFileSync(join(folder, file), 'utf8');
    expect(message).toMatch(/^From: Vellora <ciao@vellora\.local>\r?\nTo: guest@example\.org\r?\n/);
    expect(message).toContain('Subject: Scegli una nuova password');
  });
});
