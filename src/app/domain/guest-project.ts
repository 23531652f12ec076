import { msg } from './translate.ts';

/** For whoever looks for a project where only accounts find theirs. */
export const GUEST_PROJECT_TEXT = msg(
  'Hai inviato un progetto senza account? Lo apre il link nell’email che hai ricevuto quando l’hai inviato.',
);
