import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FastifyBaseLogger } from 'fastify';
import { createTransport, type SendMailOptions } from 'nodemailer';
import { fromNow } from '../clock.ts';
import type { Settings } from '../settings.ts';

export interface Letter extends SendMailOptions {
  /** The same on every try, so that a mail server can tell a repetition. */
  readonly messageId: string;
  readonly text: string;
}

/** The mail server can't be reached, or doesn't let us in: no letter is to blame. */
export class ServerAway extends Error {}

/** Nobody gets letters at this address. */
export class AddressRefused extends Error {}

/** What a letter says isn't taken, though its address is. */
export class TextRefused extends Error {}

export type SendLetter = (letter: Letter) => Promise<void>;

/** Through the mail server of the settings. Without one each letter becomes a file. */
export function mailTransport(settings: Settings, log: FastifyBaseLogger): SendLetter {
  const { smtpUrl, mailFrom: from, dataDir, databaseUrl } = settings;
  if (smtpUrl) {
    const timeouts = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 30_000 };
    const server = createTransport({ url: smtpUrl, ...timeouts });
    return async (letter) => {
      try {
        await server.sendMail({ from, ...letter });
      } catch (error) {
        // A server that takes nothing from us says so in the same place (5.7).
        if (isRefused(error, 'RCPT TO', /^5\d\d(?![ -]5\.7\.)/)) throw new AddressRefused(error.message);
        if (isRefused(error, 'DATA', /^5/)) throw new TextRefused(error.message);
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

function isRefused(error: unknown, command: string, answer: RegExp): error is Error {
  if (!(error instanceof Error && 'response' in error && 'command' in error)) return false;
  return error.command === command && answer.test(String(error.response));
}
