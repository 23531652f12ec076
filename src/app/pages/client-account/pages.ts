// One lazy-loaded chunk: on a slow connection, more requests cost more than a few kilobytes.
export { AccountPage } from './account/account.ts';
export { AvvisiPage } from './alerts/avvisi.ts';
export { AppuntamentiPage } from './appointments/appuntamenti.ts';
