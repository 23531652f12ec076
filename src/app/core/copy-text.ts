/** Puts a text on the clipboard; false when the browser doesn't let a page do that. */
export async function copyText(document: Document, text: string): Promise<boolean> {
  try {
    await document.defaultView?.navigator.clipboard.writeText(text);
    return true;
  } catch {
    return legacyCopy(document, text);
  }
}

/** The old way, for pages that aren't on a secure address. */
function legacyCopy(document: Document, text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; opacity: 0';
  // In the dialog: what lies outside of it can't be selected.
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
