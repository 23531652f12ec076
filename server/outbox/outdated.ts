import type { Instant } from '../../contract/shared.ts';
import { DAY, HOUR, instantOf, isPast } from '../base/clock.ts';
import type { outbox } from '../database/schema/accounts.ts';
import type { TemplateData, TemplateName } from './templates.ts';

type Ends = {
  readonly [Name in TemplateName]?: (data: TemplateData<Name>, writtenAt: Instant) => Instant | null;
};

const after = (time: number) => (_: unknown, writtenAt: Instant) => instantOf(Date.parse(writtenAt) + time);
const atStart = ({ startsAt }: { startsAt: Instant }) => startsAt;

/** When a message that is still unsent becomes outdated. The default is 30 days. */
const ENDS: Ends = {
  // As long as their links are valid.
  reset: after(HOUR),
  'email-proof': after(7 * DAY),
  'email-change': after(DAY),
  'claim-approved': after(7 * DAY),
  invitation: after(14 * DAY),

  'proposal-reminder': after(DAY),
  'clients-waiting': after(DAY),
  'studio-unassigned': after(DAY),
  'studio-unanswered': after(DAY),
  'guest-arriving': atStart,
  'appointment-reminder': atStart,
  booked: atStart,
  moved: atStart,
  consent: atStart,
  'deposit-due': ({ dueAt, released, startsAt }) => (released && dueAt) || startsAt,
  'deposit-reminder': ({ dueAt }) => dueAt,
  'deposit-expiring': ({ dueAt, startsAt }) => dueAt ?? startsAt,
  'walk-in-claim': atStart,
  'slot-claim': atStart,
  'slot-offer': atStart,
  'slot-match': atStart,
  'slot-gone': atStart,
  'desk-booking': atStart,
  'studio-conflict': atStart,
  'station-conflict': atStart,
  alert(data) {
    if (data.kind === 'SLOT_OPEN') return data.startsAt;
    if (data.kind === 'GUEST_SPOT') return data.dates?.endsAt ?? null;
    return data.kind === 'BOOKS_OPENED' ? data.until : null;
  },
};

/**
 * Whether a message is no longer worth sending, such as yesterday's reminder or an expired link. A message
 * about something that was already over when it was written is deliberate, and is sent anyway. Push
 * notifications expire after an hour, because the email says the same.
 */
export function isOutdated({ channel, template, data, createdAt }: typeof outbox.$inferSelect): boolean {
  if (channel === 'PUSH' && isPast(createdAt, HOUR)) return true;
  const endOf = ENDS[template as TemplateName] as
    ((...row: [unknown, Instant]) => Instant | null) | undefined;
  const end = endOf?.(data, createdAt) ?? after(30 * DAY)(data, createdAt);
  return isPast(end) && end > createdAt;
}
