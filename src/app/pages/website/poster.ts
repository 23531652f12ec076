/** Splits a heading into its sentences, one per line. */
export function inSentences(text: string): string[] {
  return text.replace(/\.\s+/g, '.\n').split('\n');
}
