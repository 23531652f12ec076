/** The address, when it is one that a browser opens as a page. Somebody else may have typed it. */
export function webLink(text: string | null | undefined): string | null {
  const url = parseUrl(text?.trim() ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}

/** An address as somebody types it, "https://" in front when it has none. Null when no page can be there. */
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

/** An address as other sites need it. One that is neither whole nor a path of ours is none. */
export function absoluteUrl(address: string | null | undefined, origin: string): string | undefined {
  if (/^https?:\/\//i.test(address ?? '')) return address ?? undefined;
  return address?.startsWith('/') ? origin + address : undefined;
}
