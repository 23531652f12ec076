import type { BooksState as FullState } from '../../../../contract/directory.ts';
import type { BooksStatus } from '../../../../contract/shared.ts';
import { formatPrepositionDate, monthNameOf } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE } from '../dates/day-keys.ts';
import { msg, translate } from '../translate.ts';

/** An artist's books, of which only the status has to be known. */
export type BooksState = Pick<FullState, 'status'> & Partial<FullState>;

const BOOKS_WORDS: Readonly<Record<BooksStatus, string>> = {
  OPEN: msg('APERTI'),
  SOON: msg('PRESTO'),
  CLOSED: msg('CHIUSI'),
};

/** Returns the Italian word. Callers translate it. */
export function booksWord(status: BooksStatus | null | undefined): string {
  return status ? BOOKS_WORDS[status] : '';
}

/** Describes the books in lower case, for example "prenotazioni aperte fino a maggio". */
export function booksSentence(books: BooksState | null | undefined, zone = DEFAULT_TIME_ZONE): string {
  switch (books?.status) {
    case 'OPEN':
      return openSentence(books, zone);
    case 'SOON':
      return soonSentence(books, zone);
    case 'CLOSED':
      return closedSentence(books, zone);
    default:
      return '';
  }
}

function openSentence({ agendaFullUntil, until }: BooksState, zone: string): string {
  if (agendaFullUntil) {
    return translate('agenda piena fino a {month}', { month: monthNameOf(agendaFullUntil, zone) });
  }
  if (until) return translate('prenotazioni aperte fino a {month}', { month: monthNameOf(until, zone) });
  return translate('prenotazioni aperte');
}

function soonSentence({ nextOpeningAt, nextOpeningMonthOnly }: BooksState, zone: string): string {
  if (!nextOpeningAt) return translate('i books aprono presto');
  return nextOpeningMonthOnly
    ? translate('i books aprono a {month}', { month: monthNameOf(nextOpeningAt, zone) })
    : translate('i books aprono {date}', { date: formatPrepositionDate('il', nextOpeningAt, zone, true) });
}

function closedSentence(books: BooksState, zone: string): string {
  const { nextOpeningAt } = books;
  if (!nextOpeningAt) {
    return books.guestOnly ? translate('solo durante il guest spot') : translate('i books sono chiusi');
  }
  return books.nextOpeningMonthOnly
    ? translate('i books riaprono a {month}', { month: monthNameOf(nextOpeningAt, zone) })
    : translate('i books riaprono {date}', { date: formatPrepositionDate('il', nextOpeningAt, zone, true) });
}
