import type { WaitlistEntry } from '../../../../../contract/artist-work.ts';
import { formatPrepositionDate } from '../../../domain/dates/date-texts.ts';
import { phoneHref, SHORTEST_PHONE } from '../../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../../domain/contacts/mail-link.ts';
import { formatHours } from '../../../domain/measures.ts';
import { joinParts, quoted } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { waitingSinceText } from '../../../domain/artists/waiting-list.ts';

interface WaitlistRow {
  readonly id: string;
  readonly name: string;
  readonly need: string;
  /** Email address and phone number, each with its link. */
  readonly contacts: readonly { readonly text: string; readonly href: string }[];
  readonly note: string | null;
  readonly since: string;
  /** Says when the client was last notified of a free slot. Null if never. */
  readonly offered: string | null;
}

export const waitlistName = ({ name, email }: Pick<WaitlistEntry, 'name' | 'email'>): string =>
  name.trim() || email;

export function waitlistRow(entry: WaitlistEntry, zone: string): WaitlistRow {
  const { id, email, neededHours, noticeHours, createdAt, notifiedAt } = entry;
  const phone = entry.phone?.trim() ?? '';
  const tel = phoneHref(phone, SHORTEST_PHONE);
  const note = entry.note?.trim();
  return {
    id,
    name: waitlistName(entry),
    need: joinParts(neededHoursText(neededHours), noticeText(noticeHours)),
    contacts: [{ text: email, href: mailtoLink(email) }, ...(tel ? [{ text: phone, href: tel }] : [])],
    note: note ? quoted(note) : null,
    since: waitingSinceText(createdAt, zone),
    offered:
      notifiedAt &&
      translate('Slot proposto {date}', { date: formatPrepositionDate('il', notifiedAt, zone) }),
  };
}

function neededHoursText(hours: number | null): string {
  return hours && hours > 0 ? formatHours(hours) : translate('Qualsiasi durata');
}

export function noticeText(hours: number | null): string {
  if (!hours || hours < 0) return translate('anche last-minute');
  if (hours % 24) {
    return hours === 1
      ? translate('preavviso di {n} ora', { n: 1 })
      : translate('preavviso di {n} ore', { n: hours });
  }
  const days = hours / 24;
  return days === 1
    ? translate('preavviso di {n} giorno', { n: 1 })
    : translate('preavviso di {n} giorni', { n: days });
}
