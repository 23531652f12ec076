import { eq } from 'drizzle-orm';
import { CHIP_MAX_COUNT, PAY_LINK_MAX } from '../../../contract/limits.ts';
import type {
  ArtistAccountPatch,
  ArtistNotificationPatch,
  ArtistSettings,
  BookingSettingsPatch,
  PaymentSettingsPatch,
  RequestSettingsPatch,
} from '../../../contract/settings.ts';
import { webLink } from '../../../src/app/domain/contacts/web-link.ts';
import type { ArtistRef } from '../../auth/person.ts';
import type { Caller } from '../../auth/sessions.ts';
import { changedList } from '../../base/changes.ts';
import { HttpError, violatedConstraint } from '../../base/errors.ts';
import { lockCalendar, settleCalendar } from '../../calendar/calendar-writes.ts';
import { widestHours } from '../../calendar/days.ts';
import { readDaysOff, readWeek } from '../../calendar/working-week.ts';
import { distinct } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artistSettings } from '../../database/schema/artists.ts';
import { toBooks } from '../artist-work/own-books.ts';
import { readWindows } from './work-windows.ts';

type SettingsRow = typeof artistSettings.$inferSelect;

const ofArtist = (artistId: string) => eq(artistSettings.artistId, artistId);

export async function readSettings(
  db: Database,
  artist: ArtistRef,
  { email, locale, hasPassword }: Pick<Caller, 'email' | 'locale' | 'hasPassword'>,
): Promise<ArtistSettings> {
  const [row] = await db.select().from(artistSettings).where(ofArtist(artist.id));
  const rules = await readWeek(db, artist.userId);
  const windows = await readWindows(db, artist.id);
  return {
    timezone: artist.timezone,
    booking: {
      deposit: {
        amountCents: row.depositCents,
        dueHours: row.depositDueHours as 24 | 48 | 72 | null,
        confirmOnDeposit: row.confirmOnDeposit,
        releaseUnpaidSlot: row.releaseUnpaidSlot,
      },
      cancellationHours: row.cancellationHours,
      bufferMin: row.bufferMin as 0 | 30 | 60,
      maxPerDay: row.maxPerDay as 1 | 2 | 3 | null,
      defaultBookingMin: row.defaultBookingMin,
    },
    requests: {
      accepting: {
        custom: row.acceptsCustom,
        flash: row.acceptsFlash,
        coverUp: row.acceptsCoverUp,
        consultation: row.acceptsConsultation,
      },
      lookingFor: row.lookingFor,
      notAccepting: row.notAccepting,
      minSizeCm: row.minSizeCm,
      minProjectCents: row.minProjectCents,
      sizeRangeCm: { max: row.maxSizeCm },
      priceRange: { minCents: row.priceMinCents, maxCents: row.priceMaxCents },
      form: { optional: row.formOptional },
      respondsInDays: row.respondsInDays,
    },
    availability: {
      rules,
      workdays: rules.map(({ weekday }) => weekday),
      window: widestHours(rules),
      unavailable: await readDaysOff(db, artist),
      guestSpots: windows.filter(({ kind }) => kind === 'GUEST_SPOT'),
      conventions: windows.filter(({ kind }) => kind === 'CONVENTION'),
    },
    books: toBooks(row),
    payments: {
      ...NO_PAYMENT_ACCOUNT,
      viaVellora: row.viaVellora,
      autoConfirmOnPayment: row.autoConfirmOnPayment,
      methods: row.paymentMethods,
      link: row.paymentLink,
      note: row.paymentNote,
      cancellationHours: row.cancellationHours,
    },
    notifications: {
      off: row.notificationsOff,
      smartRulesOff: row.smartRulesOff,
      appointmentReminderHours: row.appointmentReminderHours as 24 | 48 | 72,
      proposalReminderHours: row.proposalReminderHours as 12 | 24 | 48,
      marketingOptIn: row.marketingOptIn,
    },
    account: { email, currency: row.currency, locale, hasPassword, payoutConnected: false },
  };
}

/** Deposits are paid directly to the artist, so there is no payment account to connect. */
const NO_PAYMENT_ACCOUNT = { connected: false, connectAvailable: false, onlinePayouts: false };

