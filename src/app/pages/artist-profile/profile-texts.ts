import type { ArtistProfile, ProfileMissingField } from '../../../../contract/artist-work.ts';
import { formatAvailabilityHint } from '../../domain/artists/availability.ts';
import { formatDayMonth } from '../../domain/dates/date-texts.ts';
import { stillMissing } from '../../domain/short-texts.ts';
import { currentLocale, msg, translate } from '../../domain/translate.ts';

/** Labels of the fields that a profile can lack, most visible first. */
const MISSING_FIELD_LABELS: Readonly<Record<ProfileMissingField, string>> = {
  COVER: msg('la foto di copertina'),
  PHOTO: msg('la foto'),
  CITY: msg('la città'),
  STYLES: msg('gli stili'),
  PORTFOLIO: msg('il portfolio'),
  BIO: msg('la bio'),
};

export function missingFieldsLine(missing: readonly ProfileMissingField[]): string {
  const fields = Object.keys(MISSING_FIELD_LABELS) as ProfileMissingField[];
  const lacking = fields.filter((field) => missing.includes(field));
  if (!lacking.length) return translate('Non manca niente.');
  const labels = lacking.map((field) => translate(MISSING_FIELD_LABELS[field]));
  return stillMissing(labels, labels.length > 1 || lacking[0] === 'STYLES');
}

export function publishedBannerTitle(published: boolean): string {
  return published ? translate('Il profilo è pubblicato') : translate('Il profilo non è pubblicato');
}

export function publishedVisibilitySub(published: boolean): string {
  return published
    ? translate('Chi ti cerca trova la tua pagina.')
    : translate('Spento, chi ti cerca non trova la tua pagina, nemmeno dal link.');
}

/** Removes the scheme and trailing slashes from a URL. */
export function urlWithoutScheme(url: string): string {
  return url
    .trim()
    .replace(/^[a-z][a-z\d+.-]*:\/\//i, '')
    .replace(/\/+$/, '');
}

const DATED = ['FIRST_SLOT', 'GUEST_SPOT', 'CONVENTION'];

export function availabilitySummary({ books, next, timezone }: ArtistProfile): string {
  const label = next && DATED.includes(next.kind) ? formatAvailabilityHint(next, timezone) : '';
  const sentences = [
    booksSentence(books, timezone),
    label && translate('Prossima data: {next}.', { next: insideSentence(label) }),
    translate('Orari, giorni liberi, guest spot e convention si cambiano nelle impostazioni.'),
  ];
  // An abbreviated month name may end with a full stop, so avoid a double one.
  return sentences
    .filter(Boolean)
    .map((sentence) => sentence.replace(/\.\.$/, '.'))
    .join(' ');
}

function booksSentence({ status, nextOpeningAt }: ArtistProfile['books'], zone: string): string {
  if (status === 'OPEN') return translate('I books sono aperti.');
  if (!nextOpeningAt || Date.parse(nextOpeningAt) <= Date.now()) return translate('I books sono chiusi.');
  const date = formatDayMonth(nextOpeningAt, zone);
  return translate('I books sono chiusi e riaprono il {date}.', { date });
}

function insideSentence(label: string): string {
  return currentLocale() === 'de' ? label : label.charAt(0).toLocaleLowerCase() + label.slice(1);
}
