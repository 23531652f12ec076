import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyBaseLogger } from 'fastify';
import { createTransport, type SendMailOptions } from 'nodemailer';
import { isoNow, MINUTE, SECOND } from '../base/clock.ts';
import type { Settings } from '../base/settings.ts';

export interface Letter extends SendMailOptions {
  /** Stable across retries, so that a mail server can recognise a duplicate. */
  readonly messageId: string;
  readonly text: string;
}

/** The mail server can't be reached, or refuses our login. The email isn't the cause. */
export class MailServerDown extends Error {}

/** The email address doesn't exist. */
export class AddressRefused extends Error {}

/** The server refuses the email for good. It may also say so when we have hit its daily limit. */
export class LetterRefused extends Error {}

/**
 * Timeout for a response. Some servers scan a whole email before they accept it, and giving up earlier would
 * send it twice.
 */
export const SMTP_TIMEOUT = 10 * MINUTE;

/**
 * Hosts whose certificate isn't checked. Nobody can intercept the connection, and a mail server that comes
 * with the system uses a self-signed certificate.
 */
const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]'];

export type SendLetter = (letter: Letter) => Promise<void>;

/** Sends emails through the configured mail server. If there is none, writes each email to a file. */
export function mailTransport(settings: Settings, log: FastifyBaseLogger): SendLetter {
  const { smtpUrl, mailFrom: from, dataDir, databaseUrl } = settings;
  if (smtpUrl) {
    const timeouts = {
      connectionTimeout: 10 * SECOND,
      greetingTimeout: 10 * SECOND,
      socketTimeout: SMTP_TIMEOUT,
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
        // If the server can't be reached or refuses our login, the email isn't the cause.
        await server.verify().catch(({ message }) => {
          throw new MailServerDown(message);
        });
        throw error;
      }
    };
  }

  const writer = createTransport({ streamTransport: true, buffer: true });
  const folder = join(dataDir, 'mail');
  return async (letter) => {
    const { message } = await writer.sendMail({ from, ...letter });
    const time = isoNow().replace(/[:.]/g, '-');
    const file = `${time}-${letter.messageId.slice(1, 9)}.eml`;
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, file), message, { mode: 0o600 });
    // Log only the file's name: this may be a copy of the production database, with names and private links
    // of real people in its emails.
    const told = databaseUrl
      ? file
      : `"${letter.subject}" for ${letter.to}: ${letter.text.match(/https?:\S+/)?.[0]}`;
    log.info(`Mail ${told}`);
  };
}

/** The only status codes that refer to the email address itself. */
const OF_ADDRESS = /^5\d\d[ -]5\.1\.([1236]|10)\b/;

function isRefused(error: unknown, command: string, answer: RegExp): error is Error {
  if (!(error instanceof Error && 'response' in error && 'command' in error)) return false;
  return error.command === command && answer.test(String(error.response));
}
