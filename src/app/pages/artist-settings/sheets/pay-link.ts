import { PAY_LINK_MAX } from '../../../../../contract/limits.ts';
import { parseUrl } from '../../../domain/contacts/web-link.ts';

/** Adds `https://` if the scheme is missing. */
export function normalizePayLink(typed: string): string {
  const text = typed.trim();
  return !text || /^https?:\/\//i.test(text) ? text : `https://${text}`;
}

/** An empty link is valid and means that there is none. */
export function payLinkValid(typed: string): boolean {
  const link = normalizePayLink(typed);
  return !link || (link.length <= PAY_LINK_MAX && parseUrl(link)?.hostname.includes('.') === true);
}
