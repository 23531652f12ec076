import { PAY_LINK_MAX } from '../../../../../contract/limits.ts';
import { parseUrl } from '../../../domain/web-link.ts';

/** An address is often typed without what it begins with. */
export function normalizePayLink(typed: string): string {
  const text = typed.trim();
  return !text || /^https?:\/\//i.test(text) ? text : `https://${text}`;
}

/** Empty is no link, which is fine too. */
export function payLinkValid(typed: string): boolean {
  const link = normalizePayLink(typed);
  return !link || (link.length <= PAY_LINK_MAX && parseUrl(link)?.hostname.includes('.') === true);
}
