import { msg } from './translate.ts';

/** Review note of a claim that was rejected because another user got the profile. The app translates it. */
export const GIVEN_TO_ANOTHER = msg('Profilo assegnato a un altro richiedente');
