import { type Signal, computed, effect, signal } from '@angular/core';
import { msg, translate } from '../../domain/translate.ts';

const SHOWN_MS = 10_000;

export interface BookedNote {
  /** Null if there is nothing to show. */
  readonly text: Signal<string | null>;
  readonly show: (client: string, artist: string) => void;
}

/**
 * Shows a confirmation for a while after a client was booked or a request was assigned. Must be called in an
 * injection context.
 */
export function bookedNote(words: string = msg('{client} è in agenda con {name}.')): BookedNote {
  const booked = signal<{ client: string; name: string } | null>(null);
  effect((onCleanup) => {
    if (!booked()) return;
    const end = setTimeout(() => booked.set(null), SHOWN_MS);
    onCleanup(() => clearTimeout(end));
  });
  return {
    text: computed(() => {
      const names = booked();
      return names && translate(words, names);
    }),
    show: (client, name) => booked.set({ client, name }),
  };
}
