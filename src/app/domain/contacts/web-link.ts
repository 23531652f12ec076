/**
 * Returns the URL if it is an HTTP(S) one, otherwise null. Other users may have typed it, so it must not run scripts.
 */
export function webLink(text: string | null | undefined): string | null {
  const url = parseUrl(text?.trim() ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}

/** Adds "https://" to a typed URL if it is missing. Null if the text can't be a URL. */
export function typedWebLink(typed: string | null | undefined): string | null {
  const text = typed?.trim() ?? '';
  const link = /^https?:\/\//i.test(text) ? text : `https://${text}`;
  return parseUrl(link)?.hostname.includes('.') ? link : null;
}

/** `URL.parse` for browsers that don't have it yet. */
export function parseUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}

/** Returns the full URL, for use outside the site. Undefined unless the input is a full URL or a path of this site. */
export function absoluteUrl(address: string | null | undefined, origin: string): string | undefined {
  if (/^https?:\/\//i.test(address ?? '')) return address ?? undefined;
  return address?.startsWith('/') ? origin + address : undefined;
}
