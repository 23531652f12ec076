import type { Brief } from '../../../../contract/projects.ts';

/** Brief without any answers, for tests. */
export const EMPTY_BRIEF: Brief = {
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
};
