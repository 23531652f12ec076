import type { ShortClient } from '../../contract/shared.ts';

/** "Marta De Rossi" as "Marta R.": all that an artist reads of a client whose contacts stay hidden. */
export function shortClient(name: string | null | undefined): ShortClient {
  const [firstName = '', ...others] = (name ?? '').split(/\s+/).filter(Boolean);
  const initials = others.flatMap((word) => word.match(/\p{L}/u) ?? []);
  return { firstName, lastInitial: initials.at(-1)?.toUpperCase() ?? null };
}
