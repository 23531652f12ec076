import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyBaseLogger } from 'fastify';
import { createTransport, type SendMailOptions } from 'nodemailer';
import { fromNow, MINUTE, SECOND } from '../base/clock.ts';
import type { Settings } from '../base/settings.ts';

export interface Letter extends SendMailOptions {
  /** The same on every try, so that a mail server can tell a repetition. */
  readonly messageId: string;
  readonly text: string;
}

/** The mail server can't be reached, or doesn't let us in: no letter is to blame. */
export class ServerAway extends Error {}

/** Nobody gets letters at this address. */
export class AddressRefused extends Error {}

/** For good, says the server. It says so as well when it has taken enough from us for today. */
export class LetterRefused extends Error {}

/** Some look through a whole letter before they take it. Whoever doesn't wait as long sends it twice. */
export const LONGEST_ANSWER = 10 * MINUTE;

/** Nobody listens in between, and a mail server that comes with the system has signed its certificate itself. */
const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]'];

export type SendLetter = (letter: Letter) => Promise<void>;

/** Through the mail server of the settings. Without one each letter becomes a file. */
export function mailTransport(settings: Settings, log: FastifyBaseLogger): SendLetter {
  const { smtpUrl, mailFrom: from, dataDir, databaseUrl } = settings;
  if (smtpUrl) {
    const timeouts = {
      connectionTimeout: 10 * SECOND,
      greetingTimeout: 10 * SECOND,
      socketTimeout: LONGEST_ANSWER,
    };
    const tls = THIS_MACHINE.includes(new URL(smtpUrl).hostname) ? { rejectUnauthorized: false } : {};
    const server = createTransport({ url: smtpUrl, ...timeouts, tls });
    return async (letter) => {
      try {
        await server.sendMail({ from, ...letter });
      } catch (error) {
        if (isRefused(error, 'RCPT TO', OF_ADDRESS)) throw new AddressRefused(error.message);
        if (isRefused(error, 'RCPT TO', /^5/) || isRefused(error, 'DATA', /^5/)) {
          throw new LetterRefused(error.message);
        }
        // Whatever went wrong, it is the letter's own trouble only if the server would take another one.
        await server.verify().catch(({ message }) => {
          throw new ServerAway(message);
        });
        throw error;
      }
    };
  }

  const writer = createTransport({ streamTransport: true, buffer: true });
  const folder = join(dataDir, 'mail');
  return async (letter) => {
    const { message } = await writer.sendMail({ from, ...letter });
    const time = fromNow().replace(/[:.]/g, '-');
    const file = `${time}-${letter.messageId.slice(1, 9)}.eml`;
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, file), message, { mode: 0o600 });
    // A copy of the real database, opened for a trial, has the names and private links of real people in its mails.
    const told = databaseUrl
      ? file
      : `"${letter.subject}" for ${letter.to}: ${letter.text.match(/https?:\S+/)?.[0]}`;
    log.info(`Mail ${told}`);
  };
}

/** Only these codes speak of the address itself. */
const OF_ADDRESS = /^5\d\d[ -]5\.1\.([1236]|10)\b/;

function isRefused(error: unknown, command: string, answer: RegExp): error is Error {
  if (!(error instanceof Error && 'response' in error && 'command' in error)) return false;
  return error.command === command && answer.test(String(error.response));
}
