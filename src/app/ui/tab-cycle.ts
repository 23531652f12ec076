const REACHABLE = [
  'a[href]',
  'button:not([disabled])',
  'input:not([disabled])',
  'select:not([disabled])',
  'textarea:not([disabled])',
  '[tabindex]:not([tabindex="-1"])',
].join();

/**
 * Where Tab has to be sent to stay inside `panel`: to the other end from its first or last control, to the
 * panel itself when it has none. Nothing where the browser's own order does.
 */
export function nextFocus(
  panel: HTMLElement,
  focused: Element | null,
  backwards: boolean,
): HTMLElement | null {
  const controls = [...panel.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (control) => control.getClientRects().length > 0 && !control.closest('[inert]'),
  );
  const [first, last] = [controls.at(0), controls.at(-1)];
  if (!first || !last) return panel;
  if (backwards) return focused === first || !controls.some((control) => control === focused) ? last : null;
  return focused === last ? first : null;
}
