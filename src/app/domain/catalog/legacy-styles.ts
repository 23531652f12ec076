/** Replacements for a style slug of the earlier catalogue. Old records and links still contain such slugs. */
export interface LegacyStyleMapping {
  /** The style that replaced the old one on artists' profiles. */
  readonly artist: string;
  /** The style that replaced the old one in clients' projects, if there is one. */
  readonly project: string | null;
  /** The mood that replaced the old style in clients' projects. */
  readonly mood: string | null;
  /** True if no current style has exactly the old meaning. */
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
