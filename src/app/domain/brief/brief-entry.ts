/** Query parameters with which other pages open the brief. */
export const BRIEF_QUERY_KEYS = {
  artist: 'artista',
  wanted: 'wanted',
  flash: 'flash',
  studio: 'studio',
  member: 'membro',
} as const;

/** How a client starts a brief: without a recipient, or for an artist, a wanted post, a flash design or a studio. */
export type BriefEntry =
  | { readonly mode: 'discovery' }
  | { readonly mode: 'direct'; readonly artistSlug: string }
  | { readonly mode: 'wanted'; readonly wantedId: string }
  | { readonly mode: 'flash'; readonly flashId: string }
  /** Without a member, the studio's desk assigns the request. */
  | { readonly mode: 'studio'; readonly studioSlug: string; readonly memberId?: string };

export function briefEntryQuery(entry: BriefEntry): Record<string, string> {
  switch (entry.mode) {
    case 'direct':
      return { [BRIEF_QUERY_KEYS.artist]: entry.artistSlug };
    case 'wanted':
      return { [BRIEF_QUERY_KEYS.wanted]: entry.wantedId };
    case 'flash':
      return { [BRIEF_QUERY_KEYS.flash]: entry.flashId };
    case 'studio':
      return {
        [BRIEF_QUERY_KEYS.studio]: entry.studioSlug,
        ...(entry.memberId && { [BRIEF_QUERY_KEYS.member]: entry.memberId }),
      };
    case 'discovery':
      return {};
  }
}

/** If the URL has several of the parameters, the most specific one wins. */
export function briefEntryFromQuery(query: Readonly<Record<string, unknown>>): BriefEntry {
  const read = (key: string) => {
    const value = query[key];
    return typeof value === 'string' ? value.trim() : '';
  };
  const flashId = read(BRIEF_QUERY_KEYS.flash);
  if (flashId) return { mode: 'flash', flashId };
  const wantedId = read(BRIEF_QUERY_KEYS.wanted);
  if (wantedId) return { mode: 'wanted', wantedId };
  const artistSlug = read(BRIEF_QUERY_KEYS.artist);
  if (artistSlug) return { mode: 'direct', artistSlug };
  const studioSlug = read(BRIEF_QUERY_KEYS.studio);
  if (!studioSlug) return { mode: 'discovery' };
  const memberId = read(BRIEF_QUERY_KEYS.member);
  return { mode: 'studio', studioSlug, ...(memberId && { memberId }) };
}
