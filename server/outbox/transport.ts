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

export type SendLetter = (letter: Letter) => Promise<void>;

/** Through the mail server of the settings. Without one each letter becomes a file and its text is logged. */
export function mailTransport(settings: Settings, log: FastifyBaseLogger): SendLetter {
  const { smtpUrl, mailFrom: from, dataDir } = settings;
  if (smtpUrl) {
    const timeouts = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 30_000 };
    const server = createTransport({ url: smtpUrl, ...timeouts });
    return async (letter) => void (await server.sendMail({ from, ...letter }));
  }

  const writer = createTransport({ streamTransport: true, buffer: true });
  const folder = join(dataDir, 'mail');
  return async (letter) => {
    const { message } = await writer.sendMail({ from, ...letter });
    const time = fromNow().replace(/[:.]/g, '-');
    const file = join(folder, `${time}-${letter.messageId.slice(1, 9)}.eml`);
    await mkdir(folder, { recursive: true });
    await writeFile(file, message, { mode: 0o600 });
    log.info(`Mail "${letter.subject}" for ${letter.to}: ${letter.text.match(/https?:\S+/)?.[0]}`);
  };
}
