/** A heading's sentences, each to stand on a line of its own. */
export function inSentences(text: string): string[] {
  return text.replace(/\.\s+/g, '.\n').split('\n');
}
