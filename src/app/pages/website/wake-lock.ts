/**
 * Keeps the screen on while the page is visible, if the browser supports it. Call the returned function to
 * stop.
 */
export function keepScreenOn(document: Document): () => void {
  const { wakeLock } = navigator;
  if (!wakeLock) return () => undefined;
  let held: WakeLockSentinel | null = null;
  let released = false;
  const giveBack = () => {
    held?.release().catch(() => undefined);
    held = null;
  };
  // The browser releases the lock whenever the page is hidden, so request it again afterwards.
  const acquire = () => {
    if (released || document.visibilityState !== 'visible') return;
    wakeLock
      .request('screen')
      .then((lock) => {
        held = lock;
        if (released) giveBack();
      })
      .catch(() => undefined);
  };
  acquire();
  document.addEventListener('visibilitychange', acquire);
  return () => {
    released = true;
    document.removeEventListener('visibilitychange', acquire);
    giveBack();
  };
}
