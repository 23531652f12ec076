/** Taps further apart, in time or in pixels, are two. */
const DOUBLE_MS = 350;
const SAME_PLACE = 24;

interface Tap {
  readonly click: MouseEvent;
  /** The button or link that was hit, or just what lay there. */
  readonly control: EventTarget | null;
  /** What it said before it did anything. */
  readonly words: string | null;
}

/**
 * The second tap of a double tap was meant for what the first one hit. When that is gone, has moved or says something
 * else by now, whatever is there instead isn't tapped: an appointment would be confirmed unread, a design sold.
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
    // Browsers count the clicks of a mouse, but not always the taps of a finger. Those of a key count as none.
    const isTap = isFinger && click.detail === 1;
    const isSecond = click.detail > 1 || (isTap && isCloseTo(before.click, click));
    if (!isSecond) return;
    // A third one was meant for the same.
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
  // A switch is tapped twice on purpose: it says how it stands.
  return (
    control === now.control && (words === now.words || control.matches('[aria-pressed], [aria-checked]'))
  );
}

function isCloseTo(one: MouseEvent, other: MouseEvent): boolean {
  const distance = Math.hypot(other.clientX - one.clientX, other.clientY - one.clientY);
  return other.timeStamp - one.timeStamp < DOUBLE_MS && distance < SAME_PLACE;
}
