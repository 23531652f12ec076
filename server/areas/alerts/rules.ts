import { and, eq, or, sql, type SQL } from 'drizzle-orm';
import type { AlertRequest, AlertRule } from '../../../contract/discovery.ts';
import { findCity } from '../../../src/app/domain/catalog/cities.ts';
import { currentStyleSlug } from '../../../src/app/domain/catalog/styles.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { alertRules } from '../../database/schema/alerts.ts';
import { artists, flashDesigns, unclaimedProfiles, waitlistEntries } from '../../database/schema/artists.ts';
import { isVisibleUnclaimed } from '../directory/unclaimed.ts';

/** An account, or a guest's email address. */
export type AlertOwner =
  { readonly userId: string } | { readonly email: string; readonly locale: LocaleCode };

/** Columns for the event that a rule waits for. `target` is unique per owner and kind. */
type Wish = Pick<typeof alertRules.$inferInsert, 'kind' | 'target'> & Partial<typeof alertRules.$inferInsert>;

export async function readRules(db: Database, where: SQL | undefined): Promise<AlertRule[]> {
  const { slug, displayName } = artists;
  const rows = await db
    .select({
      rule: alertRules,
      artist: { slug, displayName },
      unclaimed: { slug: unclaimedProfiles.slug, displayName: unclaimedProfiles.displayName },
      flash: { title: flashDesigns.title },
    })
    .from(alertRules)
    .leftJoin(flashDesigns, eq(flashDesigns.id, alertRules.flashId))
    .leftJoin(artists, sql`${artists.id} = coalesce(${alertRules.artistId}, ${flashDesigns.artistId})`)
    .leftJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, alertRules.unclaimedSlug))
    .where(where)
    .orderBy(alertRules.createdAt, alertRules.id);
  return rows.map(({ rule, ...names }) => {
    const { id, kind, active, activeSince, createdAt, radiusKm, city, styleSlug } = rule;
    const [style = null] = stylesOf(styleSlug ? [styleSlug] : []);
    return { id, kind, active, activeSince, createdAt, radiusKm, city, style, ...names };
  });
}

/** Returns waiting list entries in the form of alert rules. */
export async function readWaitingLists(db: Database, where: SQL | undefined): Promise<AlertRule[]> {
  const { id, createdAt } = waitlistEntries;
  const rows = await db
    .select({ id, createdAt, artist: { slug: artists.slug, displayName: artists.displayName } })
    .from(waitlistEntries)
    .innerJoin(artists, eq(artists.id, waitlistEntries.artistId))
    .where(where)
    .orderBy(createdAt, id);
  const place = { kind: 'WAITLIST', active: true, style: null, radiusKm: null, city: null } as const;
  return rows.map((row) => ({ ...place, ...row, activeSince: row.createdAt, unclaimed: null, flash: null }));
}

/** Creates a rule, or switches the owner's existing one back on. */
export async function makeRule(db: Database, owner: AlertOwner, request: AlertRequest): Promise<AlertRule> {
  const wish = await wishOf(db, request);
  const isAccount = 'userId' in owner;
  const [{ id }] = await db
    .insert(alertRules)
    .values({ ...wish, ...owner })
    .onConflictDoUpdate({
      target: [isAccount ? alertRules.userId : alertRules.email, alertRules.kind, alertRules.target],
      targetWhere: isAccount ? sql`user_id IS NOT NULL` : sql`email IS NOT NULL`,
      set: { active: true, activeSince: sinceNow },
    })
    .returning({ id: alertRules.id });
  const [rule] = await readRules(db, eq(alertRules.id, id));
  // Doesn't reveal whether this email address already had the alert.
  const now = isoNow();
  return isAccount ? rule : { ...rule, activeSince: now, createdAt: now };
}

/** A rule that is already active keeps its start date. */
const sinceNow = sql`CASE WHEN ${alertRules.active} THEN ${alertRules.activeSince} ELSE now() END`;

const IS_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

async function wishOf(db: Database, request: AlertRequest): Promise<Wish> {
  const { kind } = request;
  switch (kind) {
    case 'STYLE_RADAR': {
      const styleSlug = currentStyleSlug(request.styleSlug);
      if (!styleSlug) throw new HttpError('NOT_FOUND');
      const city = findCity(request.city);
      if (!city) throw new HttpError('CITY_UNKNOWN');
      const { radiusKm } = request;
      const target = `${styleSlug}|${city.slug}|${radiusKm}`;
      return { kind, target, styleSlug, radiusKm, city: city.name, citySlug: city.slug };
    }
    case 'GUEST_SPOT_CITY': {
      const place = cityColumns(request.city);
      if (!place.citySlug) throw new HttpError('CITY_UNKNOWN');
      return { kind, target: place.citySlug, ...place };
    }
    case 'ARTIST_BOOKS': {
      const { artistId } = request;
      const named = eq(IS_ID.test(artistId) ? artists.id : artists.slug, artistId);
      const [artist] = await db.select({ id: artists.id }).from(artists).where(and(artists.published, named));
      if (!artist) throw new HttpError('NOT_FOUND');
      return { kind, target: artist.id, artistId: artist.id };
    }
    case 'FLASH_AVAILABLE': {
      const [design] = await db
        .select({ id: flashDesigns.id, artistId: flashDesigns.artistId })
        .from(flashDesigns)
        .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
        .where(and(eq(flashDesigns.id, request.flashId), artists.published));
      if (!design) throw new HttpError('NOT_FOUND');
      return { kind, target: design.id, flashId: design.id, artistId: design.artistId };
    }
    case 'ARTIST_CLAIMED': {
      const { unclaimedSlug } = request;
      const page = and(eq(unclaimedProfiles.slug, unclaimedSlug), isVisibleUnclaimed);
      if (!(await db.$count(unclaimedProfiles, page))) throw new HttpError('NOT_FOUND');
      return { kind, target: unclaimedSlug, unclaimedSlug };
    }
  }
}

export async function switchRule(db: Database, where: SQL | undefined, active: boolean): Promise<AlertRule> {
  const [rule] = await readRules(db, where);
  if (!rule) throw new HttpError('NOT_FOUND');
  if (rule.active === active) return rule;
  if (active && (await isPointless(db, rule.id))) throw new HttpError('ALERT_POINTLESS');
  await db
    .update(alertRules)
    .set({ active, ...(active && { activeSince: sinceNow }) })
    .where(eq(alertRules.id, rule.id));
  const [changed] = await readRules(db, eq(alertRules.id, rule.id));
  if (!changed) throw new HttpError('NOT_FOUND');
  return changed;
}

/** Whether the rule can never fire again: the design is sold or archived, or the page was claimed or removed. */
async function isPointless(db: Database, id: string): Promise<boolean> {
  const [found] = await db
    .select({ id: alertRules.id })
    .from(alertRules)
    .leftJoin(flashDesigns, eq(flashDesigns.id, alertRules.flashId))
    .leftJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, alertRules.unclaimedSlug))
    .where(
      and(
        eq(alertRules.id, id),
        or(
          sql`${flashDesigns.status} IN ('SOLD', 'ARCHIVED')`,
          and(eq(alertRules.kind, 'ARTIST_CLAIMED'), sql`NOT ${isVisibleUnclaimed}`),
        ),
      ),
    );
  return found !== undefined;
}
