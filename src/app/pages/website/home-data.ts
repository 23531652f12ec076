/** Content shared by the home pages of the website and of the app. */
import { type AvailabilityHint, formatAvailabilityHint } from '../../domain/artists/availability.ts';
import { formatInCity } from '../../domain/catalog/in-city.ts';
import { formatDateRange } from '../../domain/dates/date-ranges.ts';
import { formatDayMonth } from '../../domain/dates/date-texts.ts';
import { DAY_MS, DEFAULT_TIME_ZONE } from '../../domain/dates/day-keys.ts';
import { joinParts } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { FaqItem } from '../../ui/faq-list.ts';

/** A single message, shown in three lines. */
export const HOME_HERO_TEXT = msg('Dimmi cosa vuoi tatuarti.\nTi dico chi può fartelo,\ndove sarà e quando.');

export const HOME_STEPS = [
  {
    n: '1',
    t: msg('Scrivi cosa vuoi'),
    d: msg('Zona, stile, misura, budget, quando. Otto passi, senza account.'),
  },
  {
    n: '2',
    t: msg('Vedi chi può farlo'),
    d: msg('Ordinati per quando puoi sederti, non per popolarità.'),
  },
  {
    n: '3',
    t: msg('Mandalo a più artisti'),
    d: msg('Rispondono con prezzo, ore e fino a tre date. Scegli tu.'),
  },
] as const;

export const DEFAULT_OPEN_FAQ = 'account';

export function homeFaqs(): FaqItem[] {
  return [
    {
      id: DEFAULT_OPEN_FAQ,
      q: translate('Serve un account per scrivere il brief?'),
      a: translate('No. Il brief lo compili tutto senza account: per inviarlo bastano nome ed email.'),
    },
    {
      id: 'costo',
      q: translate('Quanto costa?'),
      a: translate(
        'Per chi si tatua è gratis. Il prezzo del tatuaggio lo propone l’artista e lo concordi con lui.',
      ),
    },
    {
      id: 'pagamenti',
      q: translate('Vellora gestisce pagamenti o caparre?'),
      a: translate(
        'No, l’app non tocca mai i soldi. Ogni artista dice come preferisce essere pagato e vi accordate tra voi.',
      ),
    },
    {
      id: 'quanti',
      q: translate('A quanti tatuatori posso mandare lo stesso progetto?'),
      a: translate(
        'A più artisti insieme. Ognuno risponde con prezzo, ore e fino a tre date, oppure fa una domanda o declina con un motivo.',
      ),
    },
    {
      id: 'tatuatori',
      q: translate('Come fa un tatuatore a entrare?'),
      a: translate(
        'Apre la sua area e imposta stili, studio e stato dei books. Il resto è già pronto: cambia solo quello che vuole.',
      ),
    },
  ];
}

/** Styles on the demo's home page. The directory has a list of its own. */
export const DEMO_QUICK_STYLE_NAMES = [
  'Blackwork',
  'Fineline',
  'Traditional',
  'Giapponese',
  'Realismo',
  'Lettering',
  'Ornamentale',
  'Neo-traditional',
];

const guestLine = (city: string) => translate('Guest {where}', { where: formatInCity(city) });

/** Describes when an artist is next available, briefly enough for a row. */
export function homeNextLine(hint: AvailabilityHint | null, zone = DEFAULT_TIME_ZONE): string {
  if (hint?.kind !== 'GUEST_SPOT' || !hint.city) return formatAvailabilityHint(hint, zone);
  const dates = hint.startsAt ? formatDateRange(hint.startsAt, hint.endsAt, zone) : '';
  return joinParts(guestLine(hint.city), dates);
}

/** Sample texts for the website's illustrations. Their dates are always in the future. */
export function heroSampleCards(now = Date.now(), zone = DEFAULT_TIME_ZONE) {
  const inDays = (days: number) => now + days * DAY_MS;
  return {
    slot: joinParts(translate('Primo slot'), formatDayMonth(inDays(49), zone)),
    guest: joinParts(guestLine('Bologna'), formatDateRange(inDays(44), inDays(47), zone)),
    walkIn: translate('Walk-in · oggi {time}', { time: '15:00' }),
  };
}
