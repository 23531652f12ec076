import { randomBytes } from 'node:crypto';
import { and, eq, inArray } from 'drizzle-orm';
import { BRIEF_TITLE_MAX, MAX_REFERENCES } from '../../../contract/limits.ts';
import type { DraftCreateBody, DraftPatch, ReferenceBody } from '../../../contract/projects.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import type { Caller } from '../../auth/sessions.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { acceptMoods, acceptStyles, acceptZones, distinct } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { projectReferences, projects, submissions } from '../../database/schema/projects.ts';
import { acceptImage } from '../../media/images.ts';
import { statusAtStudios } from '../../submissions/lifecycle/studio-requests.ts';
import {
  isSender,
  lockProject,
  NO_CONTACT,
  openProject,
  type ProjectRow,
} from '../../submissions/project-access.ts';
import { REFUSED_STATES } from '../../submissions/stages.ts';
import { currentTarget, newTarget, NO_TARGET } from './targets.ts';

type Who = Caller | null;

/**
 * Id of the account that a new project belongs to. Null for guests and for artists, whose accounts have no projects.
 */
export const ownerOf = (caller: Who): string | null => (caller && !caller.artist ? caller.id : null);

export async function createDraft(db: Database, body: DraftCreateBody, caller: Who): Promise<ProjectRow> {
  const { columns, answers } = await newTarget(db, body);
  return insertProject(db, {
    ...columns,
    ...answers,
    ...originColumns(body.origin),
    ownerId: ownerOf(caller),
  });
}

function originColumns(origin: DraftCreateBody['origin']) {
  if (!origin) return {};
  const { city, citySlug } = cityColumns(origin.city);
  return { originCity: city, originCitySlug: citySlug };
}

async function insertProject(
  db: Database,
  values: Omit<typeof projects.$inferInsert, 'id' | 'publicToken'>,
  publicToken = randomBytes(32).toString('base64url'),
): Promise<ProjectRow> {
  const [project] = await db
    .insert(projects)
    .values({ ...values, publicToken })
    .returning();
  return project;
}

/** Saves changed answers and a changed target in one transaction. */
export function updateDraft(
  db: Database,
  token: string,
  { from, ...patch }: DraftPatch,
  caller: Who,
): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const draft = await lockDraft(tx, token, caller, from);
    const values = {
      ...acceptAnswers(patch),
      ...sizesOf({ ...draft, ...patch }),
      ...(await changedTarget(tx, draft, patch)),
    };
    if (patch.hasExistingTattoo === false) {
      await tx.delete(projectReferences).where(ofKind(draft, 'ZONE_PHOTO'));
    }
    const [updated] = await tx.update(projects).set(values).where(eq(projects.id, draft.id)).returning();
    return updated;
  });
}

/** Locks a draft for a change and updates `changedAt`. Guests' drafts are deleted some time after their last change. */
async function lockDraft(tx: Database, token: string, caller: Who, from?: string): Promise<ProjectRow> {
  const { id, status, changedAt } = await lockProject(tx, token, caller);
  if (status !== 'DRAFT') throw new HttpError('ALREADY_SENT');
  if (from && from !== changedAt) throw new HttpError('STATE_CHANGED');
  const [draft] = await tx
    .update(projects)
    .set({ changedAt: isoNow() })
    .where(eq(projects.id, id))
    .returning();
  return draft;
}

async function changedTarget(tx: Database, draft: ProjectRow, patch: DraftPatch) {
  const { entryMode, targetArtistSlug, sourceWantedId, sourceFlashId, targetStudioSlug } = patch;
  if (!entryMode && !targetArtistSlug && !sourceWantedId && !sourceFlashId && !targetStudioSlug) return {};
  const { columns } = await newTarget(tx, { ...patch, entryMode: entryMode ?? draft.entryMode }, draft);
  return columns;
}

/** Validates the answers and converts them to columns. Absent ones stay unchanged. */
function acceptAnswers(patch: DraftPatch): Partial<typeof projects.$inferInsert> {
  const { zoneSlugs, styleSlugs, moodSlugs, sizeByZone, prefDays, conceptText, notes, title, ...rest } =
    patch;
  const { origin, entryMode, targetArtistSlug, sourceWantedId, sourceFlashId, ...others } = rest;
  const { targetStudioSlug, targetMemberId, ...plain } = others;
  const styles = styleSlugs && acceptStyles(styleSlugs);
  const moods = moodSlugs && acceptMoods(moodSlugs);
  if (sizeByZone) acceptZones(Object.keys(sizeByZone));
  return {
    ...plain,
    ...originColumns(origin),
    sizeByZone,
    zoneSlugs: zoneSlugs && acceptZones(zoneSlugs),
    styleSlugs: styles?.styleSlugs,
    moodSlugs: moods && distinct([...moods, ...(styles?.moodSlugs ?? [])]),
    prefDays: prefDays && distinct(prefDays),
    conceptText: emptyToNull(conceptText),
    notes: emptyToNull(notes),
    title: emptyToNull(title),
  };
}

