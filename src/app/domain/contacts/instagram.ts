/** Extracts the handle from "@nome" or from a pasted profile URL. */
export function instagramFromInput(typed: string): string {
  return typed
    .trim()
    .replace(/^(https?:\/\/)?(www\.)?instagram\.com\//i, '')
    .replace(/^@/, '')
    .replace(/[/?#].*/s, '');
}
