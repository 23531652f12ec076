/**
 * Whether this is a click of the primary button without modifier keys. With one held, the browser handles the
 * link itself, such as by opening a new tab.
 */
export function isPlainClick({ button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent): boolean {
  return button === 0 && !metaKey && !ctrlKey && !shiftKey && !altKey;
}
