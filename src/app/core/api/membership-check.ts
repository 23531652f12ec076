import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { translate } from '../../domain/translate.ts';
import { httpStatus } from '../http.ts';
import { MissedFailures } from '../missed-failures.ts';
import { AuthService } from '../session/auth.ts';

/**
 * Somebody's role may change while a page of the studio is open: a refusal brings the menu up to date. Whoever was
 * taken out of the team is led to the studios that are left, and told so.
 */
export function membershipCheck(): (error: unknown) => void {
  const [auth, router, missed] = [inject(AuthService), inject(Router), inject(MissedFailures)];
  const openStudio = () => /^\/studio\/([\da-f-]{36})/.exec(router.url)?.[1];
  /** A page asks for several things, and all of them are refused. */
  let looking = false;
  const lookAgain = async (id: string) => {
    const studio = auth.membership(id)?.name;
    const studios = await auth.loadStudios(true);
    if (studios.some((each) => each.id === id) || openStudio() !== id) return;
    await router.navigateByUrl('/studio', { replaceUrl: true });
    if (studio) missed.tell(() => translate('Non fai più parte del team di {studio}.', { studio }), null);
  };
  return (error) => {
    const [status, id] = [httpStatus(error), openStudio()];
    if (looking || !id || (status !== 403 && status !== 404)) return;
    looking = true;
    void lookAgain(id).finally(() => (looking = false));
  };
}
