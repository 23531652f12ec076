/** Contacts as people typed them, made into links that lead nowhere but there. */
import { parseUrl } from './web-link.ts';

/** One way to reach somebody, as a row shows it. */
export interface ContactLink {
  readonly kind: 'instagram' | 'website' | 'email' | 'phone';
  readonly label: string;
  readonly value: string;
  readonly href: string;
  /** Leaves Vellora for another site. */
  readonly external: boolean;
}

/** "@nome", however many at signs were typed; empty without a name. */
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

/** With fewer digits a phone that nobody has checked is none. */
export const SHORTEST_PHONE = 5;

/** What a tap dials: the digits, and a plus that stands before all of them. Empty when there are too few. */
export function phoneHref(typed: string, fewestDigits = 1): string {
  const dialled = typed.replace(/[^\d+]/g, '').replace(/(?!^)\+/g, '');
  return dialled.replace('+', '').length >= fewestDigits ? `tel:${dialled}` : '';
}

/** "studio.it", "studio.it:8080/chi-siamo" */
const BARE_HOST = /^[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)+(:\d+)?([/?#].*)?$/u;

/** The full address of a website, or nothing when no browser would find one there. */
export function safeExternalUrl(typed: string | null | undefined): string {
  const text = (typed ?? '').trim();
  if (/\s/.test(text)) return '';
  const isWhole = /^https?:\/\//i.test(text);
  const url = isWhole || BARE_HOST.test(text) ? parseUrl(isWhole ? text : `https://${text}`) : null;
  return url?.hostname.includes('.') ? url.href : '';
}

/** An address as people read it: "studio.it/chi-siamo" */
export function displayUrl(address: string): string {
  const url = parseUrl(address);
  return url ? url.host.replace(/^www\./i, '') + url.pathname.replace(/\/+$/, '') : address;
}
