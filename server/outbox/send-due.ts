import { and, eq, inArray, isNull, lt, lte, sql } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import { inCatalogue } from '../../src/app/domain/translate.ts';
import { alertsPath } from '../alerts/links.ts';
import { CALENDAR_TYPE, calendarFile } from '../calendar/calendar-file.ts';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { outbox } from '../database/schema/accounts.ts';
import { catalogueOf } from '../translations.ts';
import { layOut } from './layout.ts';
import { sendPush, type Push } from './push.ts';
import type { MailContent } from './template.ts';
import { TEMPLATES, type TemplateName } from './templates.ts';
import type { Letter, SendLetter } from './transport.ts';

type Row = typeof outbox.$inferSelect;

interface Outgoing {
  readonly db: Database;
  readonly webOrigin: string;
  /** Signs the links that stand for an address. */
  readonly secret: string;
  readonly sendLetter: SendLetter;
  readonly log: FastifyBaseLogger;
}

/** Minutes from each try to the next. After the last try the mail is given up. */
const PAUSES = [1, 5, 30, 120];
const MOST_TRIES = PAUSES.length + 1;
const AT_ONCE = 10;

/** Sends everything that is due. */
export async function sendDue(outgoing: Outgoing): Promise<void> {
  for (;;) {
    const rows = await claimDue(outgoing.db);
    const byReader = Map.groupBy(rows, ({ toEmail, userId }) => toEmail ?? userId);
    await Promise.all([...byReader.values()].map((theirs) => sendInOrder(outgoing, theirs)));
    if (rows.length < AT_ONCE) return;
  }
}

/** Nobody should read that an appointment is cancelled, and then that it was moved. */
async function sendInOrder(outgoing: Outgoing, rows: readonly Row[]): Promise<void> {
  const inOrder = rows.toSorted((one, other) => Date.parse(one.createdAt) - Date.parse(other.createdAt));
  for (const row of inOrder) await send(outgoing, row);
}

/**
 * Takes the next rows for this server alone by counting the try and setting the time of the next one. No
 * transaction stays open while mails travel, and after a crash the next try comes by itself.
 */
function claimDue(db: Database): Promise<Row[]> {
  const due = db
    .select({ id: outbox.id })
    .from(outbox)
    .where(
      and(
        isNull(outbox.sentAt),
        isNull(outbox.droppedAt),
        lte(outbox.sendAfter, sql`now()`),
        lt(outbox.attempts, MOST_TRIES),
      ),
    )
    .orderBy(outbox.sendAfter)
    .limit(AT_ONCE)
    .for('update', { skipLocked: true });
  const pause = sql`(${sql.param(`{${[...PAUSES, 0].join()}}`)}::int[])[${outbox.attempts} + 1]`;
  return db
    .update(outbox)
    .set({
      attempts: sql`${outbox.attempts} + 1`,
      sendAfter: sql`now() + make_interval(mins => ${pause})`,
    })
    .where(inArray(outbox.id, due))
    .returning();
}

async function send(outgoing: Outgoing, row: Row): Promise<void> {
  const { db, sendLetter, log } = outgoing;
  const thisRow = eq(outbox.id, row.id);
  const now = fromNow();
  try {
    const content = write(row);
    if (row.toEmail) await sendLetter(letterOf(row, row.toEmail, content, outgoing));
    else if (row.userId) await sendPush(pushOf(row.userId, content), log);
    await db.update(outbox).set({ sentAt: now, data: {}, lastError: null }).where(thisRow);
  } catch (error) {
    const lastError = error instanceof Error ? error.message : String(error);
    const givenUp = row.attempts >= MOST_TRIES;
    await db
      .update(outbox)
      .set({ lastError, ...(givenUp && { droppedAt: now, data: {} }) })
      .where(thisRow);
    log.warn(`${row.template} ${row.id} not sent, try ${row.attempts} of ${MOST_TRIES}: ${lastError}`);
  }
}

/** The row's own template wrote its data, so it can read them. */
function write({ template, data, locale }: Row): MailContent {
  const { write } = TEMPLATES[template as TemplateName] as { write: (data: unknown) => MailContent };
  return inCatalogue(catalogueOf(locale), () => write(data));
}

function letterOf(
  { id, replyTo, locale }: Row,
  to: string,
  content: MailContent,
  { webOrigin, secret }: Outgoing,
): Letter {
  const { endLabel } = content;
  const end = endLabel ? { label: endLabel, path: alertsPath(secret, to) } : undefined;
  return {
    messageId: `<${id}@${new URL(webOrigin).hostname}>`,
    to,
    replyTo: replyTo ?? undefined,
    subject: content.subject,
    ...layOut(content, { webOrigin, locale, end }),
    attachments: content.event && [
      { filename: 'vellora.ics', content: calendarFile([content.event]), contentType: CALENDAR_TYPE },
    ],
  };
}

function pushOf(userId: string, { subject, lines, action }: MailContent): Push {
  return { userId, title: subject, text: lines[0], data: { path: action.path } };
}
