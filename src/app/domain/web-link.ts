/** The address, when it is one that a browser opens as a page. Somebody else may have typed it. */
export function webLink(text: string | null | undefined): string | null {
  const url = URL.parse(text?.trim() ?? '');
  return url && /^https?:$/.test(url.protocol) ? url.href : null;
}
