export interface PreregistrationQuestion {
  readonly kind: 'one' | 'many';
  /** Maximum number of options that can be selected. Unlimited if absent. */
  readonly max?: number;
  readonly options: readonly string[];
}

/** The choice questions of the pre-registration. `PREREG_STEPS` sets their order. */
export const PREREGISTRATION_SURVEY = {
  workMode: { kind: 'one', options: ['OWNER', 'RESIDENT', 'GUEST', 'PRIVATE'] },
  teamSize: { kind: 'one', options: ['SOLO', 'T2_3', 'T4_6', 'T7_PLUS'] },
  experience: { kind: 'one', options: ['Y0_2', 'Y2_5', 'Y5_10', 'Y10_PLUS'] },
  channels: {
    kind: 'many',
    options: [
      'INSTAGRAM',
      'WHATSAPP',
      'EMAIL',
      'PHONE',
      'IN_STUDIO',
      'WEBSITE',
      'WORD_OF_MOUTH',
      'OTHER_APPS',
    ],
  },
  weeklyRequests: { kind: 'one', options: ['R0_5', 'R5_15', 'R15_30', 'R30_PLUS'] },
  adminHours: { kind: 'one', options: ['H0_2', 'H2_5', 'H5_10', 'H10_PLUS'] },
  calendar: { kind: 'many', options: ['PAPER', 'GOOGLE_APPLE', 'SOFTWARE', 'NOTES', 'RECEPTION'] },
  books: { kind: 'one', options: ['OPEN', 'SOME_DATES', 'WAITLIST', 'CLOSED'] },
  deposit: { kind: 'many', options: ['NONE', 'CASH', 'BANK', 'PAYPAL', 'SATISPAY', 'CARD'] },
  problems: {
    kind: 'many',
    max: 3,
    options: [
      'VAGUE_REQUESTS',
      'DM_CHASING',
      'NO_SHOW',
      'LAST_MINUTE',
      'GHOST_QUOTES',
      'CALENDAR_MESS',
      'NEW_CLIENTS',
      'GUEST_ORGANISING',
      'PAPERWORK',
    ],
  },
  features: {
    kind: 'many',
    max: 3,
    options: [
      'REQUESTS',
      'DISCOVERY',
      'CALENDAR',
      'REMINDERS',
      'WAITLIST',
      'DEPOSITS',
      'FLASH',
      'GUEST',
      'WALKIN',
      'STUDIO',
      'CONSENTS',
      'PORTFOLIO',
    ],
  },
  device: { kind: 'one', options: ['PHONE', 'COMPUTER', 'TABLET', 'ALL'] },
  pricing: { kind: 'one', options: ['SUBSCRIPTION', 'COMMISSION', 'FREEMIUM', 'UNSURE'] },
  budget: { kind: 'one', options: ['FREE', 'UP_TO_10', 'E10_25', 'E25_50', 'OVER_50'] },
  involvement: { kind: 'many', options: ['BETA', 'CALL'] },
} as const satisfies Readonly<Record<string, PreregistrationQuestion>>;

export type PreregistrationQuestionId = keyof typeof PREREGISTRATION_SURVEY;

/** The free-text questions, with the maximum length of the answer. */
export const PREREGISTRATION_LIMITS = { missing: 500, notes: 1000 } as const;

/** Returns the campaign code from a link's `src` parameter, or null if it isn't valid. */
export function normalizeSourceCode(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const code = value.trim().toLowerCase();
  return /^[a-z0-9_-]{1,40}$/.test(code) ? code : null;
}
