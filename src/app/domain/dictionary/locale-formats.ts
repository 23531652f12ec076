/**
 * Formatters that take the language as an argument and contain their own translations, unlike those that use the
 * current language. Dates are in the device's time zone.
 */
import type { BooksStatus, TimeWindow } from '../../../../contract/shared.ts';
import { DAY_MS } from '../dates/day-keys.ts';
import {
  everywhere,
  LOCALE_TAGS,
  localized,
  pickLocaleText,
  type LocaleCode,
  type LocalizedText,
} from '../locales.ts';
import { DOT_SEPARATOR } from '../short-texts.ts';

type DateValue = Date | string;

const BOOKS_OPEN = localized('BOOKS OPEN', 'BOOKS OPEN', 'BOOKS ABIERTOS', 'BOOKS OUVERTS', 'BOOKS OFFEN');
const BOOKS_SOON = localized('APRE PRESTO', 'OPENING SOON', 'ABRE PRONTO', 'OUVRE BIENTÔT', 'ÖFFNET BALD');
const BOOKS_CLOSED = localized('BOOKS CHIUSI', 'BOOKS CLOSED', 'BOOKS CERRADOS', 'BOOKS FERMÉS', 'BOOKS ZU');
const TODAY = localized('Oggi', 'Today', 'Hoy', 'Aujourd’hui', 'Heute');
const TOMORROW = localized('Domani', 'Tomorrow', 'Mañana', 'Demain', 'Morgen');
const ANYWHERE = localized('Tutta Italia', 'Anywhere', 'En cualquier sitio', 'Partout', 'Überall');

export const MONTH_ABBREVIATIONS: Readonly<Record<LocaleCode, readonly string[]>> = {
  it: ['gen', 'feb', 'mar', 'apr', 'mag', 'giu', 'lug', 'ago', 'set', 'ott', 'nov', 'dic'],
  en: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'],
  es: ['ene', 'feb', 'mar', 'abr', 'may', 'jun', 'jul', 'ago', 'sep', 'oct', 'nov', 'dic'],
  fr: ['janv', 'févr', 'mars', 'avr', 'mai', 'juin', 'juil', 'août', 'sept', 'oct', 'nov', 'déc'],
  de: ['Jan', 'Feb', 'Mär', 'Apr', 'Mai', 'Jun', 'Jul', 'Aug', 'Sep', 'Okt', 'Nov', 'Dez'],
};

export const TIMING_TEXTS: Readonly<Record<TimeWindow, { label: LocalizedText; note: LocalizedText }>> = {
  ASAP: {
    label: localized(
      'Il prima possibile',
      'As soon as possible',
      'Lo antes posible',
      'Dès que possible',
      'So bald wie möglich',
    ),
    note: localized(
      "anche liste d'attesa",
      'waiting lists included',
      'también listas de espera',
      'listes d’attente comprises',
      'auch Wartelisten',
    ),
  },
  WITHIN_1_MONTH: {
    label: localized(
      'Entro 1 mese',
      'Within 1 month',
      'En menos de 1 mes',
      'Sous 1 mois',
      'Innerhalb eines Monats',
    ),
    note: localized('a breve', 'soon', 'pronto', 'bientôt', 'bald'),
  },
  WITHIN_3_MONTHS: {
    label: localized(
      'Entro 3 mesi',
      'Within 3 months',
      'En menos de 3 meses',
      'Sous 3 mois',
      'Innerhalb von 3 Monaten',
    ),
    note: localized('consigliato', 'recommended', 'recomendado', 'recommandé', 'empfohlen'),
  },
  WITHIN_6_MONTHS: {
    label: localized(
      'Entro 6 mesi',
      'Within 6 months',
      'En menos de 6 meses',
      'Sous 6 mois',
      'Innerhalb von 6 Monaten',
    ),
    note: localized(
      'più artisti disponibili',
      'more artists available',
      'más artistas disponibles',
      'plus d’artistes disponibles',
      'mehr Artists verfügbar',
    ),
  },
  FLEXIBLE: {
    label: localized(
      'Sono flessibile',
      'I’m flexible',
      'Soy flexible',
      'Je suis flexible',
      'Ich bin flexibel',
    ),
    note: localized(
      'nessun vincolo',
      'no constraint',
      'sin restricciones',
      'aucune contrainte',
      'keine Einschränkung',
    ),
  },
};

/** The kind of work that an open slot is for. */
export type SlotWork = 'ANY' | 'FLASH' | 'SMALL_CUSTOM' | 'CUSTOM' | 'LARGE';

