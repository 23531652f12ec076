/** `eventPhase` of clicks made before hydration, which Angular replays afterwards. */
const REPLAYED = 101;

/**
 * Whether this is a click of the primary button without modifier keys. With one held, the browser handles the
 * link itself, such as by opening a new tab. It has also handled the clicks made before hydration.
 */
export function isPlainClick(event: MouseEvent): boolean {
  const hasModifier = event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;
  return event.button === 0 && !hasModifier && event.eventPhase !== REPLAYED;
}
