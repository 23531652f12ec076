import { Type, type Static } from 'typebox';
import { MAX_NAME_LENGTH } from './limits.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import { LocaleCode } from './shared.ts';
import { StudioMembership } from './studios.ts';

/** The signed-in person. */
export const User = Type.Object({
  id: Type.String(),
  email: Type.String(),
  /** Whether it has shown to be the person's. Before, nothing of what was left for it without the account is theirs. */
  emailProven: Type.Optional(Type.Boolean()),
  name: Type.String(),
  /** Null until chosen. */
  locale: Nullable(LocaleCode),
  /** False for accounts that only ever signed in with Google. */
  hasPassword: Type.Boolean(),
  role: OneOf('ARTIST', 'CLIENT'),
  /** Set as soon as an artist profile exists: it decides between the artist's and the client's area. */
  artistSlug: Nullable(Type.String()),
  /** False until the first run has ended. */
  artistOnboarded: Type.Boolean(),
  studios: Type.Array(StudioMembership),
});
export type User = Static<typeof User>;

/** The tokens are there only for the native shell; a browser holds its session in cookies. */
export const AuthResponse = Type.Object({
  accessToken: Type.Optional(Type.String()),
  refreshToken: Type.Optional(Type.String()),
  user: User,
});
export type AuthResponse = Static<typeof AuthResponse>;

export const SessionProbe = Type.Object({
  user: Type.Optional(User),
  /** The session has run out but can be renewed. */
  refreshable: Type.Boolean(),
});
export type SessionProbe = Static<typeof SessionProbe>;

export const LoginBody = Body({ email: Type.String(), password: Type.String(), native: Type.Boolean() });
export type LoginBody = Static<typeof LoginBody>;

/** Name, address and password are refused with codes of their own, so nothing is measured here. */
export const RegisterRequest = Body({
  name: Type.String(),
  email: Type.String(),
  password: Type.String(),
  intent: OneOf('ARTIST', 'CLIENT'),
  /** Artists only, like the city. */
  studioName: Type.Optional(Text(1, MAX_NAME_LENGTH)),
  city: Type.Optional(Text(1, MAX_NAME_LENGTH)),
  native: Type.Boolean(),
});
export type RegisterRequest = Static<typeof RegisterRequest>;

/** Empty in a browser, whose cookie speaks. */
export const RefreshBody = Body({ refreshToken: Type.Optional(Type.String()) });
export type RefreshBody = Static<typeof RefreshBody>;

export const GoogleStartQuery = Type.Object({
  returnTo: Type.Optional(Type.String()),
  intent: Type.Optional(Type.String()),
  /** Of the page that leads there. */
  lang: Type.Optional(LocaleCode),
  /** SHA-256 of the secret that a phone's app keeps, in hex. */
  secretHash: Type.Optional(Type.String({ pattern: '^[0-9a-f]{64}$' })),
});
export type GoogleStartQuery = Static<typeof GoogleStartQuery>;

/** What a phone's app trades for its session: the code that came back from Google, and its own secret. */
export const GoogleSessionBody = Body({ code: Type.String(), secret: Type.String() });
export type GoogleSessionBody = Static<typeof GoogleSessionBody>;

export const GoogleCallbackQuery = Type.Object({
  state: Type.Optional(Type.String()),
  code: Type.Optional(Type.String()),
  error: Type.Optional(Type.String()),
});
export type GoogleCallbackQuery = Static<typeof GoogleCallbackQuery>;

export const ForgotPasswordBody = Body({ email: Type.String(), locale: LocaleCode });
export type ForgotPasswordBody = Static<typeof ForgotPasswordBody>;

export const ResetLinkStatus = Type.Object({
  status: OneOf('VALID', 'EXPIRED', 'USED', 'REPLACED', 'INVALID'),
});
export type ResetLinkStatus = Static<typeof ResetLinkStatus>;

export const ResetPasswordBody = Body({
  token: Type.String(),
  password: Type.String(),
  native: Type.Boolean(),
});
export type ResetPasswordBody = Static<typeof ResetPasswordBody>;

export const ConfirmEmailBody = Body({ token: Type.String() });
export type ConfirmEmailBody = Static<typeof ConfirmEmailBody>;

export const LocaleBody = Body({ locale: LocaleCode });
export type LocaleBody = Static<typeof LocaleBody>;

/** The push token of a phone. */
export const DeviceRegistration = Body({ platform: OneOf('IOS', 'ANDROID'), token: Text(1, 500) });
export type DeviceRegistration = Static<typeof DeviceRegistration>;

/**
 * What a push carries: all texts. The first usable one of `link`, `url` and `path` is opened, an address
 * within the app or an https address on the web origin; else the ids tell where to go.
 */
export const PushData = Type.Partial(
  Type.Object({
    link: Type.String(),
    url: Type.String(),
    path: Type.String(),
    kind: Type.String(),
    audience: OneOf('CLIENT', 'ARTIST'),
    studioId: Type.String(),
    requestId: Type.String(),
    submissionId: Type.String(),
    bookingId: Type.String(),
    appointmentId: Type.String(),
    projectToken: Type.String(),
    token: Type.String(),
    artistSlug: Type.String(),
  }),
);
export type PushData = Static<typeof PushData>;
