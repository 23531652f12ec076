import { boolean, integer, jsonb, pgTable, text, uuid } from 'drizzle-orm/pg-core';
import { AlertKind } from '../../../contract/discovery.ts';
import type { PreRegAnswers } from '../../../contract/preregistrations.ts';
import { id, instant, locale, oneOf, stamp } from './columns.ts';

/** Belongs to an account or, for guests, to an email address. */
export const alertRules = pgTable('alert_rules', {
  id: id(),
  userId: uuid(),
  email: text(),
  locale: locale().notNull().default('it'),
  kind: oneOf(AlertKind.enum).notNull(),
  /** An artist id, design id, page slug, city slug, or 'style|city slug|km': one rule per owner and target. */
  target: text().notNull(),
  artistId: uuid(),
  flashId: uuid(),
  unclaimedSlug: text(),
  styleSlug: text(),
  radiusKm: integer(),
  city: text(),
  citySlug: text(),
  active: boolean().notNull().default(true),
  activeSince: stamp(),
  createdAt: stamp(),
});

/** The alerts that an account has received. */
export const alertEvents = pgTable('alert_events', {
  id: id(),
  userId: uuid().notNull(),
  kind: oneOf([
    'BOOKS_OPENED',
    'NEW_FLASH',
    'GUEST_SPOT',
    'SLOT_OPEN',
    'FLASH_AVAILABLE',
    'ARTIST_CLAIMED',
  ]).notNull(),
  occurredAt: instant().notNull(),
  artistId: uuid(),
  targetKind: text(),
  targetSlug: text(),
  data: jsonb().$type<Record<string, unknown>>(),
  /** Identifies what triggered the alert, e.g. 'claimed:<artist id>'. Nobody is notified twice of the same cause. */
  cause: text().notNull(),
});

export const preregistrations = pgTable('preregistrations', {
  id: id(),
  tokenHash: text().notNull(),
  name: text().notNull(),
  email: text().notNull(),
  phone: text().notNull(),
  city: text().notNull(),
  instagram: text(),
  source: text(),
  privacyAt: instant().notNull(),
  answers: jsonb().$type<PreRegAnswers>().notNull().default({}),
  completedAt: instant(),
  /** Whether the hidden field that only bots fill in was filled in. Such rows are kept but never listed. */
  trapped: boolean().notNull().default(false),
  createdAt: stamp(),
  changedAt: stamp(),
});
