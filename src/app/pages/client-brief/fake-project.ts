import type { Match, Project, Proposal, Reply } from '../../../../contract/projects.ts';

/** An empty draft that is open to any artist, for tests. */
export function fakeProject(changes: Partial<Project> = {}): Project {
  return {
    publicToken: 't1',
    status: 'DRAFT',
    entryMode: 'DISCOVERY',
    title: null,
    zones: [],
    sizeScope: null,
    sizeCm: null,
    sizeByZone: null,
    styles: [],
    styleUnsure: false,
    moods: [],
    budgetBand: null,
    budget: null,
    timeWindow: null,
    prefDays: [],
    prefTime: null,
    radiusKm: null,
    hasExistingTattoo: null,
    conceptText: null,
    notes: null,
    references: [],
    target: null,
    targetStudio: null,
    declinedByStudio: false,
    waitsAtStudio: false,
    targetMemberId: null,
    source: null,
    sent: null,
    missing: [],
    originCity: null,
    contact: null,
    ...changes,
  };
}

export function fakeMatch(id: string, changes: Partial<Match> = {}): Match {
  return {
    artist: { id, slug: id, displayName: id, photoUrl: null, booksStatus: 'OPEN' },
    score: 80,
    fitLabel: 'ALTA',
    distanceKm: 4,
    next: null,
    alertActive: false,
    flashCount: 0,
    reasons: [],
    checks: [{ code: 'STYLE', ok: true }],
    ...changes,
  };
}

/** What the artist "noa" answered; the state is its id too. */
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

/** 450 € for 3 hours, without dates and without a deposit. */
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
