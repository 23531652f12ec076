// One bundle, because on a slow connection many small files take longer than a few more kilobytes.
export { AccountPage } from './account/account.ts';
export { AvvisiPage } from './alerts/avvisi.ts';
export { AppuntamentiPage } from './appointments/appuntamenti.ts';
