import type { Site } from '../../contract/site.ts';
import type { Settings } from '../base/settings.ts';

/** The facts about this installation that its pages need. */
export function describeSite(
  { webOrigin, apiOrigin, preregistration, google, firebase, apple, apkFile, operator }: Settings,
  demoMode: boolean,
): Site {
  return {
    webOrigin,
    apiOrigin,
    demoMode,
    preregistration,
    google: google !== null,
    testApp: apkFile !== null,
    push: firebase !== null && apple !== null,
    operator,
  };
}
