import type { ArtistRequest, ArtistRequestDetail, SentProposal } from '../../../../contract/requests.ts';
import { fakeProject } from '../client-brief/fake-project.ts';

/** A minimal new request for tests. */
export function fakeRequest(changes: Partial<ArtistRequest> = {}): ArtistRequest {
  return {
    id: 'r1',
    state: 'NEW',
    tab: 'nuove',
    micro: null,
    fit: 80,
    title: null,
    zones: [],
    styles: [],
    sizeCm: null,
    budget: null,
    timeWindow: null,
    proposal: null,
    changeRequestedAt: null,
    infoRequest: null,
    deposit: null,
    client: { firstName: 'Marta', lastInitial: 'R', city: 'Monza', distanceKm: null },
    decline: null,
    receivedAt: '2026-05-04T08:00:00.000Z',
    respondedAt: null,
    confirmed: false,
    bookedAt: null,
    chosenSlotAt: null,
    firstSessionAt: null,
    thread: { unread: 0 },
    ...changes,
  };
}

export function fakeRequestDetail(changes: Partial<ArtistRequestDetail> = {}): ArtistRequestDetail {
  return {
    ...fakeRequest(),
    fitLabel: 'BUONO',
    checks: [],
    strongSignal: null,
    notAcceptingMatch: null,
    radiusKm: null,
    conceptText: null,
    notes: null,
    references: [],
    designTaken: false,
    sessionAt: null,
    brief: fakeProject(),
    contactVisible: false,
    contact: null,
    clientPreference: null,
    answer: null,
    ...changes,
  };
}

/** 350 € for two sessions, with three dates to choose from. */
export const PROPOSAL: SentProposal = {
  priceCents: 35_000,
  estimatedHours: 3,
  sessions: 2,
  note: null,
  slots: [12, 13, 14].map((day) => ({ startsAt: `2026-05-${day}T12:30:00.000Z`, durationMin: 180 })),
  slotCount: 3,
  sentAt: '2026-05-03T10:00:00.000Z',
};

export const DECLINE: NonNullable<ArtistRequest['decline']> = {
  byClient: false,
  studio: null,
  passedTo: null,
  returned: false,
  reason: 'BOOKS_FULL',
  note: null,
  at: '2026-05-04T10:00:00.000Z',
};
