/** Clients whom an artist or a studio already knows, found by the beginning of their name. */
import type { KnownClient } from '../../../contract/calendar.ts';
import type { BookingDraft } from './booking-draft.ts';
import { formatDayMonthLong } from './dates.ts';
import { DEFAULT_TIME_ZONE } from './day-keys.ts';
import { joinParts } from './short-texts.ts';
import { foldAccents } from './slug.ts';
import { translate } from './translate.ts';

/** With fewer letters every second client would be meant. */
export const SHORTEST_SEARCH = 3;

export interface ClientLinkView {
  readonly key: string;
  /** The draft is for this client, with the contacts that are known. */
  readonly linked: boolean;
  readonly name: string;
  readonly meta: string;
}

const compared = (text: string) => foldAccents(text.trim());

/** Whoever is called exactly so, else the first whose name begins so. */
function findClientByName(typed: string, clients: readonly KnownClient[]): KnownClient | null {
  const beginning = compared(typed);
  if (beginning.length < SHORTEST_SEARCH) return null;
  const found = clients.filter(({ name }) => compared(name).startsWith(beginning));
  return found.find(({ name }) => compared(name) === beginning) ?? found.at(0) ?? null;
}

export function knownClientKey({ submissionId, email, name }: KnownClient): string {
  return submissionId || compared(email ?? '') || compared(name);
}

export function knownClientMeta(
  { projectCount, lastAppointmentAt }: KnownClient,
  zone = DEFAULT_TIME_ZONE,
): string {
  return joinParts(
    projectsText(projectCount),
    lastAppointmentAt &&
      translate('ultimo appuntamento {date}', { date: formatDayMonthLong(lastAppointmentAt, zone) }),
  );
}

function projectsText(count: number): string {
  if (count === 0) return translate('Nessun progetto');
  return count === 1 ? translate('{n} progetto', { n: count }) : translate('{n} progetti', { n: count });
}

export function describeClientMatch(
  typed: string,
  clients: readonly KnownClient[],
  zone = DEFAULT_TIME_ZONE,
  linkedKey: string | null = null,
): ClientLinkView | null {
  const client = findClientByName(typed, clients);
  if (!client) return null;
  const key = knownClientKey(client);
  return { key, linked: linkedKey === key, name: client.name, meta: knownClientMeta(client, zone) };
}

/** The client whom the draft is linked to, for as long as the typed name still leads there. */
export function findLinkedClient(
  { name, clientKey }: BookingDraft,
  clients: readonly KnownClient[],
): KnownClient | null {
  const client = clientKey ? findClientByName(name, clients) : null;
  return client && knownClientKey(client) === clientKey ? client : null;
}
