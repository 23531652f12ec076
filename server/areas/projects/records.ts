import { and, eq, inArray, ne } from 'drizzle-orm';
import type { Brief, Project, ProjectReference, ReferenceKind } from '../../../contract/projects.ts';
import type { RequestFormField } from '../../../contract/settings.ts';
import type { Named } from '../../../contract/shared.ts';
import { missingItems } from '../../../src/app/domain/brief/brief-missing.ts';
import { BUDGET_BANDS } from '../../../src/app/domain/brief/brief-options.ts';
import { REQUEST_FORM_FIELDS } from '../../../src/app/domain/brief/request-form.ts';
import { artistCard, CARD } from '../../artists/cards.ts';
import type { Caller } from '../../auth/sessions.ts';
import { moodsOf, stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings } from '../../database/schema/artists.ts';
import { projectReferences, submissions } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import { publicImageUrl } from '../../media/images.ts';
import { designHolds } from '../../submissions/flash-holds.ts';
import { statusAtStudios } from '../../submissions/lifecycle/studio-requests.ts';
import { knowsContacts, type ProjectRow } from '../../submissions/project-access.ts';

/**
 * Loads the photos of these projects, in the order in which they were added. Pass `withNames` only for the client: the
 * file names may reveal who is in the photo.
 */
export async function referencesOf(
  db: Database,
  projectIds: readonly string[],
): Promise<(projectId: string, withNames?: boolean) => ProjectReference[]> {
  const rows = await db
    .select()
    .from(projectReferences)
    .where(inArray(projectReferences.projectId, [...projectIds]))
    .orderBy(projectReferences.position);
  return (projectId, withNames = false) =>
    rows
      .filter((row) => row.projectId === projectId)
      .map(({ id, url, name, kind }) => ({
        id,
        url: publicImageUrl(url),
        name: withNames ? name : '',
        kind,
      }));
}

/** The client's answers, as artists and studios also see them in their requests. */
export function briefOf(project: ProjectRow, references: ProjectReference[]): Brief {
  const band = BUDGET_BANDS.find(({ id }) => id === project.budgetBand);
  return {
    entryMode: project.entryMode,
    title: project.title,
    zones: zonesOf(project.zoneSlugs),
    sizeScope: project.sizeScope,
    sizeCm: project.sizeCm,
    sizeByZone: project.sizeByZone,
    styles: stylesOf(project.styleSlugs),
    styleUnsure: project.styleUnsure,
    moods: moodsOf(project.moodSlugs),
    budgetBand: project.budgetBand,
    budget: band && band.id !== 'UNKNOWN' ? { minCents: band.minCents, maxCents: band.maxCents } : null,
    timeWindow: project.timeWindow,
    prefDays: project.prefDays as Brief['prefDays'],
    prefTime: project.prefTime,
    radiusKm: project.radiusKm as Brief['radiusKm'],
    hasExistingTattoo: project.hasExistingTattoo,
    conceptText: project.conceptText,
    notes: project.notes,
    references,
  };
}

type Reader = Pick<Caller, 'id'> | null;

export async function projectRecord(db: Database, project: ProjectRow, reader: Reader): Promise<Project> {
  const [record] = await projectRecords(db, [project], reader);
  return record;
}

