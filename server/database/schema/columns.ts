import { sql } from 'drizzle-orm';
import { customType, text, uuid } from 'drizzle-orm/pg-core';
import { LocaleCode } from '../../../contract/shared.ts';
import { instantOf } from '../../base/clock.ts';

// The tables in this folder declare columns only. Checks, foreign keys and indexes live in the migrations.

/**
 * A time, read and written as a UTC string with milliseconds ("2026-05-04T08:00:00.000Z"). Responses use the
 * same format, so rows can be returned as they are, and times compared as strings.
 */
export const instant = customType<{ data: string; driverData: string }>({
  dataType: () => 'timestamptz(3)',
  fromDriver: instantOf,
});

/** A time that defaults to now. */
export const stamp = () =>
  instant()
    .notNull()
    .default(sql`now()`);

export const id = () => uuid().primaryKey().defaultRandom();

export const oneOf = <const T extends [string, ...string[]]>(values: T) => text({ enum: values });

/** A list of the given values, empty by default. */
export const someOf = <const T extends [string, ...string[]]>(values: T) =>
  text({ enum: values }).array().notNull().default([]);

/** A list of strings, empty by default. */
export const texts = () => text().array().notNull().default([]);

export const locale = () => oneOf(LocaleCode.enum);

/** A time range that excludes its end. */
export const timeRange = customType<{ data: string }>({ dataType: () => 'tstzrange' });
