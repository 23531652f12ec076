import { msg } from './translate.ts';

/** Note that the server stores with a claim when someone else was given the profile. The app translates it. */
export const GIVEN_TO_ANOTHER = msg('Profilo assegnato a un altro richiedente');
