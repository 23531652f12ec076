/** Title, status and description of an alert. */
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { unknownCase } from '../../../domain/cases.ts';
import { formatDayMonth, formatPrepositionDate } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../../domain/dates/day-keys.ts';
import { waitingSinceText } from '../../../domain/artists/waiting-list.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { styleDisplayName, styleInlineName } from '../../../domain/catalog/style-names.ts';
import { isItalianLocale, translate } from '../../../domain/translate.ts';

export function ruleTitle(rule: AlertRule): string {
  const { style, radiusKm: km, city, artist, flash } = rule;
  switch (rule.kind) {
    case 'STYLE_RADAR': {
      const name = style ? styleDisplayName(style) : translate('Il tuo stile');
      return km === null
        ? translate('{style} vicino a te', { style: name })
        : translate('{style} entro {km} km', { style: name, km });
    }
    case 'ARTIST_BOOKS':
      return translate('{artist} apre i books', { artist: nameOf(artist) });
    case 'GUEST_SPOT_CITY':
      return city ? translate('Guest spot a {city}', { city }) : translate('Guest spot vicino a te');
    case 'FLASH_AVAILABLE':
      return translate('{title} torna disponibile', { title: flash?.title ?? translate('Il flash') });
    case 'ARTIST_CLAIMED':
      return translate('{artist} arriva su Vellora', { artist: pageNameOf(rule) });
    case 'WAITLIST':
      return translate("Lista d'attesa di {name}", { name: nameOf(artist) });
    default:
      return unknownCase(rule.kind, translate('Avviso'));
  }
}

export function ruleStatusLine(rule: AlertRule, zone = DEFAULT_TIME_ZONE): string {
  const { kind, active, activeSince, artist } = rule;
  const paused = active ? '' : translate('in pausa');
  const since = active ? activeSinceText(activeSince, zone) : paused;
  switch (kind) {
    case 'STYLE_RADAR':
      return joinParts(translate('Radar stile'), since);
    case 'ARTIST_BOOKS':
      return joinParts(translate('Apertura books'), paused);
    case 'GUEST_SPOT_CITY':
      return joinParts(translate('Radar città'), since);
    case 'FLASH_AVAILABLE': {
      const whose = artist
        ? translate('Flash di {artist}', { artist: artist.displayName })
        : translate('Flash riservato');
      return joinParts(whose, paused);
    }
    case 'ARTIST_CLAIMED':
      return joinParts(translate('Profilo non rivendicato'), paused);
    case 'WAITLIST':
      return waitingSinceText(activeSince, zone);
    default:
      return unknownCase(kind, active ? '' : translate('In pausa'));
  }
}

export function ruleDescription(rule: AlertRule): string {
  const { style, city, artist, flash } = rule;
  switch (rule.kind) {
    case 'STYLE_RADAR':
      return radarDescription(style && styleInlineName(style), whereText(rule));
    case 'ARTIST_BOOKS':
      return translate('Ti scrivo quando {artist} apre i books.', { artist: nameOf(artist) });
    case 'GUEST_SPOT_CITY':
      return city
        ? translate('Ti scrivo quando un tatuatore annuncia un guest spot a {city}.', { city })
        : translate('Ti scrivo quando un tatuatore annuncia un guest spot in una città vicina.');
    case 'FLASH_AVAILABLE': {
      const title = flash?.title ?? translate('il flash');
      return artist
        ? translate('Ti scrivo una volta sola, se «{title}» di {artist} torna disponibile.', {
            title,
            artist: artist.displayName,
          })
        : translate('Ti scrivo una volta sola, se «{title}» torna disponibile.', { title });
    }
    case 'ARTIST_CLAIMED':
      return translate(
        'Ti scrivo una volta sola, il giorno in cui {artist} prende il controllo della sua pagina.',
        { artist: pageNameOf(rule) },
      );
    case 'WAITLIST':
      return translate('Ti scrivo appena si libera qualcosa che ti sta.');
    default:
      return unknownCase(rule.kind, '');
  }
}

function radarDescription(style: string | null, where: string): string {
  if (style && where)
    return translate('Ti scrivo quando compare un flash, un guest spot o un posto libero {style} {where}.', {
      style,
      where,
    });
  if (style)
    return translate('Ti scrivo quando compare un flash, un guest spot o un posto libero {style}.', {
      style,
    });
  return where
    ? translate('Ti scrivo quando compare un flash, un guest spot o un posto libero del tuo stile {where}.', {
        where,
      })
    : translate('Ti scrivo quando compare un flash, un guest spot o un posto libero del tuo stile.');
}

function whereText({ radiusKm: km, city }: AlertRule): string {
  if (km !== null) {
    return city ? translate('entro {km} km da {city}', { km, city }) : translate('entro {km} km', { km });
  }
  return city ? translate('vicino a {city}', { city }) : '';
}

/** "attivo dal 3 mag", "attivo dall’8 mag" */
function activeSinceText(since: Instant, zone = DEFAULT_TIME_ZONE): string {
  if (!isItalianLocale()) return translate('attivo dal {date}', { date: formatDayMonth(since, zone) });
  return `attivo ${formatPrepositionDate('dal', since, zone)}`;
}

const nameOf = (named: { readonly displayName: string } | null) =>
  named?.displayName ?? translate('Il tatuatore');
const pageNameOf = ({ unclaimed, artist }: AlertRule) => nameOf(unclaimed ?? artist);

/** Returns the alert as it will be once the server has saved the change. */
export function withActive(rule: AlertRule, active: boolean, now: number): AlertRule {
  if (rule.active === active) return rule;
  return { ...rule, active, ...(active && { activeSince: new Date(now).toISOString() }) };
}
