/** Where the focus can stop, besides texts: controls, and what says that something is being fetched. */
const STOPS = 'a[href], button:enabled, summary, [tabindex], [role="status"]';
/** Fields aren't stopped at: a phone would open its keyboard. Their labels come before them. */
const PASSED_OVER = 'input, select, textarea, [aria-hidden="true"], [inert], .visually-hidden';

/**
 * Where an element stands on the page. It is known what comes next there, or before it when it was the last, also
 * once the element is gone.
 */
export class Place {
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

  /** Gives the focus to the element or, when it is gone, to what comes next: a control, or a text to be read. */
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
    // Going back, the texts of a control come before the control, and the button of an undo bar before the bar.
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
 * Where the element that had the focus disappears, by its own tap or otherwise, the focus goes to what comes next,
 * unless the page has chosen another place for it. A button that was only off for a while gets it back. The answer
 * ends the watch.
 */
export function keepFocus(document: Document): () => void {
  let last: Place | null = null;
  const isLost = () => document.activeElement === document.body;
  const isOff = () => last?.element.isConnected && last.element.matches(':disabled');

  const remember = ({ target }: Event) => {
    last = target instanceof HTMLElement ? new Place(target) : null;
  };
  // Whoever leaves an element that could have kept the focus wants none. Some browsers say so of removed ones too.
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
