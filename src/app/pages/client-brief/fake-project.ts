import type {
  DraftPatch,
  Match,
  Place,
  Project,
  Proposal,
  ReferenceBody,
  Reply,
} from '../../../../contract/projects.ts';
import type { FakeServer } from '../../core/testing/fake-server.ts';
import { EMPTY_BRIEF } from '../../domain/brief/fake-brief.ts';
import { upperFirst } from '../../domain/intl-formats.ts';

/** Empty draft that is open to any artist, for tests. */
export function fakeProject(changes: Partial<Project> = {}): Project {
  return {
    publicToken: 't1',
    status: 'DRAFT',
    ...EMPTY_BRIEF,
    target: null,
    targetStudio: null,
    declinedByStudio: false,
    waitsAtStudio: null,
    targetMemberId: null,
    source: null,
    sent: null,
    missing: [],
    originCity: null,
    changedAt: '2026-05-08T08:00:00.000Z',
    contact: null,
    ...changes,
  };
}

/**
 * Fakes a draft on the server, which stores the changes that it is sent. Returns a function that changes the
 * draft as another device would.
 */
export function keepDraft(server: FakeServer, draft = fakeProject()): (patch: DraftPatch) => Project {
  let stored = draft;
  const change = (patch: DraftPatch) => (stored = patched(stored, patch));
  const changeShown = (patch: DraftPatch) =>
    patch.from && patch.from !== stored.changedAt
      ? { code: 'STATE_CHANGED', statusCode: 409, message: 'Nel frattempo è cambiato qualcosa.' }
      : change(patch);
  const address = `/projects/${draft.publicToken}`;
  server
    .on('POST /projects', change)
    .on(`GET ${address}`, () => stored)
    .on(`PATCH ${address}`, changeShown)
    .on(`POST ${address}/references`, (image: ReferenceBody) => {
      const references = [...stored.references, { id: `r${stored.references.length + 1}`, ...image }];
      return (stored = { ...patched(stored, {}), references });
    });
  return change;
}

function patched(project: Project, patch: DraftPatch): Project {
  const { from, zoneSlugs, styleSlugs, moodSlugs, origin, entryMode, ...answers } = patch;
  const { targetArtistSlug, targetStudioSlug, targetMemberId, sourceWantedId, sourceFlashId, ...rest } =
    answers;
  const named = (slugs: readonly string[]) => slugs.map((slug) => ({ slug, name: slug }));
  const sourceId = sourceFlashId ?? sourceWantedId;
  const kind = sourceFlashId ? ('FLASH' as const) : ('WANTED' as const);
  const terms = { acceptsCustom: true, acceptsCoverUp: true, notAccepting: [], lacking: [] };
  const person = { id: 'a1', photoUrl: null, booksStatus: null, ...terms };
  return {
    ...project,
    ...rest,
    changedAt: new Date(Math.max(Date.now(), Date.parse(project.changedAt) + 1)).toISOString(),
    ...(zoneSlugs && { zones: zoneSlugs.map((slug) => ({ slug, name: slug, regionId: '' })) }),
    ...(styleSlugs && { styles: named(styleSlugs) }),
    ...(moodSlugs && { moods: named(moodSlugs) }),
    ...(origin && { originCity: origin.city }),
    ...(entryMode && {
      entryMode,
      target: targetArtistSlug
        ? { ...person, slug: targetArtistSlug, displayName: upperFirst(targetArtistSlug) }
        : null,
      targetStudio: targetStudioSlug ? { slug: targetStudioSlug, name: upperFirst(targetStudioSlug) } : null,
      targetMemberId: targetMemberId ?? null,
      source: sourceId ? { ...FAKE_SOURCE, kind, id: sourceId } : null,
    }),
  };
}

export const FAKE_SOURCE = {
  title: 'Luna',
  styles: [],
  sizeMinCm: null,
  sizeMaxCm: null,
  priceCents: null,
  places: [],
  reducedRate: false,
  sessions: null,
  priceNote: null,
  holdUntil: null,
  taken: false,
};

export const FAKE_PLACE: Place = { venue: 'Casa', address: null, city: 'Milano', lat: null, lng: null };

export function fakeMatch(id: string, changes: Partial<Match> = {}): Match {
  return {
    artist: { id, slug: id, displayName: id, photoUrl: null, booksStatus: 'OPEN' },
    score: 80,
    fitLabel: 'ALTA',
    city: 'Monza',
    distanceKm: 4,
    next: null,
    alertActive: false,
    flashCount: 0,
    reasons: [],
    checks: [{ code: 'STYLE', ok: true }],
    ...changes,
  };
}

/** Reply of the artist "noa". Its id is the same as its state. */
export function fakeReply(state: Reply['state'], changes: Partial<Reply> = {}): Reply {
  return {
    submissionId: state,
    state,
    sentAt: '2026-05-03T10:00:00.000Z',
    passedFrom: null,
    infoRequest: null,
    proposal: null,
    changeRequestedAt: null,
    appointment: null,
    decline: null,
    suggestAlternatives: false,
    artist: {
      slug: 'noa',
      displayName: 'Noa Riva',
      photoUrl: null,
      studioName: null,
      city: null,
      respondsInDays: null,
    },
    ...changes,
  };
}

/** Proposal of 450 € for 3 hours, without dates or a deposit. */
export function fakeProposal(changes: Partial<Proposal> = {}): Proposal {
  return {
    quoteCents: 45_000,
    estimatedHours: 3,
    sessions: 1,
    note: null,
    sentAt: null,
    slotCount: 0,
    slots: [],
    deposit: null,
    cancellationHours: null,
    ...changes,
  };
}
