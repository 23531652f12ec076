/** Clients whom an artist or a studio already knows, found by the beginning of their name. */
import type { KnownClient } from '../../../contract/calendar.ts';
import type { BookingDraft } from './booking-draft.ts';
import { formatDayMonthLong } from './dates.ts';
import { DEFAULT_TIME_ZONE } from './day-keys.ts';
import { projectTitle } from './project-texts.ts';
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

/** Phones write “D’Angelo” by themselves, keyboards "D'Angelo". */
export const foldName = (name: string): string => foldAccents(name).replaceAll('’', "'");

const compared = (text: string) => foldName(text.trim());

/** All whose name begins so, first those who are called exactly so. */
function findClientsByName(typed: string, clients: readonly KnownClient[]): KnownClient[] {
  const beginning = compared(typed);
  if (beginning.length < SHORTEST_SEARCH) return [];
  const isExact = ({ name }: KnownClient) => compared(name) === beginning;
  const found = clients.filter(({ name }) => compared(name).startsWith(beginning));
  return [...found.filter(isExact), ...found.filter((client) => !isExact(client))];
}

/** Namesakes may share an address, and differ by a phone number. */
export const knownClientKey = ({ submissionId, email, phone, name }: KnownClient): string =>
  submissionId ?? compared([name, email, phone].join(' '));

export function knownClientMeta(
  { project, projectCount, lastAppointmentAt }: KnownClient,
  zone = DEFAULT_TIME_ZONE,
): string {
  const title = project && projectTitle(project);
  return joinParts(
    title,
    title && projectCount === 1 ? null : projectsText(projectCount),
    lastAppointmentAt &&
      translate('ultimo appuntamento {date}', { date: formatDayMonthLong(lastAppointmentAt, zone) }),
  );
}

function projectsText(count: number): string {
  if (count === 0) return translate('Nessun progetto');
  return count === 1 ? translate('{n} progetto', { n: count }) : translate('{n} progetti', { n: count });
}

/** Nobody knows which of several is meant: they are all shown. */
export function describeClientMatches(
  typed: string,
  clients: readonly KnownClient[],
  zone = DEFAULT_TIME_ZONE,
  linkedKey: string | null = null,
): ClientLinkView[] {
  return findClientsByName(typed, clients).map((client) => {
    const key = knownClientKey(client);
    return { key, linked: linkedKey === key, name: client.name, meta: knownClientMeta(client, zone) };
  });
}

/** The client whom the draft is linked to, for as long as the typed name still leads there. */
export function findLinkedClient(
  { name, clientKey }: BookingDraft,
  clients: readonly KnownClient[],
): KnownClient | null {
  if (!clientKey) return null;
  return findClientsByName(name, clients).find((client) => knownClientKey(client) === clientKey) ?? null;
}
