import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { translate } from '../../domain/translate.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import { isMissingError } from '../http/http.ts';
import { AuthService } from '../session/auth.ts';

/**
 * Returns an error handler for requests to a studio. A 403 or 404 may mean that the user's role has changed,
 * so it reloads the memberships, which updates the menu. Users who are no longer in the team are redirected
 * to their other studios and told why.
 */
export function membershipCheck(): (error: unknown) => void {
  const [auth, router, globalErrors] = [inject(AuthService), inject(Router), inject(GlobalErrors)];
  const openStudio = () => /^\/studio\/([\da-f-]{36})/.exec(router.url)?.[1];
  /** Prevents parallel checks: a page sends several requests, and all of them fail. */
  let looking = false;
  const lookAgain = async (id: string) => {
    const studio = auth.membership(id)?.name;
    const studios = await auth.loadStudios(true);
    if (studios.some((each) => each.id === id) || openStudio() !== id) return;
    await router.navigateByUrl('/studio', { replaceUrl: true });
    if (studio)
      globalErrors.show(() => translate('Non fai più parte del team di {studio}.', { studio }), null);
  };
  return (error) => {
    const id = openStudio();
    if (looking || !id || !isMissingError(error)) return;
    looking = true;
    void lookAgain(id).finally(() => (looking = false));
  };
}
