import type { ShortClient } from '../../contract/shared.ts';

/** "Marta De Rossi" as "Marta R.": all that an artist reads of a client whose contacts stay hidden. */
export function shortClient(name: string | null | undefined): ShortClient {
  const words = (name ?? '').split(/\s+/).filter(Boolean);
  const last = words.length > 1 ? words[words.length - 1] : '';
  return { firstName: words[0] ?? '', lastInitial: [...last][0]?.toUpperCase() ?? null };
}
