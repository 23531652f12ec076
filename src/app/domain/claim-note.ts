import { msg } from './translate.ts';

/** What the server notes of a claim when the page has gone to somebody else. The app shows it in its own language. */
export const GIVEN_TO_ANOTHER = msg('Profilo assegnato a un altro richiedente');
