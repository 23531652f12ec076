// Fetched together: many small files cost a phone far from the server more than a few kilobytes.
export { AccountPage } from './account/account.ts';
export { AvvisiPage } from './alerts/avvisi.ts';
export { AppuntamentiPage } from './appointments/appuntamenti.ts';
