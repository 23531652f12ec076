import { msg } from '../translate.ts';

/** Shown on the sign-in pages to clients who sent a project without an account. */
export const GUEST_PROJECT_TEXT = msg(
  'Hai inviato un progetto senza account? Lo apre il link nell’email che hai ricevuto quando l’hai inviato.',
);
