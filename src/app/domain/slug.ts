/** Lower case without accents; letters that aren't a plain one with a mark (ß, ø) stay as they are. */
export function foldAccents(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
}

/** Joins what is left of a folded text with dashes. */
export function dashed(folded: string): string {
  return folded.replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');
}

export function slugify(text: string): string {
  return dashed(foldAccents(text).replaceAll('&', ' and '));
}