export const SLOT_WORK_LABELS: Readonly<Record<SlotWork, LocalizedText>> = {
  ANY: localized('Tutto', 'Anything', 'Cualquier cosa', 'Tout', 'Alles'),
  FLASH: everywhere('Flash'),
  SMALL_CUSTOM: localized(
    'Custom piccoli',
    'Small custom',
    'Custom pequeños',
    'Petits customs',
    'Kleine Customs',
  ),
  CUSTOM: everywhere('Custom'),
  LARGE: localized(
    'Progetti grandi',
    'Large pieces',
    'Proyectos grandes',
    'Grands projets',
    'Große Projekte',
  ),
};

export const SIZE_HINTS: readonly { readonly upToCm: number; readonly hint: LocalizedText }[] = [
  {
    upToCm: 12,
    hint: localized(
      'Formato palmo. Molti artisti lo trattano come flash o mezza seduta.',
      'Palm size. Many artists treat it as a flash or half a session.',
      'Tamaño palma. Muchos artistas lo tratan como un flash o media sesión.',
      'Format paume. Beaucoup d’artistes le traitent comme un flash ou une demi-séance.',
      'Handtellergröße. Viele Artists behandeln das wie ein Flash oder eine halbe Sitzung.',
    ),
  },
  {
    upToCm: 25,
    hint: localized(
      'Una seduta piena, in genere. Rientra nel range di quasi tutti gli artisti.',
      'Usually one full session. Within the range of almost every artist.',
      'Una sesión completa, por lo general. Entra en el rango de casi todos los artistas.',
      'Une séance complète, en général. Presque tous les artistes font cette taille.',
      'In der Regel eine volle Sitzung. Das machen fast alle Artists.',
    ),
  },
  {
    upToCm: Infinity,
    hint: localized(
      'Pezzo grande: servono più sedute e un artista che accetta large scale. Filtreremo su questo.',
      'A large piece: it takes several sessions and an artist who does large scale. We’ll filter on this.',
      'Pieza grande: hacen falta varias sesiones y un artista que acepte gran formato. Filtraremos por esto.',
      'Grande pièce : il faut plusieurs séances et un artiste qui accepte le grand format. On filtrera là-dessus.',
      'Großes Stück: Es braucht mehrere Sitzungen und einen Artist, der Großformat macht. Danach filtern wir.',
    ),
  },
];

export const BUDGET_HINTS = {
  low: localized(
    'Sotto i €250 la maggior parte dei custom non rientra: valuta i flash, oppure alza il minimo.',
    'Below €250 most custom work is out of reach: consider a flash, or raise the minimum.',
    'Por debajo de 250 € la mayoría de los custom no entra: valora un flash o sube el mínimo.',
    'En dessous de 250 €, la plupart des customs ne rentrent pas : pense aux flashs ou augmente le minimum.',
    'Unter 250 € sind die meisten Customs nicht drin: Schau dir Flash an oder erhöhe das Minimum.',
  ),
  middle: localized(
    "L'artista vede il range, non un numero fisso. Serve solo a filtrare chi è fuori fascia.",
    'The artist sees the range, not a fixed number. It only filters out those beyond it.',
    'El artista ve el rango, no una cifra fija. Solo sirve para filtrar a quien queda fuera.',
    'L’artiste voit la fourchette, pas un chiffre fixe. Elle sert seulement à écarter ceux qui sont en dehors.',
    'Der Artist sieht den Rahmen, keine feste Zahl. Er filtert nur heraus, wer nicht hineinpasst.',
  ),
  high: localized(
    'Con questo minimo rientrano anche i pezzi grandi su più sedute.',
    'With this minimum, large pieces over several sessions are possible too.',
    'Con este mínimo entran también las piezas grandes de varias sesiones.',
    'Avec ce minimum, les grandes pièces en plusieurs séances sont possibles aussi.',
    'Mit diesem Minimum sind auch große Stücke über mehrere Sitzungen drin.',
  ),
};

/** Rounds to whole euros. From 1500 € on, a "+" means "or more". */
export function formatMoneyIn(cents: number, locale: LocaleCode = 'it'): string {
  const euros = Math.round(cents / 100);
  const amount = new Intl.NumberFormat(LOCALE_TAGS[locale], {
    style: 'currency',
    currency: 'EUR',
    maximumFractionDigits: 0,
  }).format(euros);
  return euros >= 1500 ? `${amount}+` : amount;
}

export function formatMoneyRangeIn(a: number, b: number, locale: LocaleCode = 'it'): string {
  return `${formatMoneyIn(Math.min(a, b), locale)}–${formatMoneyIn(Math.max(a, b), locale)}`;
}

