/**
 * Texts of the cards that tell artists and studios what needs their attention. The server decides which cards there
 * are.
 */
import type { ArtistAction, ArtistAttentionCard } from '../../../../contract/requests.ts';
import type { AttentionTone } from '../../../../contract/shared.ts';
import type { StudioAttentionCard } from '../../../../contract/studios.ts';
import { midSentenceLabel, styleLabel, zoneLabel } from '../brief/stored-names.ts';
import { unknownCase } from '../cases.ts';
import { noonOfKey } from '../dates/calendar-days.ts';
import {
  formatDayMonthLong,
  formatPrepositionDate,
  formatWeekdayDay,
  formatWeekdayDayMonth,
} from '../dates/date-texts.ts';
import { daysBetweenKeys, DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../dates/day-keys.ts';
import { formatTime } from '../dates/times.ts';
import {
  capitalizeFirst,
  formatShortName,
  joinParts,
  joinWithAnd,
  quoted,
  sentence,
} from '../short-texts.ts';
import { isItalianLocale, msg, translate } from '../translate.ts';
import { formatFitTag } from './fit.ts';
import { withLoss } from './proposal-texts.ts';

export interface AttentionCardView {
  readonly id: string;
  readonly tag: string;
  readonly tone: AttentionTone;
  readonly accent: boolean;
  readonly title: string;
  readonly sub: string;
  readonly cta: string;
  readonly alt: string | null;
}

type CardTexts = Pick<AttentionCardView, 'tag' | 'title' | 'sub'>;

export const ATTENTION_ACTION_LABELS: Readonly<Record<ArtistAction, string>> = {
  OPEN_REQUEST: msg('Apri'),
  DECLINE_REQUEST: msg('Declina'),
  OPEN_BOOKS: msg('Apri i books'),
  PUBLISH_GUEST_HOURS: msg('Pubblica le ore'),
  RESHELF_FLASH: msg('Rimetti sul muro'),
  VIEW_SLOT_CLAIMS: msg('Vedi chi lo vuole'),
  OPEN_CALENDAR: msg('Apri il calendario'),
  KEEP_DATE: msg('Resta così'),
};

export const STUDIO_ATTENTION_CTA: Readonly<Record<StudioAttentionCard['kind'], string>> = {
  STALE_REQUEST: msg('Assegna'),
  DECLINED: msg('Apri'),
  UNANSWERED: msg('Apri'),
  UNASSIGNED: msg('Apri la coda'),
  STATION_CONFLICT: msg('Risolvi'),
  ARTIST_CONFLICT: msg('Risolvi'),
  GUEST_ARRIVING: msg('Apri'),
};

export const ITALIAN_NUMBER_WORDS = [
  'Zero',
  'Una',
  'Due',
  'Tre',
  'Quattro',
  'Cinque',
  'Sei',
  'Sette',
  'Otto',
  'Nove',
  'Dieci',
] as const;

const NO_TEXTS: CardTexts = { tag: '', title: '', sub: '' };

// The artist's cards

export function artistAttentionView(card: ArtistAttentionCard): AttentionCardView {
  const { id, tone, accent, kind, primary, alt } = card;
  return {
    id,
    tone,
    accent,
    ...artistCardTexts(card),
    cta: attentionActionLabel(primary, kind),
    alt: alt && attentionActionLabel(alt, kind),
  };
}

export function attentionActionLabel(action: ArtistAction, kind?: ArtistAttentionCard['kind']): string {
  if (action === 'OPEN_REQUEST' && kind === 'REQUEST_STALE') return translate('Rispondi');
  return translate(ATTENTION_ACTION_LABELS[action] ?? '');
}

function artistCardTexts({ kind, data }: ArtistAttentionCard): CardTexts {
  switch (kind) {
    case 'REQUEST_STALE': {
      const client = formatShortName(data.client);
      return {
        tag: countText(data.daysWaiting, msg('FERMA DA {n} GIORNO'), msg('FERMA DA {n} GIORNI')),
        title: attentionProjectLine(data.zones, data.style, data.sizeCm),
        sub: client
          ? translate('{client} · la promessa al cliente è una risposta.', { client })
          : translate('La promessa al cliente è una risposta.'),
      };
    }
    case 'DATES_NEEDED':
      return {
        tag: translate('SERVONO NUOVE DATE'),
        title: attentionProjectLine(data.zones, data.style, data.sizeCm),
        sub: translate('Le date che avevi proposto non valgono più: mandane di nuove.'),
      };
    case 'CHANGE_ASKED':
      return {
        tag: translate('MODIFICA RICHIESTA'),
        title: attentionProjectLine(data.zones, data.style, data.sizeCm),
        sub: waitingSub(data),
      };
    case 'MOVE_ASKED':
      return {
        tag: translate('SPOSTAMENTO RICHIESTO'),
        title: sessionTitle(data),
        sub: data.text ? quoted(data.text) : translate('Aspetta la tua risposta.'),
      };
    case 'CLIENT_WHILE_AWAY':
      return {
        tag: translate('NON CI SEI'),
        title: sessionTitle(data),
        sub: translate('Sposta o annulla l’appuntamento.'),
      };
    case 'DEPOSIT_DUE':
      return {
        tag: translate('ATTESA CAPARRA'),
        title: sessionTitle(data),
        sub: withLoss(translate('Confermi tu l’appuntamento quando ricevi la caparra.'), data.lostAt),
      };
    case 'UNCONFIRMED':
      return {
        tag: translate('DA CONFERMARE'),
        title: sessionTitle(data),
        sub: translate('Aspetta la tua risposta.'),
      };
    case 'REQUEST_NEW':
      return {
        tag:
          data.fit === undefined
            ? translate('NUOVA')
            : translate('NUOVA · {fit}', { fit: formatFitTag(data.fit) }),
        title: attentionProjectLine(data.zones, data.style, data.sizeCm),
        sub: data.lookingFor ? translate('È tra i lavori che stai cercando.') : waitingSub(data),
      };
    case 'BOOKS_CLOSED':
      return {
        tag: attentionCount(data.closedDays)
          ? countText(data.closedDays, msg('BOOKS CHIUSI DA {n} GIORNO'), msg('BOOKS CHIUSI DA {n} GIORNI'))
          : translate('BOOKS CHIUSI'),
        title: translate('Chi ti sceglie può scriverti lo stesso'),
        sub: translate('Aprili fino a una data e si richiudono da soli.'),
      };
    case 'BOOKS_AUTOCLOSED':
      return {
        tag: translate('BOOKS CHIUSI DA SOLI'),
        title: translate('Chi ti sceglie può scriverti lo stesso'),
        sub: data.calendarFull
          ? translate('Nel periodo che avevi scelto non hai più ore libere.')
          : translate('Hai raggiunto il limite di richieste che avevi scelto.'),
      };
    case 'BOOKS_FULL':
      return {
        tag: translate('AGENDA PIENA'),
        title: translate('Books aperti, nessuna data libera'),
        sub: translate('Chi ti scrive ora aspetta: libera delle ore o chiudi i books.'),
      };
    case 'GUEST_SPOT_EMPTY':
      return {
        tag: joinParts('GUEST SPOT', data.city?.toLocaleUpperCase('it')),
        title: emptyChairsText(data.emptyChairs, guestSpotDateText(data.date)),
        sub: translate('Pubblica le ore libere e ti dico chi può prenderle.'),
      };
    case 'OPEN_SLOT_CLAIMS':
      return {
        tag: translate('SLOT LIBERATO'),
        title: countText(
          data.claimCount,
          msg('1 persona vuole lo slot'),
          msg('{n} persone vogliono lo slot'),
        ),
        sub: translate('Scegli chi si siede: gli altri restano in lista.'),
      };
    case 'WALKIN_REQUEST':
      return {
        tag: 'WALK-IN',
        title: countText(
          data.claimCount,
          msg('1 persona vuole passare'),
          msg('{n} persone vogliono passare'),
        ),
        sub: translate('Rispondi finché le ore walk-in sono aperte.'),
      };
    case 'FLASH_HOLD_EXPIRED':
      return {
        tag: translate('FLASH SCADUTO'),
        title: data.flashTitle
          ? translate('{title} · tenuta finita', { title: data.flashTitle })
          : translate('Tenuta finita'),
        sub: translate('Chi l’aveva riservato non è più tornato.'),
      };
    default:
      return unknownCase(kind, NO_TEXTS);
  }
}

/** "Marta R. · 8 maggio" */
const sessionTitle = ({ client, date }: ArtistAttentionCard['data']): string =>
  joinParts(formatShortName(client), date && formatDayMonthLong(noonOfKey(date), 'UTC'));

function waitingSub(data: ArtistAttentionCard['data']): string {
  const client = formatShortName(data.client);
  return client
    ? translate('{client} · aspetta la tua risposta.', { client })
    : translate('Aspetta la tua risposta.');
}

function emptyChairsText(chairs: number | undefined, date: string): string {
  const n = attentionCount(chairs);
  if (!date) return countText(n, msg('1 sedia vuota'), msg('{n} sedie vuote'));
  return n === 1
    ? translate('1 sedia vuota {date}', { date })
    : translate('{n} sedie vuote {date}', { n, date });
}

/** "il 3 maggio", "l’8 maggio" */
export function guestSpotDateText(key: DateKey | undefined): string {
  const [year, month, day] = (key ?? '').split('-').map(Number);
  return month && day ? formatPrepositionDate('il', Date.UTC(year, month - 1, day, 12), 'UTC', true) : '';
}

/** "Avambraccio + Polso · fineline · 12 cm" */
export function attentionProjectLine(
  zones: readonly string[] = [],
  style?: string | null,
  sizeCm?: number | null,
): string {
  return capitalizeFirst(
    joinParts(
      zones.filter(Boolean).map(zoneLabel).join(' + '),
      style && midSentenceLabel(styleLabel(style)),
      sizeCm ? `${sizeCm} cm` : '',
    ),
  );
}

export function attentionCount(n: number | null | undefined): number {
  return Math.max(0, Math.round(n ?? 0));
}

function countText(count: number | undefined, one: string, many: string): string {
  const n = attentionCount(count);
  return translate(n === 1 ? one : many, { n });
}

// The studio's cards

/** `zone` and `today` are the studio's time zone and date. */
export function studioAttentionView(
  card: StudioAttentionCard,
  zone = DEFAULT_TIME_ZONE,
  today: DateKey = toDateKey(zone, Date.now()),
): AttentionCardView {
  const { id, tone, accent, kind, data } = card;
  const when = studioWhenText(data.startsAt, data.endsAt, zone, today);
  return {
    id,
    tone,
    accent,
    ...studioCardTexts(card, when),
    cta: translate(STUDIO_ATTENTION_CTA[kind] ?? STUDIO_ATTENTION_CTA.GUEST_ARRIVING),
    alt: null,
  };
}

function studioCardTexts({ kind, data }: StudioAttentionCard, when: string): CardTexts {
  switch (kind) {
    case 'STALE_REQUEST': {
      const days = attentionCount(data.days);
      const what = attentionProjectLine(data.zones, data.style, data.sizeCm);
      return {
        tag: days > 1 ? translate('FERMA DA {n} GIORNI', { n: days }) : translate('FERMA DA 24 ORE'),
        title: translate('Richiesta senza artista'),
        sub: data.returned
          ? capitalizeFirst(joinParts(what, translate('ora non è di nessuno.')))
          : what
            ? translate('{what} · nessuno l’ha ancora presa.', { what })
            : translate('Nessuno l’ha ancora presa.'),
      };
    }
    case 'DECLINED':
      return {
        tag: translate('DECLINATA'),
        title: translate('{artist} ha declinato una richiesta', { artist: data.artistName ?? '' }),
        sub: attentionProjectLine(data.zones, data.style, data.sizeCm),
      };
    case 'UNANSWERED':
      return {
        tag: countText(data.days, msg('FERMA DA {n} GIORNO'), msg('FERMA DA {n} GIORNI')),
        title: translate('{artist} non ha ancora risposto', { artist: data.artistName ?? '' }),
        sub: attentionProjectLine(data.zones, data.style, data.sizeCm),
      };
    case 'UNASSIGNED': {
      const n = attentionCount(data.count);
      return {
        tag: translate('DA ASSEGNARE · {n}', { n }),
        title:
          n === 1
            ? translate('Una richiesta in coda')
            : translate('{count} richieste in coda', { count: italianCountWord(n) }),
        sub: !data.suggested
          ? ''
          : n === 1
            ? translate('Il fit migliore è già preselezionato.')
            : translate('Il fit migliore è già preselezionato per ognuna.'),
      };
    }
    case 'STATION_CONFLICT':
      return {
        tag: translate('CONFLITTO'),
        title: data.stationName
          ? translate('{station} prenotata due volte', { station: data.stationName })
          : translate('Una postazione prenotata due volte'),
        sub: data.names ? namesLine(data.names, when) : sentence(when),
      };
    case 'ARTIST_CONFLICT':
      return { tag: translate('CONFLITTO'), ...artistConflictTexts(data, when) };
    case 'GUEST_ARRIVING': {
      const arrival = relativeDayWord(attentionCount(data.days));
      if (data.accepted === false) {
        return {
          tag: 'GUEST SPOT',
          title: translate('{artist} non ha ancora risposto', { artist: data.guestName ?? '' }),
          sub: translate('{dates}: deve ancora accettare', { dates: capitalizeFirst(when || arrival) }),
        };
      }
      return {
        tag: translate('GUEST IN ARRIVO'),
        title: data.guestName
          ? translate('{guest} arriva {when}', { guest: data.guestName, when: arrival })
          : translate('Un guest arriva {when}', { when: arrival }),
        sub: translate('Controlla postazione e orari prima che arrivi.'),
      };
    }
    default:
      return unknownCase(kind, NO_TEXTS);
  }
}

function artistConflictTexts(
  { guestName, away, artistName, names }: StudioAttentionCard['data'],
  when: string,
): Omit<CardTexts, 'tag'> {
  if (guestName) {
    const client = names?.[1];
    return {
      title: away
        ? translate('{artist} non c’è, ma ha un cliente', { artist: guestName })
        : translate('{guest} ha un cliente fuori dalle sue date', { guest: guestName }),
      sub: client ? namesLine([client], when) : sentence(when || translate('fuori dalle date del guest')),
    };
  }
  return {
    title: artistName
      ? translate('{artist} ha due clienti alla stessa ora', { artist: artistName })
      : translate('Un artista ha due clienti alla stessa ora'),
    sub: names ? namesLine(names, when) : sentence(when || translate('due appuntamenti insieme')),
  };
}

function namesLine(names: readonly string[], when: string): string {
  return `${[joinWithAnd(names), when].filter(Boolean).join(' ')}.`;
}

/** Spells out small numbers in Italian. Other languages use digits. */
export function italianCountWord(count: number): string {
  return (isItalianLocale() && ITALIAN_NUMBER_WORDS[count]) || String(count);
}

export function relativeDayWord(days: number): string {
  if (days <= 0) return translate('oggi');
  return days === 1 ? translate('domani') : translate('fra {n} giorni', { n: days });
}

/** "domani dalle 10:00 alle 12:00". Omits the day if it is today, and adds the month if it is at least a week away. */
export function studioWhenText(
  startsAt: string | null | undefined,
  endsAt: string | null | undefined,
  zone: string,
  today: DateKey,
): string {
  if (!startsAt) return '';
  const days = daysBetweenKeys(today, toDateKey(zone, startsAt));
  const later = days < 7 ? formatWeekdayDay : formatWeekdayDayMonth;
  const day = days === 0 ? '' : days === 1 ? translate('domani') : later(startsAt, zone);
  const hours =
    endsAt &&
    translate('dalle {start} alle {end}', {
      start: formatTime(startsAt, zone),
      end: formatTime(endsAt, zone),
    });
  return [day, hours].filter(Boolean).join(' ');
}
