import { copyText } from '../../core/copy-text.ts';

/** Hands a link to the device's share sheet, or to the clipboard where there is none. */
export async function shareLink(
  document: Document,
  title: string,
  url: string,
): Promise<'shared' | 'copied' | 'neither'> {
  try {
    if (typeof navigator.share === 'function') {
      await navigator.share({ title, url });
      return 'shared';
    }
  } catch (error) {
    // The person has closed the sheet.
    if ((error as Error).name === 'AbortError') return 'neither';
  }
  return (await copyText(document, url)) ? 'copied' : 'neither';
}
