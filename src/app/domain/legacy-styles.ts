/** What became of a style slug of the earlier catalogue, which old records and links still carry. */
export interface LegacyStyleMapping {
  /** The current style on an artist's profile. */
  readonly artist: string;
  /** The current style of a client's project. */
  readonly project: string | null;
  /** The mood that carries the old meaning in a client's project. */
  readonly mood: string | null;
  /** Whether no current style has the old meaning alone. */
  readonly lossy: boolean;
}

function now(slug: string): LegacyStyleMapping {
  return { artist: slug, project: slug, mood: null, lossy: false };
}

function split(artist: string, mood: string): LegacyStyleMapping {
  return { artist, project: null, mood, lossy: true };
}

export const LEGACY_STYLE_MAP: ReadonlyMap<string, LegacyStyleMapping> = /* @__PURE__ */ new Map([
  ['blackwork', now('blackwork')],
  ['dotwork', now('dotwork')],
  ['sketch', now('sketch')],
  ['fineline', now('fineline')],
  ['traditional', now('traditional')],
  ['chicano', now('chicano')],
  ['maori', now('maori')],
  ['lettering', now('lettering')],
  ['new-school', now('new-school')],
  ['trash-polka', now('trash-polka')],
  ['ornamental', now('ornamentale')],
  ['realistic', now('realismo')],
  ['neo-trad', now('neo-traditional')],
  ['japanese', now('giapponese')],
  ['biomechanical', now('biomeccanico')],
  ['geometric', now('geometrico')],
  ['tribal', now('tribale')],
  ['watercolor', now('acquerello')],
  ['medieval-engraving', split('blackwork', 'medievale')],
  ['horror', split('illustrativo', 'horror')],
  ['surrealism', split('illustrativo', 'surreale')],
]);
