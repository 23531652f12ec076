import { sql } from 'drizzle-orm';
import { customType, text, uuid } from 'drizzle-orm/pg-core';
import { LocaleCode } from '../../../contract/shared.ts';
import { instantOf } from '../../base/clock.ts';

// The tables in this folder declare columns only. Checks, foreign keys and indexes live in the migrations.

/**
 * A moment, read and written as UTC text with milliseconds ("2026-05-04T08:00:00.000Z"): the form in which
 * it also leaves the server, so a row can be answered as it is and two moments compare as texts.
 */
export const instant = customType<{ data: string; driverData: string }>({
  dataType: () => 'timestamptz(3)',
  fromDriver: instantOf,
});

/** A moment that is "now" unless another one is given. */
export const stamp = () =>
  instant()
    .notNull()
    .default(sql`now()`);

export const id = () => uuid().primaryKey().defaultRandom();

export const oneOf = <const T extends [string, ...string[]]>(values: T) => text({ enum: values });

/** Any number of the given values, none by default. */
export const someOf = <const T extends [string, ...string[]]>(values: T) =>
  text({ enum: values }).array().notNull().default([]);

/** A list of free texts, empty by default. */
export const texts = () => text().array().notNull().default([]);

export const locale = () => oneOf(LocaleCode.enum);

/** A range of moments, its end excluded. */
export const timeRange = customType<{ data: string }>({ dataType: () => 'tstzrange' });
