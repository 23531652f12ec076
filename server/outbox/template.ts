import type { ClientNotificationKind } from '../../contract/account.ts';
import type { ArtistNotificationKey } from '../../contract/settings.ts';
import type { CalendarEvent } from './calendar-file.ts';

/** What a mail says, in plain texts: the layout escapes them. */
export interface MailContent {
  readonly subject: string;
  /** One paragraph each. */
  readonly lines: readonly string[];
  /**
   * They begin with what somebody wrote, perhaps on their health. A phone gets the subject alone: on its way there the
   * message passes through its maker's servers, and then it stands on a locked screen.
   */
  readonly isPersonal?: boolean;
  /** Where the mail leads: a path of the app. */
  readonly action: { readonly label: string; readonly path: string };
  /** In a mail that an alert sends: the words that lead to where its reader can end such mails. */
  readonly endLabel?: string;
  /** Where such words lead in any other mail. */
  readonly endPath?: string;
  /** The targets of the rules that it came from. */
  readonly targets?: readonly string[];
  /** Goes along as a file for the reader's own calendar. */
  readonly event?: CalendarEvent;
}

/** The switches of an account's notifications that silence a mail. */
type Switch = ClientNotificationKind | ArtistNotificationKey;

interface Template<Data> {
  /** Runs in the recipient's language. */
  readonly write: (data: Data) => MailContent;
  /** Without a switch the mail always goes out. */
  readonly offBy?: Switch;
}

export const template = <Data>(write: Template<Data>['write'], offBy?: Switch): Template<Data> => ({
  write,
  offBy,
});
