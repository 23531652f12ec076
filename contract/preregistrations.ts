import { Type, type Static } from 'typebox';
import { CITY_MAX, MAX_EMAIL_LENGTH, MAX_NAME_LENGTH } from './limits.ts';
import { Body, Nullable, Text } from './schema.ts';
import { Instant } from './shared.ts';

/** Keyed by question. An answer is a text, an option or a list of options. */
export const PreRegAnswers = Type.Record(
  Type.String(),
  Type.Union([Type.String(), Type.Array(Type.String())]),
);
export type PreRegAnswers = Static<typeof PreRegAnswers>;

export const PreRegBody = Body({
  name: Text(1, MAX_NAME_LENGTH),
  email: Type.String({ maxLength: MAX_EMAIL_LENGTH }),
  phone: Type.String({ maxLength: 30, pattern: '^(?=(?:\\D*\\d){6})[\\d ()+\\-]{6,}$' }),
  city: Text(1, CITY_MAX),
  privacy: Type.Literal(true),
  instagram: Type.Optional(Type.String({ pattern: '^[A-Za-z0-9._]{1,30}$' })),
  /** Campaign code of the link that the artist followed. Invalid codes are dropped. */
  source: Type.Optional(Type.String()),
  /** Honeypot: hidden from users, so only bots fill it in. */
  website: Type.Optional(Type.String()),
});
export type PreRegBody = Static<typeof PreRegBody>;

/** The token is required to change the answers. */
export const PreRegTicket = Type.Object({ id: Type.String(), token: Type.String() });
export type PreRegTicket = Static<typeof PreRegTicket>;

/** Unknown questions and options are dropped, and long answers are truncated. Nothing is rejected. */
export const PreRegUpdateBody = Body({
  token: Type.String(),
  answers: PreRegAnswers,
  /** Only sent with the last step. */
  complete: Type.Optional(Type.Literal(true)),
});
export type PreRegUpdateBody = Static<typeof PreRegUpdateBody>;

export const PreRegistration = Type.Object({
  id: Type.String(),
  createdAt: Instant,
  completedAt: Nullable(Instant),
  source: Nullable(Type.String()),
  name: Type.String(),
  email: Type.String(),
  city: Type.String(),
  instagram: Nullable(Type.String()),
  phone: Nullable(Type.String()),
  answers: PreRegAnswers,
});
export type PreRegistration = Static<typeof PreRegistration>;
