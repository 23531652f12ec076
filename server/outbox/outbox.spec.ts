import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { and, eq, isNull, ne, sql } from 'drizzle-orm';
import { fastify } from 'fastify';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DAY, HOUR, isoNow, MINUTE } from '../base/clock.ts';
import { outbox, users } from '../database/schema/accounts.ts';
import { openTestDatabase, testSettings } from '../testing.ts';
import { cancelQueued, enqueueMail, enqueueMails } from './enqueue.ts';
import { sendDue, type Outgoing } from './send-due.ts';
import { MailServerDown, mailTransport, type Letter } from './transport.ts';

const { db } = await openTestDatabase();
const settings = testSettings();
const { log } = fastify();
const webOrigin = 'https://vellora.example';
const guest = { email: 'guest@example.org', locale: 'it' } as const;

const sent: Letter[] = [];
const outgoing: Outgoing = {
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

describe('an email', () => {
  it('is sent once, in the recipient’s language, with every value escaped', async () => {
    const mail = { template: 'question', to: { ...guest, locale: 'en' }, data: question } as const;
    await enqueueMail(db, { ...mail, replyTo: 'nina@example.org', dedupeKey: 'question:1' });
    await enqueueMail(db, { ...mail, dedupeKey: 'question:1' });
    await Promise.all([sendDue(outgoing), sendDue(outgoing)]);
    await sendDue(outgoing);

    expect(sent).toHaveLength(1);
    const [{ to, subject, headers, text, html }] = sent;
    expect({ to, subject, headers }).toEqual({
      to: 'guest@example.org',
      subject: 'Nina & <Co> has a question about your project',
      headers: { 'Auto-Submitted': 'auto-generated' },
    });
    expect(text).toContain('https://vellora.example/app/progetti/abc?lang=en');
    expect(html).toContain('Nina &amp; &lt;Co&gt; has a question');
    expect(html).toContain('Quanto è grande?<br>&quot;Tanto&quot;?');
    // An inbox shows the beginning of each email next to its subject.
    const page = String(html).split('<body')[1];
    expect(page.replace(/^[^>]*>|<[^>]+>/g, '').trim()).toMatch(/^Quanto è grande\?/);
    const [row] = await db.select().from(outbox);
    expect(row).toMatchObject({ data: {}, replyTo: null, attempts: 1, sentAt: expect.any(String) });
  });

  it('reaches an account by email and push notification, unless the user has switched it off', async () => {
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

  it('isn’t sent beyond a daily limit to an account with an unverified email address', async () => {
    const account = { email: 'mia@example.org', name: 'Mia' };
    const [{ id: userId }] = await db.insert(users).values(account).returning();
    const written = { userId, toEmail: account.email, channel: 'MAIL', template: 'question' } as const;
    // Dropped emails don't count.
    await db
      .insert(outbox)
      .values(Array.from({ length: 99 }, (_, n) => ({ ...written, droppedAt: n ? null : isoNow() })));
    const ask = async (times: number) => {
      const mail = { template: 'question', to: { userId }, data: question } as const;
      await enqueueMails(db, Array(times).fill(mail));
      const sent = isNull(outbox.droppedAt);
      return [await db.$count(outbox, and(eq(outbox.channel, 'MAIL'), sent)), await db.$count(outbox, sent)];
    };
    expect([await ask(3), await ask(1)]).toEqual([
      [100, 103],
      [100, 104],
    ]);
    await db.update(users).set({ emailProvenAt: sql`now()` });
    expect(await ask(1)).toEqual([101, 106]);
  });

  it('is sent after older emails to the same recipient', async () => {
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

  it('waits until `sendAfter`, and is dropped when its cause is undone', async () => {
    const sendAfter = new Date(Date.now() + 15_000).toISOString();
    const later = { template: 'question', to: guest, data: question, sendAfter } as const;
    await enqueueMail(db, { ...later, cause: 'decline:1' });
    await enqueueMail(db, { ...later, cause: 'decline:2' });
    await sendDue(outgoing);
    expect(sent).toEqual([]);

    await cancelQueued(db, 'decline:1');
    await db.update(outbox).set({ sendAfter: sql`now()` });
    await sendDue(outgoing);
    expect(sent).toHaveLength(1);
    expect(await db.$count(outbox, eq(outbox.cause, 'decline:1'))).toBe(1);
  });
});

/** Starts a fake mail server. `refuse` gets each line that it receives, and can return an error response. */
async function openMailServer(refuse: (line: string) => string | undefined = () => undefined, port = 0) {
  const received: string[] = [];
  const server = createServer((socket) => {
    let letter: string | null = null;
    const answer = (line: string) => {
      if (letter !== null && line !== '.') return void (letter += `${line}\n`);
      const [word] = line.split(' ');
      const usual = { EHLO: '250-here\r\n250 AUTH PLAIN', AUTH: '235 welcome', DATA: '354 go on' }[word];
      const refusal = refuse(line);
      if (letter !== null) received.push(letter);
      letter = word === 'DATA' && !refusal ? '' : null;
      socket.write(`${refusal ?? usual ?? '250 fine'}\r\n`);
      if (word === 'QUIT') socket.end();
    };
    socket.write('220 here\r\n');
    socket.on('error', () => undefined);
    createInterface(socket).on('line', answer);
  }).listen(port, '127.0.0.1');
  await once(server, 'listening');
  const { port: chosen } = server.address() as AddressInfo;
  const smtpUrl = `smtp://us:secret@127.0.0.1:${chosen}`;
  const close = async () => {
    server.close();
    await once(server, 'close');
  };
  return { received, port: chosen, sendLetter: mailTransport({ ...settings, smtpUrl }, log), close };
}

describe('a mail server', () => {
  const write = (email: string, token = 'abc') =>
    enqueueMail(db, { template: 'project-sent', to: { email, locale: 'it' }, data: { token } });
  const stored = () => db.select().from(outbox).orderBy(outbox.toEmail, outbox.template);
  const later = (time: number) => vi.setSystemTime(Date.now() + time);
  beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
  afterEach(() => void vi.useRealTimers().restoreAllMocks());

  it('that refuses everybody’s emails is logged once an hour, until it accepts one', async () => {
    const fatal = vi.spyOn(log, 'fatal').mockReturnValue();
    let refuses = true;
    const sendLetter = async () => {
      if (refuses) throw new Error('550 Unknown sender');
    };
    const refused = { ...outgoing, sendLetter };
    for (let hour = 0; hour < 3; later(HOUR), hour++) {
      for (let reader = 0; reader < 8; reader++) await write(`${hour}-${reader}@example.org`);
      await sendDue(refused);
      expect(fatal).toHaveBeenCalledTimes(hour + 1);
    }
    expect(fatal).toHaveBeenCalledWith('INCIDENT: The mail server refuses all mails (550 Unknown sender)');
    refuses = false;
    await write('taken@example.org');
    await sendDue(refused);
    refuses = true;
    await write('again@example.org');
    await sendDue(refused);
    expect(fatal).toHaveBeenCalledTimes(3);

    // The server accepts some emails every minute.
    for (let minute = 0; minute < 3; later(MINUTE), minute++) {
      refuses = false;
      await write(`taken-${minute}@example.org`);
      await sendDue(refused);
      refuses = true;
      for (let reader = 0; reader < 8; reader++) await write(`late-${minute}-${reader}@example.org`);
      await sendDue(refused);
    }
    expect(fatal).toHaveBeenCalledTimes(4);
  });

  it('that is down for days loses no email, and is contacted less and less often', async () => {
    const server = await openMailServer();
    await server.close();
    const waiting = { ...outgoing, sendLetter: server.sendLetter };
    await write('first@example.org');
    const pauses: number[] = [];
    const fatal = vi.spyOn(log, 'fatal');
    for (let day = 0; day < 3; later(DAY), day++) {
      await sendDue(waiting);
      pauses.push(Math.round(((waiting.away?.until ?? 0) - Date.now()) / MINUTE));
      await write(`day${day}@example.org`);
      // The server isn't contacted again before the pause is over.
      await sendDue(waiting);
    }
    expect(pauses).toEqual([1, 5, 15]);
    expect(fatal.mock.calls).toEqual([[expect.stringMatching(/^INCIDENT: The mail server is unavailable/)]]);

    const back = await openMailServer(undefined, server.port);
    const info = vi.spyOn(log, 'info');
    await sendDue(waiting);
    expect(info.mock.calls).toEqual([['The mail server accepts mails again']]);
    const readers = back.received.map((letter) => letter.match(/^To: (.*)@/m)?.[1]);
    expect(readers.sort()).toEqual(['day0', 'day1', 'day2', 'first']);
    await back.close();
  });

  it('that was down is contacted again soon, even if the clock is set back', async () => {
    const sendLetter = vi
      .fn()
      .mockRejectedValueOnce(new MailServerDown('421 later'))
      .mockResolvedValue(undefined);
    const waiting = { ...outgoing, sendLetter };
    await write('ada@example.org');
    await sendDue(waiting);
    later(-2 * HOUR);
    await write('bea@example.org');
    await sendDue(waiting);
    expect(sendLetter.mock.calls.map(([{ to }]) => to)).toContain('bea@example.org');
  });

  it('that refuses our login keeps all emails waiting, too', async () => {
    const server = await openMailServer((line) => (line.startsWith('AUTH') ? '535 5.7.8 who?' : undefined));
    for (const name of ['ada', 'bea']) await write(`${name}@example.org`);
    const error = vi.spyOn(log, 'error');
    await sendDue({ ...outgoing, sendLetter: server.sendLetter });
    expect(error.mock.calls).toEqual([[expect.stringContaining('535 5.7.8 who?')]]);
    const waiting = { attempts: 0, droppedAt: null, data: { token: 'abc' } };
    expect(await stored()).toMatchObject([waiting, waiting]);
    await server.close();
  });

  it('that rejects an email address stops only that email, whose content is kept', async () => {
    const answers = {
      ada: '550 5.1.1 <ada@example.org> isn’t here',
      bea: '450 busy',
      cleo: '554 5.7.1 no relaying',
    };
    const server = await openMailServer((line) => {
      const [, name = ''] = line.match(/^RCPT TO:<(.*)@/) ?? [];
      return Object.entries(answers).find(([each]) => each === name)?.[1];
    });
    const error = vi.spyOn(log, 'error');
    for (const name of ['ada', 'bea', 'cleo', 'dora']) await write(`${name}@example.org`);
    await sendDue({ ...outgoing, sendLetter: server.sendLetter });
    const waiting = { attempts: 1, sentAt: null, droppedAt: null, data: { token: 'abc' } };
    expect(await stored()).toMatchObject([
      { toEmail: 'ada@example.org', droppedAt: expect.any(String), data: { token: 'abc' } },
      { toEmail: 'bea@example.org', ...waiting },
      { toEmail: 'cleo@example.org', ...waiting },
      { toEmail: 'dora@example.org', sentAt: expect.any(String), data: {} },
    ]);
    // The log contains the id of the email, but not its recipient.
    expect(error.mock.calls).toEqual([
      [expect.stringMatching(/^project-sent [\w-]+ given up: [^@]+ 5\.1\.1 [^@]+$/)],
    ]);
    await server.close();
  });

  it.each(['RCPT', '.'])('that reports a daily limit in response to %s loses no email', async (word) => {
    const server = await openMailServer((line) =>
      line.startsWith(word) ? '550 5.4.5 Daily sending limit exceeded' : undefined,
    );
    await write('ada@example.org');
    let waited = 0;
    for (let tries = 0; tries < 60; tries++) {
      await sendDue({ ...outgoing, sendLetter: server.sendLetter });
      const [{ sendAfter }] = await stored();
      waited += Date.parse(sendAfter) - Date.now();
      await db.update(outbox).set({ sendAfter: sql`now()` });
    }
    expect(waited).toBeGreaterThan(DAY);
    const waiting = { sentAt: null, droppedAt: null, data: { token: 'abc' } };
    expect(await stored()).toMatchObject([waiting]);

    // The server accepts other emails again, but not this one.
    later(MINUTE);
    await write('bea@example.org');
    const ofBea = eq(outbox.toEmail, 'bea@example.org');
    await db
      .update(outbox)
      .set({ sentAt: sql`now()` })
      .where(ofBea);
    await sendDue({ ...outgoing, sendLetter: server.sendLetter });
    const [given] = await db.select().from(outbox).where(ne(outbox.toEmail, 'bea@example.org'));
    expect(given).toMatchObject({ droppedAt: expect.any(String), data: { token: 'abc' } });
    await server.close();
  });

  it('that needs minutes for an email gets it once, and other emails meanwhile', async () => {
    const arrived: unknown[] = [];
    const confirmed = Promise.withResolvers<void>();
    const sendLetter = async ({ to }: Letter) => {
      if (to === 'slow@example.org') await confirmed.promise;
      arrived.push(to);
    };
    await write('slow@example.org');
    for (let count = 0; count < 12; count++) await write(`${count}@example.org`);
    const sending = sendDue({ ...outgoing, sendLetter });
    await vi.waitFor(() => expect(arrived).toHaveLength(12));
    const [{ sendAfter }] = await db.select().from(outbox).where(isNull(outbox.sentAt));
    expect(Date.parse(sendAfter) - Date.now()).toBeGreaterThan(10 * MINUTE);
    confirmed.resolve();
    await sending;
    expect(arrived.at(-1)).toBe('slow@example.org');
  });

  it('that has accepted an email doesn’t get it again if the database restarts at that moment', async () => {
    const away = { set: () => ({ where: () => Promise.reject(new Error('starting up')) }) };
    const sendLetter = async () => void vi.spyOn(db, 'update').mockReturnValueOnce(away as never);
    await write('ada@example.org');
    await sendDue({ ...outgoing, sendLetter });
    expect(await stored()).toMatchObject([{ sentAt: expect.any(String), lastError: null }]);
  });

  it('that accepts an email only on a retry gets each recipient’s emails in order, but none is delayed for long', async () => {
    const server = await openMailServer();
    const refused = ['first'];
    const sendLetter = async (letter: Letter) => {
      if (refused.some((token) => letter.text.includes(token))) throw new Error('451 later');
      await server.sendLetter(letter);
    };
    const arrived = async () => {
      await sendDue({ ...outgoing, sendLetter });
      return server.received.map((letter) => letter.match(/progetti\/(\w+)/)?.[1]);
    };
    const tryAgain = () => db.update(outbox).set({ sendAfter: sql`now()` });
    const writeBoth = async (one: string, other: string) => {
      await write('ada@example.org', one);
      await db.update(outbox).set({ createdAt: sql`${outbox.createdAt} - interval '1 second'` });
      await write('ada@example.org', other);
    };
    await writeBoth('first', 'second');
    await write('bea@example.org', 'other');
    expect(await arrived()).toEqual(['other']);
    refused.pop();
    await tryAgain();
    expect(await arrived()).toEqual(['other', 'first', 'second']);

    refused.push('third');
    await writeBoth('third', 'fourth');
    for (let count = 1; count <= 2; count++) {
      expect(await arrived()).not.toContain('fourth');
      await tryAgain();
    }
    expect(await arrived()).toContain('fourth');

    // The server accepts the email by now, so it is sent before newer ones instead of waiting for its next
    // retry.
    refused.pop();
    await write('ada@example.org', 'fifth');
    expect((await arrived()).slice(-2)).toEqual(['third', 'fifth']);
    await server.close();
  });

  it('gets no email that has become outdated while it waited', async () => {
    const startsAt = isoNow(DAY);
    const names = { id: 'a', artist: 'Nina', place: null, path: '/' };
    const appointment = { ...names, startsAt, endsAt: startsAt, confirmed: true };
    await enqueueMail(db, { template: 'appointment-reminder', to: guest, data: appointment });
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    await enqueueMail(db, { template: 'question', to: guest, data: question });
    const past = { ...appointment, startsAt: isoNow(-HOUR) };
    await enqueueMail(db, { template: 'booked', to: guest, data: past });
    later(2 * DAY);
    await sendDue(outgoing);
    expect(sent.map(({ subject }) => subject).sort()).toEqual([
      'Appuntamento confermato con Nina',
      'Nina & <Co> ha una domanda sul tuo progetto',
    ]);
    const dropped = (await stored()).filter(({ droppedAt }) => droppedAt);
    expect(dropped).toMatchObject([
      { template: 'appointment-reminder', data: {} },
      { template: 'reset', data: {} },
    ]);
  });
});

describe('without a mail server', () => {
  it('an email is written to a file that email clients can open', async () => {
    const info = vi.spyOn(log, 'info');
    const sendLetter = mailTransport(settings, log);
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    await sendDue({ ...outgoing, sendLetter });
    const folder = join(settings.dataDir, 'mail');
    const [file] = readdirSync(folder);
    const message = readFileSync(join(folder, file), 'utf8');
    expect(message).toMatch(/^From: Vellora <ciao@vellora\.local>\r?\nTo: guest@example\.org\r?\n/m);
    expect(message).toContain('Subject: Scegli una nuova password');
    expect(info.mock.lastCall).toEqual([expect.stringContaining('?token=secret')]);

    // A copy of the production database contains emails to real people.
    const databaseUrl = 'postgres://localhost/vellora';
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    await sendDue({ ...outgoing, sendLetter: mailTransport({ ...settings, databaseUrl }, log) });
    const added = readdirSync(folder).find((each) => each !== file);
    expect(info.mock.lastCall).toEqual([`Mail ${added}`]);
  });

  it('the log contains nothing from emails to real people', async () => {
    const info = vi.spyOn(log, 'info');
    const sendLetter = mailTransport({ ...settings, databaseUrl: 'postgres://localhost/copy' }, log);
    await enqueueMail(db, { template: 'reset', to: guest, data: { token: 'secret' } });
    await sendDue({ ...outgoing, sendLetter });
    expect(info.mock.calls).toEqual([[expect.stringMatching(/^Mail [\dTZ-]+\w{8}\.eml$/)]]);
  });
});
