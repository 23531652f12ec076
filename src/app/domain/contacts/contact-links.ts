/** Turns contact details typed by users into safe links. */
import { parseUrl } from './web-link.ts';

/** One contact of an artist or a studio, as shown in a row. */
export interface ContactLink {
  readonly kind: 'instagram' | 'website' | 'email' | 'phone';
  readonly label: string;
  readonly value: string;
  readonly href: string;
  /** The link opens another website. */
  readonly external: boolean;
}

/** "@nome" with a single at sign, or an empty string if there is no name. */
export function instagramHandle(typed: string | null | undefined): string {
  const name = instagramName(typed);
  return name && `@${name}`;
}

export function instagramProfileUrl(typed: string | null | undefined): string {
  const name = instagramName(typed);
  return name && `https://www.instagram.com/${encodeURIComponent(name)}/`;
}

function instagramName(typed: string | null | undefined): string {
  return (typed ?? '').trim().replace(/^@+/, '');
}

/** Minimum number of digits for a link to a phone number that wasn't validated on input. */
export const SHORTEST_PHONE = 5;

/** Returns a `tel:` link with only the digits and a leading plus. Empty if there are too few digits. */
export function phoneHref(typed: string, fewestDigits = 1): string {
  const dialled = typed.replace(/[^\d+]/g, '').replace(/(?!^)\+/g, '');
  return dialled.replace('+', '').length >= fewestDigits ? `tel:${dialled}` : '';
}

/** "studio.it", "studio.it:8080/chi-siamo" */
const BARE_HOST = /^[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)+(:\d+)?([/?#].*)?$/u;

/** Returns the full URL of a website, or an empty string if the text can't be one. */
export function safeExternalUrl(typed: string | null | undefined): string {
  const text = (typed ?? '').trim();
  if (/\s/.test(text)) return '';
  const isWhole = /^https?:\/\//i.test(text);
  const url = isWhole || BARE_HOST.test(text) ? parseUrl(isWhole ? text : `https://${text}`) : null;
  return url?.hostname.includes('.') ? url.href : '';
}

/** Shortens a URL for display: "studio.it/chi-siamo" */
export function displayUrl(address: string): string {
  const url = parseUrl(address);
  return url ? url.host.replace(/^www\./i, '') + url.pathname.replace(/\/+$/, '') : address;
}
