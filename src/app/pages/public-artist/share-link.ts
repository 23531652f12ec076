import { copyText } from '../../core/device/copy-text.ts';

/** Opens the device's share sheet, or copies the link if that isn't possible. */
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
    // The user closed the share sheet.
    if ((error as Error).name === 'AbortError') return 'neither';
  }
  return (await copyText(document, url)) ? 'copied' : 'neither';
}
