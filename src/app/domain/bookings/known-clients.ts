/** Searches the clients that an artist or a studio already knows, by the beginning of their name. */
import type { KnownClient } from '../../../../contract/calendar.ts';
import { projectTitle } from '../brief/project-texts.ts';
import { formatDayMonthLong } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE } from '../dates/day-keys.ts';
import { joinParts } from '../short-texts.ts';
import { foldAccents } from '../slug.ts';
import { translate } from '../translate.ts';
import type { BookingDraft } from './booking-draft.ts';

/** Shorter texts would match too many clients. */
export const SHORTEST_SEARCH = 3;

export interface ClientLinkView {
  readonly key: string;
  /** The draft is linked to this client and uses their contact details. */
  readonly linked: boolean;
  readonly name: string;
  readonly meta: string;
}

/** Ignores case, accents and the kind of apostrophe: phones type “D’Angelo”, keyboards "D'Angelo". */
export const foldName = (name: string): string => foldAccents(name).replaceAll('’', "'");

const compared = (text: string) => foldName(text.trim());

/** Returns the clients whose name begins with the typed text, exact matches first. Short texts must match exactly. */
function findClientsByName(typed: string, clients: readonly KnownClient[]): KnownClient[] {
  const beginning = compared(typed);
  const isExact = ({ name }: KnownClient) => compared(name) === beginning;
  if (beginning.length < SHORTEST_SEARCH) return clients.filter(isExact);
  const found = clients.filter(({ name }) => compared(name).startsWith(beginning));
  return [...found.filter(isExact), ...found.filter((client) => !isExact(client))];
}

/** Clients of the same name may share an email address and differ only in their phone number. */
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

/** Lists all matching clients, so that the user can choose one. */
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

/** Returns the client linked to the draft, as long as the typed name still matches. */
export function findLinkedClient(
  { name, clientKey }: BookingDraft,
  clients: readonly KnownClient[],
): KnownClient | null {
  if (!clientKey) return null;
  return findClientsByName(name, clients).find((client) => knownClientKey(client) === clientKey) ?? null;
}
