/** What an installation says about itself: in every page that it serves, and in the build for the phones. */
export interface Site {
  /** Where people open the site: the base of every link that is shared. */
  readonly webOrigin: string;
  /** Where the native shell finds the API. */
  readonly apiOrigin: string;
  /** The artists are invented ones. */
  readonly demoMode: boolean;
  /** People can sign in with Google. */
  readonly google: boolean;
  /** The Android test package can be downloaded. */
  readonly testApp: boolean;
  /** Phones get messages, whichever kind they are. */
  readonly push: boolean;
  readonly operator: Operator;
}

/** Who answers for the site. Empty where nobody has said so. */
export interface Operator {
  readonly name: string;
  readonly address: string;
  readonly email: string;
}
