/** View model for the sheet of a calendar block: its texts, the client's contacts and the available actions. */
import type { Booking } from '../../../../../contract/calendar.ts';
import type { BookingStatus, DepositNote } from '../../../../../contract/shared.ts';
import { type Badge, type BadgeTone } from '../../../domain/artists/badges.ts';
import type { CalendarNow } from '../../../domain/bookings/booking-clashes.ts';
import { noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { isLiveStatus } from '../../../domain/dates/calendar-slots.ts';
import type { CalendarSlot } from '../../../domain/dates/calendar-slots.ts';
import { formatWeekdayDateUpper } from '../../../domain/dates/date-texts.ts';
import type { DateKey } from '../../../domain/dates/day-keys.ts';
import { phoneHref, SHORTEST_PHONE } from '../../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../../domain/contacts/mail-link.ts';
import { formatClockRange } from '../../../domain/dates/times.ts';
import { formatHours } from '../../../domain/measures.ts';
import { formatMoney } from '../../../domain/money.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { withLoss } from '../../../domain/requests/proposal-texts.ts';
import { formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { styleLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { isValidEmail } from '../../../domain/contacts/typed-email.ts';
import type { CalendarItem, CalendarItemSource } from '../days/items.ts';

export type BookingAction = 'confirm' | 'duration' | 'details' | 'complete' | 'cancel' | 'delete';

export interface BookingMenuItem {
  readonly id: BookingAction;
  readonly label: string;
  readonly danger?: true;
}

export interface ContactLink {
  readonly kind: 'email' | 'phone';
  readonly href: string;
  readonly label: string;
}

export interface BookingView {
  readonly name: string;
  readonly badge: Pick<Badge, 'label' | 'tone'>;
  readonly whenLine: string;
  readonly whatLine: string;
  /** Explains that a deposit is still due, and that confirming the appointment marks it as received. */
  readonly deposit: string | null;
  /** The artist's statement about the deposit. Null while it is due. */
  readonly depositNote: DepositNote | null;
  /** Message from a client who can't come at that time. */
  readonly words: string | null;
  /** Warning that the artist won't be there that day. */
  readonly elsewhere: string | null;
  /** The artist's private note. */
  readonly note: string;
  /** Id of the request whose conversation the artist can open. */
  readonly threadOf: string | null;
  /** Links to email or call the client. Empty if there is a conversation. */
  readonly contacts: readonly ContactLink[];
  readonly canMove: boolean;
  readonly menu: readonly BookingMenuItem[];
  /** Explains where to change a block that can't be changed here. */
  readonly info: string | null;
  /** Whether cancelling the appointment notifies the client. */
  readonly cancelNotice: boolean;
}

export const isBooking = ({ source }: Pick<CalendarItem, 'source'>): boolean =>
  source === 'appointment' || source === 'cancelled';

/** Builds the content of the sheet. Until `detail` is loaded, it has only the data of the block. */
export function buildBookingVm(item: CalendarItem, detail: Booking | null, now: CalendarNow): BookingView {
  const status = detail?.status ?? item.status;
  const { email = null, phone = null } = detail?.client ?? {};
  const threadOf = detail?.submissionId ?? null;
  return {
    name: detail ? formatShortName(detail.client) || detail.clientName : item.who,
    badge: bookingBadge(item, status),
    whenLine: itemWhenLine(item),
    whatLine: detail ? bookingWhatLine(detail) : '',
    deposit: detail?.depositDueCents
      ? withLoss(
          translate('Aspetti una caparra di {amount}. Confermando dici al cliente che è arrivata.', {
            amount: formatMoney(detail.depositDueCents),
          }),
          detail.lostAt,
        )
      : null,
    depositNote: (!detail?.depositDueCents && detail?.depositNote) || null,
    words: detail?.rescheduleText ?? null,
    elsewhere: detail?.placeElsewhere
      ? translate('Quel giorno non ci sei, ma l’appuntamento era previsto qui: {place}.', {
          place: detail.placeElsewhere,
        })
      : null,
    note: detail?.notes?.trim() ?? '',
    threadOf,
    contacts: threadOf ? [] : contactLinks(email, phone),
    canMove: item.movable && isLiveStatus(status),
    menu: isBooking(item) ? menuOf(item, status, detail, now) : [],
    info: INFOS[item.source] ?? null,
    cancelNotice: detail !== null && isNotified(detail) && !isOver(item, now),
  };
}

/** Whether the client can be notified of changes: by email, in a conversation, or by the studio that booked them. */
export const hearsOfChanges = (booking: Booking): boolean =>
  isNotified(booking) || Boolean(booking.toldByStudio);

const isNotified = ({ client, hasThread }: Booking): boolean => Boolean(client.email) || hasThread;

const INFOS: Partial<Record<CalendarItemSource, string>> = {
  busy: msg('Arriva dal calendario collegato: si cambia lì.'),
  context: msg('Guest spot e convention si cambiano da Impostazioni › Disponibilità.'),
  unavailable: msg('Giorno non disponibile: si cambia da Impostazioni › Disponibilità.'),
};

const MENU: readonly BookingMenuItem[] = [
  { id: 'confirm', label: msg('Conferma appuntamento') },
  { id: 'duration', label: msg('Modifica durata') },
  { id: 'details', label: msg('Modifica dettagli') },
  { id: 'complete', label: msg('Segna completato') },
  { id: 'cancel', label: msg('Cancella appuntamento'), danger: true },
  { id: 'delete', label: msg('Elimina'), danger: true },
];

const isPast = (day: DateKey, minute: number, { today, nowMin }: CalendarNow) =>
  day < today || (day === today && minute <= nowMin);
export const hasBegun = ({ day, startMin }: CalendarSlot, now: CalendarNow): boolean =>
  isPast(day, startMin, now);
const isOver = ({ day, startMin, durationMin }: CalendarSlot, now: CalendarNow) =>
  isPast(day, startMin + durationMin, now);

function menuOf(
  item: CalendarSlot,
  status: BookingStatus | null,
  detail: Booking | null,
  now: CalendarNow,
): BookingMenuItem[] {
  const isOffered: Record<BookingAction, boolean> = {
    // Wait for the details, which show whether confirming also marks a deposit as received.
    confirm: status === 'PENDING' && detail !== null,
    duration: isLiveStatus(status),
    details: detail !== null,
    complete: isLiveStatus(status) && hasBegun(item, now),
    cancel: isLiveStatus(status),
    delete: !isLiveStatus(status) || isOver(item, now),
  };
  return MENU.filter(({ id }) => isOffered[id]).map((entry) =>
    entry.id === 'confirm' && detail?.depositDueCents
      ? { ...entry, label: msg('Caparra ricevuta: conferma') }
      : entry,
  );
}

function bookingBadge({ kind }: CalendarItem, status: BookingStatus | null): BookingView['badge'] {
  const badge = (label: string, tone: BadgeTone) => ({ label: translate(label), tone });
  if (kind === 'bloccato') return badge(msg('BLOCCATO'), 'neutral-2');
  switch (status) {
    case 'PENDING':
      return badge(msg('IN ATTESA'), 'amber');
    case 'CANCELLED':
      return badge(msg('DISDETTA'), 'danger');
    case 'COMPLETED':
      return badge(msg('COMPLETATO'), 'neutral-2');
    default:
      return badge(msg('CONFERMATO'), 'lime-solid');
  }
}

/** "LUN 3 MAG · 9:00 – 12:00 · 3 ORE" */
export function itemWhenLine({ day, startMin, durationMin }: CalendarSlot): string {
  return joinParts(
    upperCase(formatWeekdayDateUpper(noonOfKey(day), 'UTC')),
    formatClockRange(startMin, startMin + durationMin),
    upperCase(formatHours(durationMin / 60)),
  );
}

/** "SOTTOCLAVICOLA · FINELINE · 280 €" */
function bookingWhatLine({ zones, styles, project, title, clientName, priceCents }: Booking): string {
  const place = zones[0] ? zoneLabel(zones[0]) : project?.placement;
  const work = joinParts(place, styles[0] && styleLabel(styles[0]));
  const named = title?.trim().toLowerCase() === clientName.trim().toLowerCase() ? '' : title?.trim();
  return joinParts(upperCase(work || (named ?? '')), priceCents ? formatMoney(priceCents) : '');
}

/** Links to email or call a client. Leaves out invalid addresses and numbers. */
export function contactLinks(email: string | null, phone: string | null): ContactLink[] {
  const links: ContactLink[] = [];
  const address = email?.trim() ?? '';
  if (isValidEmail(address))
    links.push({
      kind: 'email',
      href: mailtoLink(address),
      label: translate('Scrivi a {email}', { email: address }),
    });
  const number = phone?.trim() ?? '';
  const href = phoneHref(number, SHORTEST_PHONE);
  if (href) links.push({ kind: 'phone', href, label: translate('Chiama {phone}', { phone: number }) });
  return links;
}