/** If the zones have sizes of their own, the project's size is the largest. */
function sizesOf({ sizeCm, sizeByZone }: Pick<ProjectRow, 'sizeCm' | 'sizeByZone'>) {
  const sizes = Object.values(sizeByZone ?? {});
  return { sizeCm: sizes.length ? Math.max(...sizes) : sizeCm };
}

const emptyToNull = (text: string | null | undefined) => (text === '' ? null : text);

export async function deleteDraft(db: Database, token: string, caller: Who): Promise<void> {
  await db.transaction(async (tx) => {
    const draft = await lockDraft(tx, token, caller);
    await tx.delete(projects).where(eq(projects.id, draft.id));
  });
}

/**
 * Creates a new draft with the same answers, photos and target. If the target no longer accepts briefs, e.g. a design
 * that is held or sold, the copy is open to any artist.
 */
export function duplicateProject(
  db: Database,
  token: string,
  caller: Who,
  newToken?: string,
): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const source = await openProject(tx, token, caller);
    const { id, publicToken, status, sentAt, sentAsGuest, createdAt, changedAt, ownerId, ...answers } =
      source;
    const target = (await takesBriefs(tx, source)) ? {} : { ...NO_TARGET, ...withoutDesign(source) };
    // Other people with the link can copy the idea, but not the contact details. Copies without an owner don't include
    // them either.
    const newOwnerId = ownerOf(caller);
    const isOwn = caller && newOwnerId && newOwnerId === ownerId && isSender(caller, source);
    const contact = isOwn ? {} : NO_CONTACT;
    const values = { ...answers, ...target, ...contact, title: ownTitle(source), ownerId: newOwnerId };
    const copy = await insertProject(tx, { ...values, copyOf: source.copyOf ?? id }, newToken);
    const { url, name, kind, projectId, position } = projectReferences;
    const images = await tx
      .select({ url, name, kind })
      .from(projectReferences)
      .where(eq(projectId, id))
      .orderBy(position);
    if (images.length) {
      await tx.insert(projectReferences).values(
        images.map(({ name, ...picture }) => ({
          ...picture,
          name: isOwn ? name : '',
          projectId: copy.id,
        })),
      );
    }
    return copy;
  });
}

/** Whether the project's target accepts a copy. Artists and studios that declined the project don't get it again. */
async function takesBriefs(tx: Database, project: ProjectRow): Promise<boolean> {
  if ((await statusAtStudios(tx, [project.id])).get(project.id)?.declinedByStudio) return false;
  if (project.targetArtistId && (await hasRefused(tx, project.targetArtistId, project))) return false;
  try {
    return (await currentTarget(tx, project)).refusal === null;
  } catch (error) {
    if (error instanceof HttpError) return false;
    throw error;
  }
}

async function hasRefused(tx: Database, byArtist: string, { id }: ProjectRow): Promise<boolean> {
  const { projectId, artistId, state } = submissions;
  const refusal = and(eq(projectId, id), eq(artistId, byArtist), inArray(state, REFUSED_STATES));
  return (await tx.$count(submissions, refusal)) > 0;
}

/**
 * A design is always one tattoo. In a copy without the design, the client has to say whether several zones are one
 * tattoo.
 */
const withoutDesign = ({ entryMode }: ProjectRow) => (entryMode === 'FLASH' ? { sizeScope: null } : {});

/** Title of the design or wanted post behind the project, shortened to the maximum for projects. */
export const sourceTitle = ({ sourceCopy }: ProjectRow) =>
  sourceCopy && [...sourceCopy.title].slice(0, BRIEF_TITLE_MAX).join('');

/** Drops a title that comes from the design or wanted post, because a copy may go to other artists. */
const ownTitle = (project: ProjectRow) => (project.title === sourceTitle(project) ? null : project.title);

export function addReference(
  db: Database,
  token: string,
  body: ReferenceBody,
  caller: Who,
): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const draft = await lockDraft(tx, token, caller);
    const { kind, name } = body;
    const url = await acceptImage(tx, body.url);
    const reference = { projectId: draft.id, url, name, kind };
    if (await tx.$count(projectReferences, isExactly(projectReferences, reference))) return draft;
    if (kind === 'ZONE_PHOTO') {
      await tx.delete(projectReferences).where(ofKind(draft, kind));
    } else if ((await tx.$count(projectReferences, ofKind(draft, kind))) >= MAX_REFERENCES) {
      throw new HttpError('INVALID');
    }
    await tx.insert(projectReferences).values(reference);
    return draft;
  });
}

export function removeReference(db: Database, token: string, id: string, caller: Who): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const draft = await lockDraft(tx, token, caller);
    const { projectId } = projectReferences;
    await tx.delete(projectReferences).where(and(eq(projectReferences.id, id), eq(projectId, draft.id)));
    return draft;
  });
}

const ofKind = ({ id }: ProjectRow, kind: ReferenceBody['kind']) =>
  and(eq(projectReferences.projectId, id), eq(projectReferences.kind, kind));