export function formatBooksStatusIn(
  status: BooksStatus,
  date?: DateValue | null,
  locale: LocaleCode = 'it',
): string {
  if (status === 'OPEN') return pickLocaleText(BOOKS_OPEN, locale);
  if (status !== 'SOON') return pickLocaleText(BOOKS_CLOSED, locale);
  const soon = pickLocaleText(BOOKS_SOON, locale);
  return date
    ? soon + DOT_SEPARATOR + formatDateIn(date, locale).toLocaleUpperCase(LOCALE_TAGS[locale])
    : soon;
}

/** "3 mag 2025" */
export function formatDateIn(date: DateValue, locale: LocaleCode = 'it'): string {
  return `${formatDayMonthIn(date, locale)} ${new Date(date).getFullYear()}`;
}

/** "3 mag" */
export function formatDayMonthIn(date: DateValue, locale: LocaleCode = 'it'): string {
  const day = new Date(date);
  return `${day.getDate()} ${MONTH_ABBREVIATIONS[locale][day.getMonth()]}`;
}

/** "3–5 mag" or "30 apr – 2 mag" */
export function formatDateRangeIn(
  start: DateValue,
  end?: DateValue | null,
  locale: LocaleCode = 'it',
): string {
  if (!end) return formatDayMonthIn(start, locale);
  const first = new Date(start);
  const last = new Date(end);
  return first.getMonth() === last.getMonth()
    ? `${first.getDate()}–${last.getDate()} ${MONTH_ABBREVIATIONS[locale][first.getMonth()]}`
    : `${formatDayMonthIn(first, locale)} – ${formatDayMonthIn(last, locale)}`;
}

export function formatTimeIn(date: DateValue, locale: LocaleCode = 'it'): string {
  return new Date(date).toLocaleTimeString(LOCALE_TAGS[locale], { hour: '2-digit', minute: '2-digit' });
}

/** `minutes` are counted from midnight. */
export function formatMinutesIn(minutes: number, locale: LocaleCode = 'it'): string {
  return formatTimeIn(new Date(2024, 0, 1, 0, minutes), locale);
}

export function formatRelativeDayIn(date: DateValue, locale: LocaleCode = 'it'): string {
  const days = daysFromToday(date);
  if (days <= 0) return pickLocaleText(TODAY, locale);
  return days === 1 ? pickLocaleText(TOMORROW, locale) : formatDayMonthIn(date, locale);
}

/** "ieri", "5 giorni fa", or the date itself after 30 days. */
export function formatAgoIn(date: DateValue, locale: LocaleCode = 'it'): string {
  const days = -daysFromToday(date);
  if (days >= 30) return formatDayMonthIn(date, locale);
  return new Intl.RelativeTimeFormat(LOCALE_TAGS[locale], { numeric: 'auto' }).format(-days, 'day');
}

export function formatRadiusIn(km: number, locale: LocaleCode = 'it'): string {
  return km >= 500 ? pickLocaleText(ANYWHERE, locale) : `${km} km`;
}

export function timingLabelIn(window: TimeWindow, locale: LocaleCode = 'it'): string {
  return pickLocaleText(TIMING_TEXTS[window].label, locale);
}

export function timingNoteIn(window: TimeWindow, locale: LocaleCode = 'it'): string {
  return pickLocaleText(TIMING_TEXTS[window].note, locale);
}

export function slotWorkLabelIn(kind: SlotWork, locale: LocaleCode = 'it'): string {
  return pickLocaleText(SLOT_WORK_LABELS[kind], locale);
}

export function sizeHintIn(cm: number, locale: LocaleCode = 'it'): string {
  const band = SIZE_HINTS.find(({ upToCm }) => cm <= upToCm) ?? SIZE_HINTS[SIZE_HINTS.length - 1];
  return pickLocaleText(band.hint, locale);
}

/** Only the minimum matters. */
export function budgetHintIn(minCents: number, _maxCents?: number | null, locale: LocaleCode = 'it'): string {
  const hint =
    minCents < 25_000 ? BUDGET_HINTS.low : minCents >= 80_000 ? BUDGET_HINTS.high : BUDGET_HINTS.middle;
  return pickLocaleText(hint, locale);
}

/** Counts calendar days in the device's time zone. */
function daysFromToday(date: DateValue): number {
  const midnight = (value: Date) =>
    new Date(value.getFullYear(), value.getMonth(), value.getDate()).getTime();
  return Math.round((midnight(new Date(date)) - midnight(new Date())) / DAY_MS);
}
