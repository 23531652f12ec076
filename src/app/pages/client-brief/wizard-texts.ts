/** Texts of the wizard that depend on the recipient. */
import { BRIEF_TITLE_MAX } from '../../../../contract/limits.ts';
import { flashSpecLine, wantedSpecLine } from '../../domain/artists/spec-lines.ts';
import { styleSlugLabel, zoneSlugLabel } from '../../domain/brief/brief-labels.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { type BriefMode, ENTRY_MODE_OF } from './brief-steps.ts';
import type { BriefSource, ContextError, TargetArtist } from './brief-target.ts';
import { projectCardTitle } from './project-card-title.ts';

export const SAVE_OFFLINE_TEXT = msg(
  'Non riesco a salvare online: le risposte restano su questo dispositivo.',
);

export function targetLine(mode: BriefMode, name: string): string {
  if (mode === 'wanted') return translate('Wanted di {name}', { name });
  if (mode === 'flash') return translate('Flash di {name}', { name });
  return translate('Stai inviando il progetto a {name}', { name });
}

export function sourceLabel(mode: BriefMode): string {
  return mode === 'flash' ? translate('FLASH GIÀ DEFINITO') : translate('WANTED GIÀ DEFINITO');
}

export function sourceSpec(source: BriefSource | null): string {
  if (!source) return '';
  return source.kind === 'FLASH' ? flashSpecLine(source) : wantedSpecLine(source);
}

/** Label of the button that completes the brief. */
export function findLabel(mode: BriefMode, name: string): string {
  switch (mode) {
    case 'direct':
    case 'studio':
      return translate('Invia a {name}', { name });
    case 'wanted':
      return translate('Invia per questo Wanted');
    case 'flash':
      return translate('Richiedi questo flash');
    case 'discovery':
      return translate('Trova artisti compatibili');
  }
}

export function findNote(mode: BriefMode, name: string): string {
  return mode === 'discovery'
    ? translate('Puoi modificare il progetto finché non lo invii.')
    : translate('{name} riceverà il brief e potrà chiederti dettagli o mandarti una proposta.', { name });
}

export function budgetNote(mode: BriefMode, name: string): string {
  return mode === 'discovery' || mode === 'studio' || !name
    ? translate('Il prezzo lo fa il tatuatore nella proposta: questa è solo la fascia in cui ti muovi.')
    : translate('Il prezzo lo fa {name} nella proposta: questa è solo la fascia in cui ti muovi.', { name });
}

export function conceptNote(mode: BriefMode, name: string): string {
  return mode === 'direct' && name
    ? translate(
        '{name} lavora già in un suo linguaggio: raccontaglielo a parole, senza scegliere etichette.',
        { name },
      )
    : translate('Raccontalo a parole.');
}

/** Returns warnings if the brief doesn't suit the artist's settings. */
export function targetWarnings(
  { name, booksStatus, acceptsCustom, acceptsCoverUp, notAccepting, lacking }: TargetArtist,
  { hasExistingTattoo }: BriefAnswers,
  mode: BriefMode,
): string[] {
  const closed = msg('{name} ha i books chiusi: la richiesta resta in coda e ti risponde alla riapertura.');
  const coverUp = msg('{name} non fa cover-up, e nella zona hai già un tatuaggio: può dirti di no.');
  const custom = msg('{name} ora non prende progetti custom: può dirti di no.');
  const refused = msg('{name} non prende: {works}.');
  const asked = msg('{name} chiede anche: {items}.');
  // Most works come from the suggestions in the artist's settings, so they have a translation.
  const listed = (labels?: readonly string[]) => labels?.map((label) => translate(label)).join(', ') ?? '';
  const works = listed(notAccepting);
  const items = listed(lacking);
  return [
    ...(booksStatus === 'CLOSED' ? [closed] : []),
    ...(mode === 'direct' && acceptsCustom === false ? [custom] : []),
    ...(hasExistingTattoo && acceptsCoverUp === false ? [coverUp] : []),
    ...(works ? [refused] : []),
    ...(items ? [asked] : []),
  ].map((text) => translate(text, { name, works, items }));
}

/** Returns the title that the project gets if the client doesn't enter one. */
export function titlePlaceholder(mode: BriefMode, answers: BriefAnswers, source: BriefSource | null): string {
  const design = mode === 'flash' && source?.kind === 'FLASH' ? source.title.trim() : '';
  if (design) return design.slice(0, BRIEF_TITLE_MAX);
  const named = (labelOf: (slug: string) => string) => (slug: string) => ({ slug, name: labelOf(slug) });
  return projectCardTitle({
    title: null,
    entryMode: ENTRY_MODE_OF[mode],
    zones: answers.zoneSlugs.map(named(zoneSlugLabel)),
    styles: answers.styleUnsure ? [] : answers.styleSlugs.map(named(styleSlugLabel)),
  });
}

/** `kind` is the requested mode. The brief itself keeps its previous mode if an entry fails. */
export function contextErrorText(kind: BriefMode, error: ContextError): string {
  const texts = ENTRY_ERRORS[kind] ?? ENTRY_ERRORS.direct;
  return translate(texts[error] ?? texts.NOT_FOUND);
}

type EntryErrors = Partial<Record<ContextError, string>> & { readonly NOT_FOUND: string };

const ARTIST_ERRORS: EntryErrors = {
  NETWORK: msg('Non riesco a caricare il tatuatore: controlla la connessione e riprova.'),
  UNAVAILABLE: msg(
    'Questo tatuatore non è ancora su Vellora e non può ricevere il brief. Puoi cercare artisti compatibili.',
  ),
  NOT_FOUND: msg('Questo profilo non esiste più. Il brief resta com’è, puoi cercare artisti compatibili.'),
};

const ENTRY_ERRORS: Readonly<Record<BriefMode, EntryErrors>> = {
  discovery: ARTIST_ERRORS,
  direct: ARTIST_ERRORS,
  wanted: {
    NETWORK: msg('Non riesco a caricare il Wanted: controlla la connessione e riprova.'),
    NOT_FOUND: msg('Questo Wanted non è più attivo. Il brief resta com’è, puoi cercare artisti compatibili.'),
  },
  flash: {
    NETWORK: msg('Non riesco a caricare il flash: controlla la connessione e riprova.'),
    CLOSED: msg(
      'Il tatuatore ha i books chiusi e prende i flash solo quando riapre. Il brief resta com’è, puoi cercare artisti compatibili.',
    ),
    UNAVAILABLE: msg(
      'Questo flash non è più disponibile: qualcuno l’ha già preso. Il brief resta com’è, puoi cercare artisti compatibili.',
    ),
    NOT_FOUND: msg('Questo flash non esiste più. Il brief resta com’è, puoi cercare artisti compatibili.'),
  },
  studio: {
    NETWORK: msg('Non riesco a caricare lo studio: controlla la connessione e riprova.'),
    NOT_FOUND: msg(
      'Questo studio non riceve richieste da qui. Il brief resta com’è, puoi cercare artisti compatibili.',
    ),
  },
};
