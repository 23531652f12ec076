import { Type, type Static } from 'typebox';
import { MAX_NAME_LENGTH } from './limits.ts';
import { Body, Nullable, OneOf, Text } from './schema.ts';
import { LocaleCode } from './shared.ts';
import { StudioMembership } from './studios.ts';

/** The signed-in user. */
export const User = Type.Object({
  id: Type.String(),
  email: Type.String(),
  /**
   * Whether the email address is verified. Until then, the user can't see records that only this email address links to
   * the account.
   */
  emailProven: Type.Optional(Type.Boolean()),
  name: Type.String(),
  /** Null until the user chooses a language. */
  locale: Nullable(LocaleCode),
  /** False for users who can only sign in with Google. */
  hasPassword: Type.Boolean(),
  role: OneOf('ARTIST', 'CLIENT'),
  /** Set once an artist profile exists. Decides whether the user sees the artist's or the client's area. */
  artistSlug: Nullable(Type.String()),
  /** False until onboarding is complete. */
  artistOnboarded: Type.Boolean(),
  studios: Type.Array(StudioMembership),
});
export type User = Static<typeof User>;

/** Only the phone app gets the tokens here. Browsers get them as cookies. */
export const AuthResponse = Type.Object({
  accessToken: Type.Optional(Type.String()),
  refreshToken: Type.Optional(Type.String()),
  user: User,
});
export type AuthResponse = Static<typeof AuthResponse>;

export const SessionProbe = Type.Object({
  user: Type.Optional(User),
  /** Whether the session can be renewed, even if its access token has expired. */
  refreshable: Type.Boolean(),
});
export type SessionProbe = Static<typeof SessionProbe>;

export const LoginBody = Body({ email: Type.String(), password: Type.String(), native: Type.Boolean() });
export type LoginBody = Static<typeof LoginBody>;

/** Name, email address and password have error codes of their own, so the schema doesn't check their length. */
export const RegisterRequest = Body({
  name: Type.String(),
  email: Type.String(),
  password: Type.String(),
  intent: OneOf('ARTIST', 'CLIENT'),
  /** `studioName` and `city` are only for artists. */
  studioName: Type.Optional(Text(1, MAX_NAME_LENGTH)),
  city: Type.Optional(Text(1, MAX_NAME_LENGTH)),
  native: Type.Boolean(),
});
export type RegisterRequest = Static<typeof RegisterRequest>;

/** Empty in browsers, which send the token as a cookie. */
export const RefreshBody = Body({ refreshToken: Type.Optional(Type.String()) });
export type RefreshBody = Static<typeof RefreshBody>;

export const GoogleStartQuery = Type.Object({
  returnTo: Type.Optional(Type.String()),
  intent: Type.Optional(Type.String()),
  /** Language of the page that the user came from. */
  lang: Type.Optional(LocaleCode),
  /** SHA-256 hash of the phone app's secret, in hex. */
  secretHash: Type.Optional(Type.String({ pattern: '^[0-9a-f]{64}$' })),
});
export type GoogleStartQuery = Static<typeof GoogleStartQuery>;

/** The phone app exchanges the code from Google and its own secret for a session. */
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

/** Registers a phone's push token. */
export const DeviceRegistration = Body({ platform: OneOf('IOS', 'ANDROID'), token: Text(1, 500) });
export type DeviceRegistration = Static<typeof DeviceRegistration>;

/**
 * Data of a push notification. All values are strings. The app opens the first of `link`, `url` and `path` that is set,
 * if it is a path within the app or an https URL on the web origin. Otherwise, the other fields decide which page
 * opens.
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
