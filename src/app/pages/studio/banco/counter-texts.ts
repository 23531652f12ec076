/** Texts for the counter page, which is read from a distance. */
import type { CounterBusy, CounterFree, CounterSnapshot } from '../../../../../contract/studio-agenda.ts';
import { noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, MINUTE_MS } from '../../../domain/dates/day-keys.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { formatDuration } from '../../../domain/measures.ts';
import { capitalizeFirst, formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';

/** The index is the number of free stations. */
const FREE_STATION_SENTENCES: readonly string[] = [
  msg('Nessuna postazione libera adesso.'),
  msg('Una postazione libera adesso.'),
  msg('Due postazioni libere adesso.'),
  msg('Tre postazioni libere adesso.'),
  msg('Quattro postazioni libere adesso.'),
  msg('Cinque postazioni libere adesso.'),
  msg('Sei postazioni libere adesso.'),
  msg('Sette postazioni libere adesso.'),
  msg('Otto postazioni libere adesso.'),
  msg('Nove postazioni libere adesso.'),
  msg('Dieci postazioni libere adesso.'),
];
/** The index is the number of stations that are free already. */
const NEXT_STATION_SENTENCES: readonly string[] = [
  msg('La prima si libera alle {time}.'),
  msg('La seconda si libera alle {time}.'),
  msg('La terza si libera alle {time}.'),
  msg('La quarta si libera alle {time}.'),
  msg('La quinta si libera alle {time}.'),
  msg('La sesta si libera alle {time}.'),
  msg('La settima si libera alle {time}.'),
  msg('La ottava si libera alle {time}.'),
  msg('La nona si libera alle {time}.'),
  msg('La decima si libera alle {time}.'),
];
const FREE_ARTIST_SENTENCES: readonly string[] = [
  msg('Nessuno è libero adesso.'),
  msg('Un artista libero adesso.'),
  msg('Due artisti liberi adesso.'),
  msg('Tre artisti liberi adesso.'),
  msg('Quattro artisti liberi adesso.'),
  msg('Cinque artisti liberi adesso.'),
  msg('Sei artisti liberi adesso.'),
  msg('Sette artisti liberi adesso.'),
  msg('Otto artisti liberi adesso.'),
  msg('Nove artisti liberi adesso.'),
  msg('Dieci artisti liberi adesso.'),
];

export interface CounterFreeView {
  readonly person: CounterFree;
  readonly free: string;
  readonly detail: string;
}

interface CounterView {
  readonly clock: string;
  readonly summary: string;
  readonly free: readonly CounterFreeView[];
  readonly busy: readonly { readonly memberId: string; readonly name: string; readonly until: string }[];
}

/** `now` is the server's time in milliseconds. */
export function counterView(snapshot: CounterSnapshot, now: number): CounterView {
  const zone = snapshot.timezone || DEFAULT_TIME_ZONE;
  return {
    clock: formatTime(now, zone),
    summary: counterSummary(snapshot, zone),
    free: snapshot.free.map((person) => ({
      person,
      free: formatDuration(Math.max(0, Math.floor((Date.parse(person.freeUntil) - now) / MINUTE_MS))),
      detail: freeDetail(person, snapshot.closesAt, zone),
    })),
    busy: snapshot.busy.map((person) => ({
      memberId: person.memberId,
      name: person.name,
      until: busyText(person, zone),
    })),
  };
}

export function counterSummary({ open, stations, free, busy }: CounterSnapshot, zone: string): string {
  if (!open) return translate('Lo studio è chiuso adesso.');
  if (stations && stations.total > 0) {
    const { total, freeNow: n, nextFreeAt } = stations;
    if (n >= total) {
      return total === 1
        ? translate('La postazione è libera adesso.')
        : translate('Tutte le postazioni libere adesso.');
    }
    const now = translate(FREE_STATION_SENTENCES[n] ?? msg('{n} postazioni libere adesso.'), { n });
    if (!nextFreeAt) return now;
    const next = NEXT_STATION_SENTENCES[n] ?? msg("Un'altra si libera alle {time}.");
    return `${now} ${translate(next, { time: formatTime(nextFreeAt, zone) })}`;
  }
  const n = free.length;
  const now = translate(FREE_ARTIST_SENTENCES[n] ?? msg('{n} artisti liberi adesso.'), { n });
  const next = busy.find(({ reason, until }) => until && (reason === 'BOOKING' || reason === 'BLOCKED'));
  if (n || !next?.until) return now;
  return `${now} ${translate('Il primo si libera alle {time}.', { time: formatTime(next.until, zone) })}`;
}

function freeDetail(
  { freeUntil, until, nextClient, station }: CounterFree,
  closesAt: string | null,
  zone: string,
): string {
  const time = formatTime(freeUntil, zone);
  const phrase =
    until === 'NEXT_BOOKING' && nextClient
      ? translate('poi ha {client} alle {time}', { client: formatShortName(nextClient), time })
      : until === 'CLOSING' && (!closesAt || freeUntil >= closesAt)
        ? translate('libero fino alla chiusura')
        : translate('libero fino alle {time}', { time });
  return station?.name ? joinParts(station.name, phrase) : capitalizeFirst(phrase);
}

function busyText({ reason, until, arrivesOn }: CounterBusy, zone: string): string {
  if (reason === 'ARRIVES_TOMORROW') return translate('arriva domani');
  if (reason === 'ARRIVES_LATER') {
    return arrivesOn
      ? translate('arriva il {date}', { date: formatDayMonth(noonOfKey(arrivesOn), zone) })
      : translate('arriva più avanti');
  }
  if (until) return translate('fino alle {time}', { time: formatTime(until, zone) });
  return reason === 'NO_STATION' ? translate('nessuna postazione libera') : translate('occupato');
}
