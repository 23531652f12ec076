import { and, eq, notExists, type SQL } from 'drizzle-orm';
import type { Database } from '../../database/connect.ts';
import { alertEvents, alertRules } from '../../database/schema/alerts.ts';
import { artists } from '../../database/schema/artists.ts';
import type { TemplateData } from '../../outbox/templates.ts';

/** An alert rule, with the event that fulfils it. */
export interface DueAlert {
  readonly rule: typeof alertRules.$inferSelect;
  /** Identifies the event, so that nobody is notified of it twice. */
  readonly cause: string;
  readonly event: Pick<typeof alertEvents.$inferInsert, 'targetKind' | 'data'> & {
    readonly artistId: string;
  };
  readonly mail: TemplateData<'alert'>;
}

/** Maximum number of alerts per search. The next run finds the rest. */
export const BATCH_SIZE = 500;

export const ARTIST = { id: artists.id, slug: artists.slug, name: artists.displayName };

/** Whether the rule's owner hasn't been notified of this event yet. */
export function isUnheard(db: Database, cause: SQL): SQL {
  const told = and(eq(alertEvents.userId, alertRules.userId), eq(alertEvents.cause, cause));
  return notExists(db.select({ id: alertEvents.id }).from(alertEvents).where(told));
}
