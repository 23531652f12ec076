import { and, eq } from 'drizzle-orm';
import type { ShortClient } from '../../contract/shared.ts';
import type { Database } from '../database/connect.ts';
import { submissions } from '../database/schema/projects.ts';
import { shortClient } from '../exchange/client-name.ts';
import { isOpenRequest } from '../exchange/stages.ts';
import { wouldGoTo } from '../matching/reach.ts';
import { readRequests } from '../requests/records.ts';
import { longestDay, neededMinutes } from './needed-time.ts';
import { spanOf, type Span } from './spans.ts';
import { readWeek } from './working-week.ts';

/** A request that still waits for its date, as a stretch of free time sees it. */
export interface WaitingRequest {
  readonly submissionId: string;
  readonly client: ShortClient;
  /** 0 to 100 */
  readonly fit: number;
  readonly title: string | null;
  /** Italian names, like the style. */
  readonly zones: string[];
  readonly style: string | null;
  readonly neededMinutes: number;
  /** Whether the client would go to this city. */
  readonly goesTo: (city: string | null) => boolean;
  /** The times that the client can choose from already. */
  readonly offered: readonly Span[];
}

/** Those that suit the artist best come first. */
export async function waitingRequests(db: Database, artistId: string): Promise<WaitingRequest[]> {
  const requests = await readRequests(db, artistId, and(eq(submissions.artistId, artistId), isOpenRequest));
  if (!requests.length) return [];
  const longest = longestDay(await readWeek(db, requests[0].reading.artist.userId));
  return requests
    .toSorted((one, other) => other.fit.fit - one.fit.fit)
    .map(({ reading, record, fit }) => ({
      submissionId: record.id,
      client: shortClient(reading.contact.name),
      fit: fit.fit,
      title: record.title,
      zones: record.zones,
      style: record.styles[0]?.name ?? null,
      neededMinutes: neededMinutes({ ...reading.proposal, sizeCm: reading.project.sizeCm }, longest),
      goesTo: (city) => wouldGoTo(reading.project, city),
      offered: reading.dates.filter(({ status }) => status === 'OFFERED').map(spanOf),
    }));
}
