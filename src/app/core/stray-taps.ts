/** Taps further apart, in time or in pixels, are two. */
const DOUBLE_MS = 350;
const SAME_PLACE = 24;

/**
 * The second tap of a double tap was meant for what the first one hit. When that is gone, whatever has come into
 * its place isn't tapped: an appointment would be confirmed unread.
 */
export function ignoreStrayTaps(document: Document): void {
  let last: MouseEvent | null = null;
  let isFinger = false;
  const noteFinger = ({ pointerType }: PointerEvent) => (isFinger = pointerType !== 'mouse');
  document.addEventListener('pointerdown', noteFinger, { capture: true, passive: true });

  const ignoreStray = (click: MouseEvent) => {
    const before = last;
    last = click;
    if (!(before?.target instanceof Node) || before.target.isConnected) return;
    // Browsers count the clicks of a mouse, but not always the taps of a finger.
    const isSecond = click.detail > 1 || (isFinger && isCloseTo(before, click));
    if (!isSecond) return;
    click.preventDefault();
    click.stopImmediatePropagation();
  };
  document.addEventListener('click', ignoreStray, { capture: true });
}

function isCloseTo(one: MouseEvent, other: MouseEvent): boolean {
  const distance = Math.hypot(other.clientX - one.clientX, other.clientY - one.clientY);
  return other.timeStamp - one.timeStamp < DOUBLE_MS && distance < SAME_PLACE;
}
