/** Lower-cases the text and removes accents. Letters such as ß and ø stay as they are. */
export function foldAccents(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
}

/** Replaces everything but letters and digits with dashes. Expects the result of `foldAccents`. */
export function dashed(folded: string): string {
  return folded.replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');
}

export function slugify(text: string): string {
  return dashed(foldAccents(text).replaceAll('&', ' and '));
}
