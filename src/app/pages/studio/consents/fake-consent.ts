import type { Consent } from '../../../../../contract/consents.ts';

/** A form whose questionnaire hasn't been sent yet, for tests. */
export function fakeConsent(changes: Partial<Consent> = {}): Consent {
  return {
    id: 'c1',
    state: 'TO_SEND',
    sentAt: null,
    printedAt: null,
    canSend: true,
    canFill: true,
    isMinor: false,
    client: { firstName: 'Marta', lastInitial: 'R' },
    zones: [],
    style: null,
    title: null,
    artistName: 'Nina Ferri',
    startsAt: '2026-05-04T13:00:00.000Z',
    questions: ['READ_RISKS', 'NO_ANTICOAGULANTS', 'NO_ALLERGIES', 'PHOTO_CONSENT'],
    ...changes,
  };
}