/** Projects as their clients see them, loaded with a few queries for all of them. */
export async function projectRecords(
  db: Database,
  projects: readonly ProjectRow[],
  reader: Reader,
): Promise<Project[]> {
  if (!projects.length) return [];
  const ids = projects.map(({ id }) => id);
  const referencesIn = await referencesOf(db, ids);
  const recipients = await recipientsOf(db, ids);
  const targets = await targetsById(db, present(projects.map(({ targetArtistId }) => targetArtistId)));
  const houses = await studiosById(db, present(projects.map(({ targetStudioId }) => targetStudioId)));
  const atStudios = houses.size ? await statusAtStudios(db, ids) : null;
  const holds = await designHolds(db, ids);

  return projects.map((project) => {
    const { id, status, targetArtistId, targetStudioId, sourceCopy } = project;
    const target = targetArtistId && targets.get(targetArtistId);
    const { contactName, contactEmail, contactPhone } = project;
    // Clients may forward their emails, so a visitor who follows the link may not be the sender.
    const isOpen = status === 'DRAFT' && knowsContacts(reader, project);
    const seesFileNames = !project.sentAsGuest && knowsContacts(reader, project);
    const sentTo = (recipients.get(id) ?? []).map(({ card }) => artistCard(card));
    const hasContact = isOpen && (contactName || contactEmail || contactPhone);
    return {
      ...briefOf(project, referencesIn(id, seesFileNames)),
      publicToken: project.publicToken,
      status,
      target: target ? { ...target, lacking: lackingIn(project, referencesIn(id), target.optional) } : null,
      targetStudio: (targetStudioId && houses.get(targetStudioId)) || null,
      targetMemberId: project.targetMemberId,
      declinedByStudio: false,
      waitsAtStudio: null,
      ...atStudios?.get(id),
      source: sourceCopy && { ...sourceCopy, holdUntil: null, taken: false, ...holds.get(id) },
      sent: status === 'SENT' ? { artists: sentTo } : null,
      missing: status === 'DRAFT' ? missingItems(project) : [],
      originCity: project.originCity,
      changedAt: project.changedAt,
      contact: hasContact ? { name: contactName, email: contactEmail, phone: contactPhone } : null,
    };
  });
}

/** Artists who have received the projects. A colleague replaces the artist who passed the project on. */
async function recipientsOf(db: Database, projectIds: string[]) {
  const rows = await db
    .select({ projectId: submissions.projectId, card: CARD })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(inArray(submissions.projectId, projectIds), ne(submissions.state, 'PASSED')))
    .orderBy(submissions.receivedAt, artists.id);
  return Map.groupBy(rows, ({ projectId }) => projectId);
}

/**
 * Returns what the artist requires and the client hasn't answered. Only the form for one artist asks for all of this;
 * wanted posts and flash designs already say most of it.
 */
function lackingIn(
  { entryMode, conceptText, timeWindow, prefDays, hasExistingTattoo, notes }: ProjectRow,
  references: readonly ProjectReference[],
  optional: readonly RequestFormField[],
): string[] {
  if (entryMode !== 'DIRECT') return [];
  const has = (wanted: ReferenceKind) => references.some(({ kind }) => kind === wanted);
  const isLacking: Partial<Record<RequestFormField, boolean>> = {
    CONCEPT: !conceptText,
    REFERENCES: !has('REFERENCE'),
    AVAILABILITY: !timeWindow && !prefDays.length,
    EXISTING_TATTOO: hasExistingTattoo === true && !has('ZONE_PHOTO'),
    EXTRA_NOTES: !notes,
  };
  return REQUEST_FORM_FIELDS.filter(({ key }) => isLacking[key] && !optional.includes(key)).map(
    ({ label }) => label,
  );
}

type Target = Omit<NonNullable<Project['target']>, 'lacking'> & { optional: RequestFormField[] };

async function targetsById(db: Database, ids: readonly string[]): Promise<Map<string, Target>> {
  if (!ids.length) return new Map();
  const { acceptsCustom, acceptsCoverUp, notAccepting, formOptional: optional } = artistSettings;
  const rows = await db
    .select({ ...CARD, terms: { acceptsCustom, acceptsCoverUp, notAccepting, optional } })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(inArray(artists.id, [...ids]));
  return new Map(rows.map(({ terms, ...card }) => [card.id, { ...artistCard(card), ...terms }]));
}

async function studiosById(db: Database, ids: readonly string[]): Promise<Map<string, Named>> {
  if (!ids.length) return new Map();
  const { id, slug, name } = studios;
  const rows = await db
    .select({ id, slug, name })
    .from(studios)
    .where(inArray(id, [...ids]));
  return new Map(rows.map((studio) => [studio.id, studio]));
}

const present = (ids: readonly (string | null)[]) => ids.filter((id) => id !== null);
