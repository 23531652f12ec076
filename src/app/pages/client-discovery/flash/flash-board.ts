/** Texts, URL parameters and alert targets of the flash board. */
import type { Flash } from '../../../../../contract/discovery.ts';
import { BRIEF_QUERY_KEYS } from '../../../domain/brief/brief-entry.ts';
import { styleInlineName } from '../../../domain/catalog/style-names.ts';
import { styleBySlug } from '../../../domain/catalog/styles.ts';
import { translate } from '../../../domain/translate.ts';

/**
 * The event to notify the client of: `flash` when the design is available again, `books` when its artist's
 * books open.
 */
export type NotifyKind = 'flash' | 'books';

export function flashNotifyKind({ status, requestable }: Pick<Flash, 'status' | 'requestable'>): NotifyKind {
  return status === 'AVAILABLE' && !requestable ? 'books' : 'flash';
}

/**
 * Id of the design or artist that the alert is for. An alert on an artist's books covers all of their
 * designs.
 */
export function notifyTargetId(flash: Flash): string {
  return flashNotifyKind(flash) === 'books' ? flash.artist.id : flash.id;
}

export function isTruthyParam(value: string | undefined): boolean {
  return ['1', 'true', 'si', 'sì'].includes(value?.trim().toLowerCase() ?? '');
}

export function flashBriefParams(
  id: string,
  extra: Readonly<Record<string, string>>,
): Record<string, string> {
  return { [BRIEF_QUERY_KEYS.flash]: id, ...extra };
}

export function flashNotifyTitle(kind: NotifyKind): string {
  return kind === 'books' ? translate('Avvisami quando apre i books') : translate('Avvisami se si libera');
}

export function flashNotifySheetText(flash: Flash): string {
  const values = { title: flash.title, artist: flash.artist.displayName };
  return flashNotifyKind(flash) === 'books'
    ? translate(
        '{artist} ha i books chiusi e prende i flash solo quando riapre. Ti scrivo quando apre i books: «{title}» lo richiedi da lì.',
        values,
      )
    : translate(
        'Ti scrivo una volta sola, se «{title}» di {artist} torna disponibile: quando la tenuta scade o la richiesta salta.',
        values,
      );
}

export function flashNotifyDoneText(kind: NotifyKind, email: string): string {
  return kind === 'books'
    ? translate('Fatto. Quando apre i books ti scrivo a {email}.', { email })
    : translate('Fatto. Se torna disponibile ti scrivo a {email}.', { email });
}

interface FlashBoardEmpty {
  readonly text: string;
  /**
   * Button of the empty board: `clear` removes all filters, `reserved` also shows reserved designs. Null if
   * neither would help.
   */
  readonly action: 'clear' | 'reserved' | null;
}

interface BoardFilter {
  readonly styleSlug: string | null;
  readonly onlyAvailable: boolean;
  readonly hasReserved: boolean;
  /** Whether the client has tapped "Vedi simili" on a design. */
  readonly isSimilar: boolean;
}

export function flashBoardEmpty({
  styleSlug,
  onlyAvailable,
  hasReserved,
  isSimilar,
}: BoardFilter): FlashBoardEmpty {
  const known = styleBySlug(styleSlug ?? '');
  if (known) {
    const style = styleInlineName(known);
    if (onlyAvailable)
      return { text: translate('Nessun flash {style} disponibile, per ora.', { style }), action: 'clear' };
    return isSimilar
      ? { text: translate('Nessun altro flash {style}, per ora.', { style }), action: 'clear' }
      : { text: translate('Nessun flash {style}, per ora.', { style }), action: 'clear' };
  }
  if (onlyAvailable && hasReserved) {
    const text = translate('Nessun flash disponibile adesso: quelli riservati possono tornare liberi.');
    return { text, action: 'reserved' };
  }
  return { text: translate('Quando un tatuatore ne pubblica uno, lo trovi qui.'), action: null };
}
