// npm run native: builds the pages for the phone apps, and copies them to the projects in android/ and ios/. The
// variables are explained in docs/phone-apps.md.
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { ensurePackages, root, runNow } from './project.mjs';

const { WEB_ORIGIN, API_ORIGIN = WEB_ORIGIN, NATIVE_PUSH } = process.env;
if (!WEB_ORIGIN?.startsWith('https://')) {
  console.error("Set WEB_ORIGIN to the site's https URL.");
  process.exit(1);
}

const { OPERATOR_NAME = '', OPERATOR_ADDRESS = '', OPERATOR_EMAIL = '' } = process.env;
const site = {
  webOrigin: new URL(WEB_ORIGIN).origin,
  apiOrigin: new URL(API_ORIGIN).origin,
  demoMode: false,
  // Keeps the marketplace's home page at `/demo`, because the apps have a start page of their own.
  preregistration: true,
  google: Boolean(process.env.GOOGLE_CLIENT_ID),
  testApp: false,
  push: NATIVE_PUSH === 'on',
  operator: { name: OPERATOR_NAME, address: OPERATOR_ADDRESS, email: OPERATOR_EMAIL },
};

ensurePackages();
runNow('ng', ['build', '--output-path', 'dist/native', '--define', `VELLORA_SITE=${JSON.stringify(site)}`]);
// Phones have no server that renders pages, so start with the empty page.
const pages = join(root, 'dist', 'native', 'browser');
copyFileSync(join(pages, 'index.csr.html'), join(pages, 'index.html'));
runNow('cap', ['sync']);
