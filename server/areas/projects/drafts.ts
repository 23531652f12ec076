import { randomBytes } from 'node:crypto';
import { and, eq, inArray } from 'drizzle-orm';
import { BRIEF_TITLE_MAX, MAX_REFERENCES } from '../../../contract/limits.ts';
import type { DraftCreateBody, DraftPatch, ReferenceBody } from '../../../contract/projects.ts';
import { cityColumns } from '../../artists/derived-columns.ts';
import type { Caller } from '../../auth/sessions.ts';
import { fromNow } from '../../base/clock.ts';
import { Refusal } from '../../base/errors.ts';
import { acceptMoods, acceptStyles, acceptZones, distinct } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { projectReferences, projects, submissions } from '../../database/schema/projects.ts';
import { declinedByStudios } from '../../exchange/desk-requests.ts';
import {
  isSender,
  lockProject,
  NO_CONTACT,
  openProject,
  type ProjectRow,
} from '../../exchange/project-access.ts';
import { REFUSED_STATES } from '../../exchange/stages.ts';
import { acceptPicture } from '../../media/pictures.ts';
import { currentTarget, newTarget, NOWHERE } from './targets.ts';

type Who = Caller | null;

/** A project belongs to the account that makes it. Artists' accounts have no projects of their own. */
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
): Promise<ProjectRow> {
  const publicToken = randomBytes(32).toString('base64url');
  const [project] = await db
    .insert(projects)
    .values({ ...values, publicToken })
    .returning();
  return project;
}

/** Stores what has changed. Answers and target are saved together, or neither. */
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

/** For whatever changes it, which is noted: a guest's draft is deleted some time after its last change. */
async function lockDraft(tx: Database, token: string, caller: Who, from?: string): Promise<ProjectRow> {
  const { id, status, changedAt } = await lockProject(tx, token, caller);
  if (status !== 'DRAFT') throw new Refusal('ALREADY_SENT');
  if (from && from !== changedAt) throw new Refusal('STATE_CHANGED');
  const [draft] = await tx
    .update(projects)
    .set({ changedAt: fromNow() })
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

/** The answers as they are stored. What the client left out stays as it is. */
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

/** Where each zone has a size of its own, the project's size is that of the largest piece. */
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
 * A new draft with the same answers, pictures and target. Where that takes no briefs any more, as with a design
 * that is held or sold, the copy is open to any artist.
 */
export function duplicateProject(db: Database, token: string, caller: Who): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const source = await openProject(tx, token, caller);
    const { id, publicToken, status, sentAt, sentAsGuest, createdAt, changedAt, ownerId, ...answers } =
      source;
    const target = (await takesBriefs(tx, source)) ? {} : { ...NOWHERE, ...withoutDesign(source) };
    // Whoever else holds the link takes over the idea, not the person, and so does a copy that nobody owns.
    const newOwnerId = ownerOf(caller);
    const isOwn = caller && newOwnerId && newOwnerId === ownerId && isSender(caller, source);
    const contact = isOwn ? {} : NO_CONTACT;
    const copy = await insertProject(tx, {
      ...answers,
      ...target,
      ...contact,
      title: ownTitle(source),
      copyOf: source.copyOf ?? id,
      ownerId: newOwnerId,
    });
    const { url, name, kind, projectId, position } = projectReferences;
    const pictures = await tx
      .select({ url, name, kind })
      .from(projectReferences)
      .where(eq(projectId, id))
      .orderBy(position);
    if (pictures.length) {
      await tx.insert(projectReferences).values(
        pictures.map(({ name, ...picture }) => ({
          ...picture,
          name: isOwn ? name : '',
          projectId: copy.id,
        })),
      );
    }
    return copy;
  });
}

/** Who has declined the project doesn't take its copy either: the client was sent to look for others. */
async function takesBriefs(tx: Database, project: ProjectRow): Promise<boolean> {
  if ((await declinedByStudios(tx, [project.id])).size) return false;
  if (project.targetArtistId && (await hasRefused(tx, project.targetArtistId, project))) return false;
  try {
    return (await currentTarget(tx, project)).refusal === null;
  } catch (error) {
    if (error instanceof Refusal) return false;
    throw error;
  }
}

async function hasRefused(tx: Database, byArtist: string, { id }: ProjectRow): Promise<boolean> {
  const { projectId, artistId, state } = submissions;
  const refusal = and(eq(projectId, id), eq(artistId, byArtist), inArray(state, REFUSED_STATES));
  return (await tx.$count(submissions, refusal)) > 0;
}

/** A design is one tattoo, however many zones it crosses. Of anything else the client hasn't said so. */
const withoutDesign = ({ entryMode }: ProjectRow) => (entryMode === 'FLASH' ? { sizeScope: null } : {});

/** The name of the design or the wanted post that is answered, which may be longer than a project's. */
export const sourceTitle = ({ sourceCopy }: ProjectRow) =>
  sourceCopy && [...sourceCopy.title].slice(0, BRIEF_TITLE_MAX).join('');

/** What answers a design or a wanted post may bear its name: nobody else is asked for that. */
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
    const url = await acceptPicture(tx, body.url);
    const reference = { projectId: draft.id, url, name, kind };
    if (await tx.$count(projectReferences, isExactly(projectReferences, reference))) return draft;
    if (kind === 'ZONE_PHOTO') {
      await tx.delete(projectReferences).where(ofKind(draft, kind));
    } else if ((await tx.$count(projectReferences, ofKind(draft, kind))) >= MAX_REFERENCES) {
      throw new Refusal('INVALID');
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
