/** Settings of an installation that are included in every rendered page and in the phone apps. */
export interface Site {
  /** Public origin of the site, used in all shared links. */
  readonly webOrigin: string;
  /** Origin of the API for the phone apps. */
  readonly apiOrigin: string;
  /** The site shows invented artists. */
  readonly demoMode: boolean;
  /** Artists pre-register at `/`, because the marketplace isn't open yet. Its home page is at `/demo`. */
  readonly preregistration: boolean;
  /** Google sign-in is available. */
  readonly google: boolean;
  /** The Android test package can be downloaded. */
  readonly testApp: boolean;
  /** Push notifications work on both Android and iOS. */
  readonly push: boolean;
  readonly operator: Operator;
}

/** Who is responsible for the site. The fields are empty if not configured. */
export interface Operator {
  readonly name: string;
  readonly address: string;
  readonly email: string;
}
