import type { SettingRowChange } from '../../../ui/settings-row-model.ts';
import { accountRows, notificationRows, paymentRows } from './account-rows.ts';
import { availabilityRows } from './availability-rows.ts';
import { bookingRows } from './booking-rows.ts';
import { booksRows } from './books-rows.ts';
import type { SettingsIntent } from './intents.ts';
import { requestRows } from './request-rows.ts';
import type { SettingsRow, SettingsRowContext } from './row-parts.ts';
import type { SettingsGroupId } from './settings-groups.ts';

const ROWS: Readonly<Record<SettingsGroupId, (context: SettingsRowContext) => SettingsRow[]>> = {
  prenotazioni: bookingRows,
  richieste: requestRows,
  disponibilita: availabilityRows,
  books: booksRows,
  pagamenti: paymentRows,
  notifiche: notificationRows,
  account: accountRows,
};

/** What a group of the settings shows. */
export function settingsRows(group: SettingsGroupId, context: SettingsRowContext): SettingsRow[] {
  return ROWS[group](context);
}

/** What a touch of a row asks for; null when it changes nothing. */
export function intentFor(change: SettingRowChange, context: SettingsRowContext): SettingsIntent | null {
  const row = Object.values(ROWS)
    .flatMap((rowsOf) => rowsOf(context))
    .find(({ id }) => id === change.id);
  if (!row || !('asks' in row) || ('blocked' in row && row.blocked)) return null;
  // A row is touched only in the ways of its kind.
  const asks = row.asks as (touch: SettingRowChange) => SettingsIntent | null;
  return asks(change);
}
