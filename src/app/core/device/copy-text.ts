/** Copies text to the clipboard. Resolves to false if the browser doesn't allow it. */
export async function copyText(document: Document, text: string): Promise<boolean> {
  try {
    await document.defaultView?.navigator.clipboard.writeText(text);
    return true;
  } catch {
    return legacyCopy(document, text);
  }
}

/** Fallback for pages without HTTPS, where the Clipboard API isn't available. */
function legacyCopy(document: Document, text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; opacity: 0';
  // Append it to the open dialog, because text outside of it can't be selected.
  (document.querySelector('dialog') ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}
