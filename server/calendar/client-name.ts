import { sql } from 'drizzle-orm';
import type { ShortClient } from '../../contract/shared.ts';
import { shortClient } from '../../src/app/domain/short-texts.ts';
import { users } from '../database/schema/accounts.ts';
import { projects } from '../database/schema/projects.ts';
import type { EntryRow } from './entries.ts';

/**
 * The name given with the project, or else that of its owner's account. The query must join `projects` with
 * their owners.
 */
export const CLIENT_NAME = sql<string | null>`coalesce(${projects.contactName}, ${users.name})`;

/**
 * The client of an appointment. Without a request, the name stays as the artist typed it: "Anna 333 1234567".
 */
export const bookedClient = ({
  clientName,
  submissionId,
}: Pick<EntryRow, 'clientName' | 'submissionId'>): ShortClient =>
  submissionId ? shortClient(clientName) : { firstName: clientName?.trim() ?? '', lastInitial: null };
