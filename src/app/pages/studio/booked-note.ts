import { computed, effect, signal } from '@angular/core';
import { msg, translate } from '../../domain/translate.ts';

const SHOWN_MS = 10_000;

/**
 * Shows a confirmation for a while after a client was booked or a request was assigned. Must be called in an
 * injection context.
 */
export function bookedNote(words: string = msg('{client} è in agenda con {name}.')) {
  const booked = signal<{ client: string; name: string } | null>(null);
  effect((onCleanup) => {
    if (!booked()) return;
    const end = setTimeout(() => booked.set(null), SHOWN_MS);
    onCleanup(() => clearTimeout(end));
  });
  return {
    /** Null if there is nothing to show. */
    text: computed(() => {
      const names = booked();
      return names && translate(words, names);
    }),
    show: (client: string, name: string) => booked.set({ client, name }),
  };
}
