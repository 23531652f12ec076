import { sql } from 'drizzle-orm';
import type { ShortClient } from '../../contract/shared.ts';
import { users } from '../database/schema/accounts.ts';
import { projects } from '../database/schema/projects.ts';
import type { EntryRow } from './entries.ts';

/** What the sender gave, else what the account knows, for queries that join `projects` with their owners. */
export const CLIENT_NAME = sql<string | null>`coalesce(${projects.contactName}, ${users.name})`;

/** "Marta De Rossi" as "Marta R.": all that an artist reads of a client whose contacts stay hidden. */
export function shortClient(name: string | null | undefined): ShortClient {
  const [firstName = '', ...others] = (name ?? '').split(/\s+/).filter(Boolean);
  const initials = others.flatMap((word) => word.match(/\p{L}/u) ?? []);
  return { firstName, lastInitial: initials.at(-1)?.toUpperCase() ?? null };
}

/** The client of an appointment. Who came without a request goes by the name as it was typed: "Anna 333 1234567". */
export const bookedClient = ({
  clientName,
  submissionId,
}: Pick<EntryRow, 'clientName' | 'submissionId'>): ShortClient =>
  submissionId ? shortClient(clientName) : { firstName: clientName?.trim() ?? '', lastInitial: null };
