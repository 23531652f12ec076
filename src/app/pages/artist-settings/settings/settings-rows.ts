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

export function settingsRows(group: SettingsGroupId, context: SettingsRowContext): SettingsRow[] {
  return ROWS[group](context);
}

/** Returns the intent for a changed row, or null if there is nothing to do. */
export function intentFor(change: SettingRowChange, context: SettingsRowContext): SettingsIntent | null {
  const row = Object.values(ROWS)
    .flatMap((rowsOf) => rowsOf(context))
    .find(({ id }) => id === change.id);
  if (!row || !('asks' in row) || ('blocked' in row && row.blocked)) return null;
  // Safe cast, because a row only emits changes of its own kind.
  const asks = row.asks as (touch: SettingRowChange) => SettingsIntent | null;
  return asks(change);
}
