/** The bare handle, also of "@nome" and of a pasted profile address with whatever follows the name. */
export function instagramFromInput(typed: string): string {
  return typed
    .trim()
    .replace(/^(https?:\/\/)?(www\.)?instagram\.com\//i, '')
    .replace(/^@/, '')
    .replace(/[/?#].*/s, '');
}