/**
 * Saves the booking settings. A longer pause or fewer appointments per day leave less free time, so whatever
 * depends on it is updated too.
 */
export async function saveBookingSettings(
  db: Database,
  { id, userId }: ArtistRef,
  patch: BookingSettingsPatch,
): Promise<void> {
  await db.transaction(async (tx) => {
    await lockCalendar(tx, userId);
    await save(tx, id, patch);
    await settleCalendar(tx, userId);
  });
}

export async function savePaymentSettings(
  db: Database,
  artist: ArtistRef,
  { methods, link, note, from, ...patch }: PaymentSettingsPatch,
): Promise<void> {
  if (patch.viaVellora) throw new HttpError('UNAVAILABLE');
  await saveChanges(db, artist.id, ({ paymentMethods }) => ({
    ...patch,
    ...(methods && { paymentMethods: changedList(paymentMethods, methods, from?.methods) }),
    ...(link !== undefined && { paymentLink: link ? paymentLink(link) : null }),
    ...(note !== undefined && { paymentNote: note || null }),
  }));
}

/** Checks the payment link, because clients will open it. */
function paymentLink(link: string): string {
  const isPage = webLink(link) !== null && new URL(link).hostname.includes('.');
  if (!isPage || link.length > PAY_LINK_MAX) throw new HttpError('LINK_FORM');
  return link;
}

export async function saveRequestSettings(
  db: Database,
  artist: ArtistRef,
  { lookingFor, notAccepting, formOptional, from, ...patch }: RequestSettingsPatch,
): Promise<void> {
  await saveChanges(db, artist.id, (stored) => {
    const chips = (field: 'lookingFor' | 'notAccepting', wanted: string[]) =>
      withoutDoubles(changedList(stored[field], wanted, from?.[field], CHIP_MAX_COUNT));
    return {
      ...patch,
      ...(lookingFor && { lookingFor: chips('lookingFor', lookingFor) }),
      ...(notAccepting && { notAccepting: chips('notAccepting', notAccepting) }),
      ...(formOptional && {
        formOptional: changedList(stored.formOptional, formOptional, from?.formOptional),
      }),
    };
  });
}

function withoutDoubles(texts: readonly string[]): string[] {
  return [...new Map(texts.toReversed().map((text) => [text.toLowerCase(), text])).values()].reverse();
}

export async function saveNotificationSettings(
  db: Database,
  artist: ArtistRef,
  { off, smartRulesOff, from, ...patch }: ArtistNotificationPatch,
): Promise<void> {
  await saveChanges(db, artist.id, (stored) => ({
    ...patch,
    ...(off && { notificationsOff: distinct(changedList(stored.notificationsOff, off, from?.off)) }),
    ...(smartRulesOff && {
      smartRulesOff: distinct(changedList(stored.smartRulesOff, smartRulesOff, from?.smartRulesOff)),
    }),
  }));
}

export async function saveAccountSettings(
  db: Database,
  artist: ArtistRef,
  patch: ArtistAccountPatch,
): Promise<void> {
  await save(db, artist.id, patch);
}

/** Locks the settings and saves changes that depend on the stored values. */
async function saveChanges(
  db: Database,
  artistId: string,
  changesOf: (stored: SettingsRow) => Partial<SettingsRow>,
): Promise<void> {
  await db.transaction(async (tx) => {
    const [stored] = await tx.select().from(artistSettings).where(ofArtist(artistId)).for('update');
    await save(tx, artistId, changesOf(stored));
  });
}

async function save(db: Database, artistId: string, changes: Partial<SettingsRow>): Promise<void> {
  if (!Object.keys(changes).length) return;
  try {
    await db.update(artistSettings).set(changes).where(ofArtist(artistId));
  } catch (error) {
    // The minimum price is above the maximum. If the request changes only one of them, another device may
    // have changed the other one.
    const areBothNamed = 'priceMinCents' in changes && 'priceMaxCents' in changes;
    throw violatedConstraint(error) ? new HttpError(areBothNamed ? 'INVALID' : 'STATE_CHANGED') : error;
  }
}
