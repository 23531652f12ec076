/** Screens whose content a refresh would lose, such as drafts, forms and conversations. */
const NO_PULL_SCREENS = new Set([
  '',
  'brief',
  'a-benvenuto',
  's-nuovo',
  'intake',
  'accedi',
  'recupera',
  'nuovapw',
  'conferma-email',
  'consenso',
  'thread',
  'a-conversazione',
  'a-modifica',
  'a-impostazioni',
  's-impostazioni',
  's-banco',
  '_ui',
]);

const NON_TEXT_INPUT_TYPES = [
  'hidden',
  'checkbox',
  'radio',
  'range',
  'button',
  'submit',
  'reset',
  'file',
  'image',
  'color',
];

const TEXT_FIELD = `textarea, input${NON_TEXT_INPUT_TYPES.map((type) => `:not([type="${type}" i])`).join('')}`;
const EDITABLE = '[contenteditable]:not([contenteditable="false" i])';
const CLOSED_REGION = 'dialog, [data-vl-no-pull]';
/**
 * Open sheets, dialogs and the undo bar. An action that can still be undone may not have been sent, so a
 * refresh would show the state from before it.
 */
const UNFINISHED = '[aria-modal="true"], dialog[open], vl-undo-bar';

export function screenAllowsPull(screen: string): boolean {
  return !NO_PULL_SCREENS.has(screen);
}

/**
 * Whether a touch on `target` can start a pull: the page is scrolled to the top, and a refresh wouldn't lose
 * any input.
 */
export function touchAllowsPull(target: EventTarget | null, container: HTMLElement): boolean {
  const touched = target instanceof Element ? target : target instanceof Node ? target.parentElement : null;
  if (!touched || !container.contains(touched) || container.scrollTop !== 0) return false;
  if (touched.closest(CLOSED_REGION) || container.querySelector(UNFINISHED)) return false;
  for (let scroller: Element | null = touched; scroller; scroller = scroller.parentElement) {
    if (scroller.scrollTop > 0) return false;
  }
  const focused = container.ownerDocument.activeElement;
  const isTyping = container.contains(focused) && focused?.matches(`${TEXT_FIELD}, select, ${EDITABLE}`);
  return !isTyping && !holdsTypedText(container);
}

function holdsTypedText(container: HTMLElement): boolean {
  const fields = container.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(TEXT_FIELD);
  const editable = container.querySelectorAll(EDITABLE);
  return (
    [...fields].some((field) => field.value.trim() !== '') ||
    [...editable].some((element) => element.textContent.trim() !== '')
  );
}
