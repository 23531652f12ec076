import type { ClientNotificationKind } from '../../contract/account.ts';
import type { ArtistNotificationKey } from '../../contract/settings.ts';
import type { CalendarEvent } from './calendar-file.ts';

/** Content of an email, as plain text. `renderMail` escapes it. */
export interface MailContent {
  readonly subject: string;
  /** One paragraph each. */
  readonly lines: readonly string[];
  /**
   * The lines start with something that a user wrote, perhaps about their health. A push notification then
   * contains only the subject, because it passes through the servers of the phone's maker and is shown on a
   * locked screen.
   */
  readonly isPersonal?: boolean;
  /** The main link of the email, to a path in the app. */
  readonly action: { readonly label: string; readonly path: string };
  /**
   * Label of the small link at the end. By default it leads to the recipient's alerts, where they can end
   * such emails.
   */
  readonly endLabel?: string;
  /** Path of the small link at the end, if it leads somewhere else. */
  readonly endPath?: string;
  /** Targets of the alert rules that caused the email. Unsubscribing ends these rules. */
  readonly targets?: readonly string[];
  /** Attached as a file for the recipient's own calendar. */
  readonly event?: CalendarEvent;
}

/** The notification settings that can switch an email off. */
type Switch = ClientNotificationKind | ArtistNotificationKey;

interface Template<Data> {
  /** Runs in the recipient's language. */
  readonly write: (data: Data) => MailContent;
  /** If absent, the email can't be switched off. */
  readonly offBy?: Switch;
}

export const template = <Data>(write: Template<Data>['write'], offBy?: Switch): Template<Data> => ({
  write,
  offBy,
});
