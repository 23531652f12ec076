import type { SettingRow } from '../../../ui/settings-row-model.ts';
import { accountRows, notificationRows, paymentRows } from './account-rows.ts';
import { availabilityRows } from './availability-rows.ts';
import { bookingRows } from './booking-rows.ts';
import { booksRows } from './books-rows.ts';
import { requestRows } from './request-rows.ts';
import type { SettingsRowContext } from './row-parts.ts';
import type { SettingsGroupId } from './settings-groups.ts';

const ROWS: Readonly<Record<SettingsGroupId, (context: SettingsRowContext) => SettingRow[]>> = {
  prenotazioni: bookingRows,
  richieste: requestRows,
  disponibilita: availabilityRows,
  books: booksRows,
  pagamenti: paymentRows,
  notifiche: notificationRows,
  account: accountRows,
};

/** What a group of the settings shows. */
export function settingsRows(group: SettingsGroupId, context: SettingsRowContext): SettingRow[] {
  return ROWS[group](context);
}
