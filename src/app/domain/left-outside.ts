import { translate } from './translate.ts';

/** How many appointments don't fit into what was just saved. */
export function leftOutside(n: number): string {
  return n === 1
    ? translate('Un appuntamento resta fuori.')
    : translate('{n} appuntamenti restano fuori.', { n });
}
