/** Taps further apart than this, in milliseconds or in pixels, aren't a double tap. */
const DOUBLE_MS = 350;
const SAME_PLACE = 24;

interface Tap {
  readonly click: MouseEvent;
  /** The tapped button or link, or else the tapped element itself. */
  readonly control: EventTarget | null;
  /** Its text before the tap took effect. */
  readonly words: string | null;
}

/**
 * Ignores the second tap of a double tap if the first one has removed, moved or relabelled the button. The
 * second tap would otherwise hit whatever is there now, and for example confirm an appointment that the user
 * hasn't read.
 */
export function ignoreStrayTaps(document: Document): void {
  let last: Tap | null = null;
  let isFinger = false;
  const noteFinger = ({ pointerType }: PointerEvent) => (isFinger = pointerType !== 'mouse');
  document.addEventListener('pointerdown', noteFinger, { capture: true, passive: true });

  const ignoreStray = (click: MouseEvent) => {
    const before = last;
    last = tapOf(click);
    if (!before || isAsBefore(before, last)) return;
    // `detail` counts the clicks of a mouse, but not always the taps of a finger. It is 0 for the keyboard.
    const isTap = isFinger && click.detail === 1;
    const isSecond = click.detail > 1 || (isTap && isCloseTo(before.click, click));
    if (!isSecond) return;
    // Treat a third tap in the same way.
    last = { ...before, click };
    click.preventDefault();
    click.stopImmediatePropagation();
  };
  document.addEventListener('click', ignoreStray, { capture: true });
}

function tapOf(click: MouseEvent): Tap {
  const hit = click.target instanceof Element ? click.target : null;
  const control = hit?.closest('button, a') ?? hit;
  return { click, control, words: control?.textContent ?? null };
}

function isAsBefore({ control, words }: Tap, now: Tap): boolean {
  if (!(control instanceof Element)) return true;
  if (!control.isConnected) return false;
  if (!control.matches('button, a')) return true;
  // Toggles may change their text: tapping them twice is deliberate.
  return (
    control === now.control && (words === now.words || control.matches('[aria-pressed], [aria-checked]'))
  );
}

function isCloseTo(one: MouseEvent, other: MouseEvent): boolean {
  const distance = Math.hypot(other.clientX - one.clientX, other.clientY - one.clientY);
  return other.timeStamp - one.timeStamp < DOUBLE_MS && distance < SAME_PLACE;
}
