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

/** An email as its template returns it. Lines whose condition is false are left out. */
export interface Draft extends Omit<MailContent, 'lines'> {
  readonly lines: readonly Line[];
}

export type Line = string | false | 0 | null | undefined;

/** The notification settings that can switch an email off. */
type Switch = ClientNotificationKind | ArtistNotificationKey;

/** `write` runs in the recipient's language. Without `offBy`, the email can't be switched off. */
export const template = <Data>(write: (data: Data) => Draft, offBy?: Switch) => ({
  write(data: Data): MailContent {
    const content = write(data);
    return { ...content, lines: content.lines.flatMap((line) => line || []) };
  },
  offBy,
});
