/** Artists who have pre-registered, and artists who claim a page about themselves. */
import { eq } from 'drizzle-orm';
import type { PreRegAnswers } from '../../contract/preregistrations.ts';
import { claimPage } from '../areas/directory/waiting.ts';
import { preregister, saveAnswers } from '../areas/preregistrations/registrations.ts';
import type { Database } from '../database/connect.ts';
import { preregistrations } from '../database/schema/alerts.ts';
import { profileClaims } from '../database/schema/artists.ts';
import { onDay } from './days.ts';

interface Newcomer {
  readonly name: string;
  readonly city: string;
  readonly source?: string;
  /** How many days ago. */
  readonly ago: number;
  readonly answers: PreRegAnswers;
  readonly complete?: true;
}

const NEWCOMERS: readonly Newcomer[] = [
  {
    name: 'Agnese Zamboletti',
    city: 'Monza',
    source: 'stand-fiera',
    ago: 1,
    complete: true,
    answers: {
      workMode: 'RESIDENT',
      teamSize: 'T4_6',
      experience: 'Y5_10',
      books: 'OPEN',
      channels: ['INSTAGRAM', 'WORD_OF_MOUTH'],
      weeklyRequests: 'R5_15',
      adminHours: 'H5_10',
      calendar: ['PAPER'],
      deposit: ['BANK', 'CASH'],
      problems: ['DM_CHASING', 'VAGUE_REQUESTS', 'NO_SHOW'],
      features: ['REQUESTS', 'WAITLIST', 'GUEST'],
      device: 'PHONE',
      missing: 'Sapere chi è disposto ad aspettare tre mesi.\nE chi no.',
      pricing: 'FREEMIUM',
      budget: 'E10_25',
      involvement: ['BETA', 'CALL'],
    },
  },
  {
    name: 'Corrado Pinzauti',
    city: 'Prato',
    source: 'stand-fiera',
    ago: 2,
    complete: true,
    answers: {
      workMode: 'OWNER',
      teamSize: 'T2_3',
      experience: 'Y10_PLUS',
      books: 'WAITLIST',
      channels: ['INSTAGRAM', 'WHATSAPP', 'IN_STUDIO'],
      weeklyRequests: 'R15_30',
      adminHours: 'H10_PLUS',
      calendar: ['GOOGLE_APPLE', 'NOTES'],
      deposit: ['CASH'],
      problems: ['NO_SHOW', 'LAST_MINUTE', 'PAPERWORK'],
      features: ['STUDIO', 'CONSENTS', 'CALENDAR'],
      device: 'ALL',
      pricing: 'SUBSCRIPTION',
      budget: 'E25_50',
      involvement: ['BETA'],
    },
  },
  {
    name: 'Miriam Ofelli',
    city: 'Palermo',
    source: 'cartolina',
    ago: 3,
    answers: { workMode: 'PRIVATE', teamSize: 'SOLO', channels: ['INSTAGRAM'] },
  },
  { name: 'Iacopo Tessarolo', city: 'Vicenza', ago: 5, answers: {} },
];

const CLAIMS = [
  { slug: 'ada-remoldini', instagram: 'ada.remoldini', email: 'ada.remoldini@example.org', ago: 3 },
  {
    slug: 'ada-remoldini',
    instagram: 'remoldini_tattoo_official',
    email: 'info.remoldini@example.org',
    ago: 1,
  },
  { slug: 'fausto-gherbizzi', instagram: 'faustogherbizzi', email: 'fausto@example.org', ago: 0 },
];

export async function welcomeNewcomers(tx: Database): Promise<void> {
  for (const { name, city, source, ago, answers, complete } of NEWCOMERS) {
    const handle = name.toLowerCase().replace(' ', '');
    const ticket = await preregister(tx, {
      ...{ name, city, source },
      email: `${handle}@example.org`,
      phone: '+39 333 0000000',
      instagram: handle,
      privacy: true,
    });
    await saveAnswers(tx, ticket.id, { token: ticket.token, answers, complete });
    const createdAt = onDay(-ago, 17);
    const completedAt = complete ? createdAt : null;
    await tx
      .update(preregistrations)
      .set({ createdAt, completedAt })
      .where(eq(preregistrations.id, ticket.id));
  }
  for (const { slug, instagram, email, ago } of CLAIMS) {
    await claimPage(tx, slug, { instagram, email }, { caller: null, locale: 'it' });
    await tx
      .update(profileClaims)
      .set({ createdAt: onDay(-ago, 9) })
      .where(eq(profileClaims.email, email));
  }
}
