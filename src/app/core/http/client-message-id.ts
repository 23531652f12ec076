/**
 * Creates the id of a message or of a write request. A retry uses the same id, so that the server handles it
 * only once.
 */
export function makeClientMessageId(): string {
  const random = globalThis.crypto?.randomUUID?.().replaceAll('-', '');
  const id = random ?? Math.random().toString(36).slice(2) + Date.now().toString(36);
  return `m${id}`.slice(0, 40);
}
