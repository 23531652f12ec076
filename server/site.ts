import type { Site } from '../contract/site.ts';
import type { Settings } from './base/settings.ts';

/** What the settings and the database make of this installation, as its pages tell it. */
export function describeSite(
  { webOrigin, apiOrigin, google, firebase, apple, apkFile, operator }: Settings,
  demoMode: boolean,
): Site {
  return {
    webOrigin,
    apiOrigin,
    demoMode,
    google: google !== null,
    testApp: apkFile !== null,
    push: firebase !== null && apple !== null,
    operator,
  };
}
