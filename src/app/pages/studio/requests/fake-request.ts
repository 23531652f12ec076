import type { StudioRequestDetail } from '../../../../../contract/studio-requests.ts';
import { EMPTY_BRIEF } from '../../../domain/brief/fake-brief.ts';

/** An unassigned request from a Monday in May, for tests. */
export function fakeRequest(changes: Partial<StudioRequestDetail> = {}): StudioRequestDetail {
  return {
    id: 'r1',
    state: 'UNASSIGNED',
    receivedAt: '2026-05-04T08:00:00.000Z',
    zones: [{ slug: 'avambraccio-dx', name: 'Avambraccio dx' }],
    placementLabel: 'Avambraccio dx',
    styles: [{ slug: 'fineline', name: 'Fineline' }],
    styleLabel: 'Fineline',
    sizeCm: 12,
    sizeLabel: '12 cm',
    budgetLabel: '300 – 600 €',
    availabilityLabel: 'Entro 3 mesi',
    clientShort: 'Marta R.',
    clientName: 'Marta R.',
    clientCity: 'Monza',
    brief: {
      ...EMPTY_BRIEF,
      entryMode: 'STUDIO',
      sizeCm: 12,
      conceptText: 'Un ramo d’ulivo',
      contact: null,
    },
    references: [],
    referenceCount: 0,
    notes: null,
    contact: null,
    source: 'STUDIO',
    assignedByName: null,
    submissionId: null,
    candidates: [],
    ...changes,
  };
}
