/** View model for the page of a request at the studio's desk: photos, contacts, history and actions. */
import type { StudioRequest, StudioRequestDetail } from '../../../../../contract/studio-requests.ts';
import { isLiveStatus } from '../../../domain/dates/calendar-slots.ts';
import { formatDayUpper } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { phoneHref } from '../../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../../domain/contacts/mail-link.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { activeSession, archiveReasonText } from './request-texts.ts';

export interface ReferenceItem {
  readonly id: string;
  readonly url: string;
  /** True for a photo of the body part, which isn't an idea for the tattoo. */
  readonly zone: boolean;
  readonly alt: string;
}

export function requestReferences({ references }: Pick<StudioRequestDetail, 'references'>): ReferenceItem[] {
  let n = 0;
  return references
    .filter(({ url }) => url)
    .map(({ id, url, kind }) => {
      const zone = kind === 'ZONE_PHOTO';
      return {
        id,
        url,
        zone,
        alt: zone ? translate('Foto della zona') : translate('Reference {n}', { n: ++n }),
      };
    });
}

export interface ContactRow {
  readonly id: 'name' | 'email' | 'phone';
  readonly label: string;
  readonly value: string;
  readonly href: string | null;
}

export function studioContactRows({ contact, brief, clientName }: StudioRequestDetail): ContactRow[] {
  const email = contact?.email?.trim();
  const phone = contact?.phone?.trim();
  if (!email && !phone) return [];
  const name = brief.contact?.name?.trim() || clientName.trim();
  const rows: ContactRow[] = [];
  if (name) rows.push({ id: 'name', label: translate('Nome'), value: name, href: null });
  if (email) rows.push({ id: 'email', label: translate('Email'), value: email, href: mailtoLink(email) });
  if (phone) {
    rows.push({ id: 'phone', label: translate('Telefono'), value: phone, href: phoneHref(phone) || null });
  }
  return rows;
}

/** Explains why the client's contact details aren't shown. */
export function contactNoteText({ state }: Pick<StudioRequest, 'state'>): string {
  switch (state) {
    case 'ARCHIVED':
      return translate('Una richiesta chiusa non mostra i contatti del cliente: riaprila per vederli.');
    case 'ASSIGNED':
      return translate('I contatti del cliente compaiono quando sceglie una data.');
    default:
      return translate(
        'I contatti del cliente compaiono quando la richiesta è assegnata a qualcuno dello studio.',
      );
  }
}

export interface StudioRequestEvent {
  readonly id: 'received' | 'assigned' | 'session' | 'archived';
  readonly at: number;
  readonly when: string;
  readonly text: string;
}

export function studioRequestEvents(
  request: StudioRequestDetail,
  now = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): StudioRequestEvent[] {
  const { source, receivedAt, assignedAt, archivedAt, state } = request;
  const name = (request.assignee?.name ?? request.formerAssignee ?? '').trim();
  // After a reassignment, it is unknown which artist the client had chosen.
  const isClientsChoice = source === 'DIRECT' && name !== '' && !request.assignedByName;
  const session = activeSession(request);
  const reason = archiveReasonText(request);
  const events: [StudioRequestEvent['id'], string | null | undefined, string][] = [
    [
      'received',
      receivedAt,
      source === 'STUDIO'
        ? translate('Arrivata allo studio, senza un artista scelto.')
        : isClientsChoice
          ? translate('Arrivata dalla pagina dello studio: il cliente ha scelto {name}.', { name })
          : translate('Arrivata dalla pagina dello studio.'),
    ],
    ['assigned', isClientsChoice || !name ? null : assignedAt, assignedText(name, request.assignedByName)],
    ['session', session?.startsAt, session ? sessionText(session.status, name, request.sessionPlace) : ''],
    [
      'archived',
      state === 'ARCHIVED' ? archivedAt : null,
      reason ? translate('Chiusa: {reason}.', { reason }) : translate('Chiusa.'),
    ],
  ];
  return events
    .flatMap(([id, instant, text]) => {
      const at = Date.parse(instant ?? '');
      return Number.isNaN(at) ? [] : [{ id, at, text, when: eventWhenLabel(at, now, zone) }];
    })
    .sort((one, other) => one.at - other.at);
}

function assignedText(name: string, assignedByName: string | null): string {
  const by = assignedByName?.trim();
  if (!by) return translate('Assegnata a {name}.', { name });
  return by === name
    ? translate('{name} l’ha presa.', { name })
    : translate('{by} l’ha assegnata a {name}.', { by, name });
}

function sessionText(
  status: NonNullable<StudioRequest['session']>['status'],
  name: string,
  place: StudioRequestDetail['sessionPlace'],
): string {
  const [withName, alone] = {
    COMPLETED: [msg('Seduta fatta con {name}.'), msg('Seduta fatta.')],
    PENDING: [msg('Seduta con {name}, da confermare.'), msg('Seduta da confermare.')],
    CONFIRMED: [msg('Seduta con {name}.'), msg('Seduta in calendario.')],
    CANCELLED: ['', ''],
  }[status];
  const text = translate(name ? withName : alone, { name });
  if (place === null && name)
    return `${text} ${translate('{artist} quel giorno non ci sarà.', { artist: name })}`;
  return place ? `${text} ${translate('Fuori dallo studio: {place}.', { place })}` : text;
}

const NEAR_DAYS: Readonly<Record<number, string>> = { [-1]: msg('IERI'), 0: msg('OGGI'), 1: msg('DOMANI') };

/** "OGGI · 18:42", "3 MAG · 18:42", "3 MAG 2025 · 18:42" */
export function eventWhenLabel(at: number, now: number, zone: string): string {
  const near = NEAR_DAYS[daysBetweenInstants(now, at, zone)];
  return joinParts(near ? translate(near) : formatDayUpper(at, now, zone), formatTime(at, zone));
}

/** Explains that a former member still has the appointment, and that only they can cancel it. */
export function formerAssigneeText({ formerAssignee: name, session }: StudioRequest): string | null {
  return name && isLiveStatus(session?.status)
    ? translate('{name} non è più nello studio, ma l’appuntamento resta suo: può annullarlo solo {name}.', {
        name,
      })
    : null;
}

export interface StudioRequestActions {
  /** Label of the button. Null if the request can't be assigned. */
  readonly assign: string | null;
  readonly archive: boolean;
  readonly reopen: boolean;
  /** Id of the same request in the artist's own list. */
  readonly own: string | null;
}

interface Viewer {
  readonly ownOnly: boolean;
  readonly myMemberId: string | null;
  readonly isArtist: boolean;
}

export function studioRequestActions(
  {
    state,
    assignee,
    formerAssignee,
    submissionId,
    submissionState,
  }: Pick<StudioRequestDetail, 'state' | 'assignee' | 'formerAssignee' | 'submissionId' | 'submissionState'>,
  { ownOnly, myMemberId, isArtist }: Viewer,
): StudioRequestActions {
  const isMine = myMemberId !== null && assignee?.id === myMemberId;
  const own = isMine && isArtist && state !== 'UNASSIGNED' ? submissionId : null;
  if (state === 'ARCHIVED') return { assign: null, archive: false, reopen: !ownOnly || isMine, own };
  if (ownOnly) {
    // After the artist has declined, only the desk can close the request.
    const archive = isMine && state === 'ASSIGNED' && submissionState !== 'DECLINED';
    return { assign: null, archive, reopen: false, own };
  }
  if (formerAssignee) return { assign: null, archive: true, reopen: false, own };
  const assign = state === 'UNASSIGNED' ? translate('Assegna') : translate('Cambia artista');
  return { assign, archive: true, reopen: false, own };
}
