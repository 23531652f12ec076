/** Elements other than text that can get the focus: controls and loading messages. */
const STOPS = 'a[href], button:enabled, summary, [tabindex], [role="status"]';
/** Fields are skipped, because focusing one would open a phone's keyboard. Their labels come before them anyway. */
const PASSED_OVER = 'input, select, textarea, [aria-hidden="true"], [inert], .visually-hidden';

/**
 * Remembers an element's position on the page. If the element is removed, `focus` moves to the next one, or to the
 * previous one if it was the last.
 */
export class FocusAnchor {
  readonly element: HTMLElement;
  private readonly levels: { readonly parent: Node; readonly before: readonly Node[] }[] = [];

  constructor(element: HTMLElement) {
    this.element = element;
    for (let node: Node = element; node.parentNode; node = node.parentNode) {
      const before: Node[] = [];
      for (let one = node.previousSibling; one; one = one.previousSibling) {
        if (one instanceof Element) before.push(one);
      }
      this.levels.push({ parent: node.parentNode, before });
    }
  }

  /** Focuses the element or, if it has been removed, the next control or text. */
  focus(): void {
    const target = this.element.isConnected ? this.element : this.next();
    if (!target) return;
    if (target.tabIndex < 0 && !target.hasAttribute('tabindex')) {
      target.tabIndex = -1;
      target.addEventListener('blur', () => target.removeAttribute('tabindex'), { once: true });
    }
    target.focus({ preventScroll: true });
  }

  private next(): HTMLElement | null {
    const level = this.levels.find(({ parent }) => parent.isConnected);
    if (!level) return null;
    const { parent, before } = level;
    const around = (parent instanceof Element ? parent : null)?.closest<HTMLElement>('dialog, main');
    if (!around) return parent.ownerDocument?.querySelector('main') ?? null;
    const walker = around.ownerDocument.createTreeWalker(around, NodeFilter.SHOW_ELEMENT, judge);
    let start = before.find((node) => node.parentNode === parent);
    while (start?.lastChild) start = start.lastChild;
    walker.currentNode = start ?? parent;
    const found = (walker.nextNode() ?? walker.previousNode()) as HTMLElement | null;
    // Going backwards, the text of a control is found before the control itself, and an undo bar's button before the
    // bar.
    const whole =
      found?.closest<HTMLElement>('[role="status"]') ?? found?.closest<HTMLElement>('a[href], button');
    return whole ?? found ?? around;
  }
}

function judge(node: Node): number {
  const element = node as HTMLElement;
  if (element.matches(PASSED_OVER) || !isShown(element)) return NodeFilter.FILTER_REJECT;
  const hasText = [...element.childNodes].some((child) => child.nodeType === 3 && child.nodeValue?.trim());
  return hasText || element.matches(STOPS) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
}

const isShown = (element: HTMLElement) =>
  element.ownerDocument.defaultView?.getComputedStyle(element).display !== 'none';

/**
 * Moves the focus to the next element when the focused one is removed, unless the page focuses something else. A button
 * that was only disabled for a while gets the focus back. Returns a function that stops this behaviour.
 */
export function keepFocus(document: Document): () => void {
  let last: FocusAnchor | null = null;
  const isLost = () => document.activeElement === document.body;
  const isOff = () => last?.element.isConnected && last.element.matches(':disabled');

  const remember = ({ target }: Event) => {
    last = target instanceof HTMLElement ? new FocusAnchor(target) : null;
  };
  // If the user leaves an element that still exists, the focus isn't restored. The check is needed because some
  // browsers also fire `focusout` when an element is removed.
  const forget = () =>
    queueMicrotask(() => {
      if (isLost() && last?.element.isConnected && !isOff()) last = null;
    });
  const watcher = new MutationObserver(() => {
    if (last && isLost() && !isOff()) last.focus();
  });

  document.addEventListener('focusin', remember);
  document.addEventListener('focusout', forget);
  watcher.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] });
  return () => {
    document.removeEventListener('focusin', remember);
    document.removeEventListener('focusout', forget);
    watcher.disconnect();
  };
}
