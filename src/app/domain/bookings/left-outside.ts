import { translate } from '../translate.ts';

/** Says how many appointments are outside the hours or days just saved. */
export function leftOutside(n: number): string {
  return n === 1
    ? translate('Un appuntamento resta fuori.')
    : translate('{n} appuntamenti restano fuori.', { n });
}
