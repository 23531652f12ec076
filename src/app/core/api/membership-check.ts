import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { httpStatus } from '../http.ts';
import { AuthService } from '../session/auth.ts';

/**
 * Somebody's role may change while a page of the studio is open: a refusal brings the menu up to date. Whoever was
 * taken out of the team is led to the studios that are left.
 */
export function membershipCheck(): (error: unknown) => void {
  const [auth, router] = [inject(AuthService), inject(Router)];
  const openStudio = () => /^\/studio\/([\da-f-]{36})/.exec(router.url)?.[1];
  const lookAgain = async (id: string) => {
    const studios = await auth.loadStudios(true);
    const isMember = studios.some((studio) => studio.id === id);
    if (!isMember && openStudio() === id) await router.navigateByUrl('/studio', { replaceUrl: true });
  };
  return (error) => {
    const [status, id] = [httpStatus(error), openStudio()];
    if (id && (status === 403 || status === 404)) void lookAgain(id);
  };
}
