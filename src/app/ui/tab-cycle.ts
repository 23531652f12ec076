const REACHABLE = [
  'a[href]',
  'button:not([disabled])',
  'input:not([disabled])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]',
].join();

/**
 * Where Tab has to be sent to stay inside `panel`: to the other end from its first or last control, to the
 * panel itself when it has none. Nothing where the browser's own order does. Of a group of radios only the
 * chosen one is such a control.
 */
export function nextFocus(
  panel: HTMLElement,
  focused: Element | null,
  backwards: boolean,
): HTMLElement | null {
  const controls = [...panel.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (control) => control.tabIndex >= 0 && control.getClientRects().length > 0 && !control.closest('[inert]'),
  );
  const [first, last] = [controls.at(0), controls.at(-1)];
  if (!first || !last) return panel;
  if (backwards) return focused && comesBefore(first, focused) ? null : last;
  return focused === last ? first : null;
}

function comesBefore(one: Node, other: Node): boolean {
  return (one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
}
