/** `eventPhase` of clicks made before hydration, which Angular replays afterwards. */
const REPLAYED = 101;

/**
 * Whether the app may handle this click on a link. False if the browser handles it:
 * - clicks with another button or a modifier key, which can open a new tab
 * - clicks made before hydration
 */
export function isPlainClick(event: MouseEvent): boolean {
  const hasModifier = event.metaKey || event.ctrlKey || event.shiftKey || event.altKey;
  return event.button === 0 && !hasModifier && event.eventPhase !== REPLAYED;
}
