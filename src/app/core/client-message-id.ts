/** The id that a message gets on the device and keeps when it is sent again, so that it arrives only once. */
export function makeClientMessageId(): string {
  const random = globalThis.crypto?.randomUUID?.().replaceAll('-', '');
  const id = random ?? Math.random().toString(36).slice(2) + Date.now().toString(36);
  return `m${id}`.slice(0, 40);
}
