/**
 * Sentences about the artists who could take a studio's request. The server writes them in Italian and addresses the
 * artist. The studio's desk shows them in the user's language and in the third person, so a sentence can have two
 * forms.
 */
import { interpolate, msg, translate, type MessageParams } from '../translate.ts';

interface Sentence {
  readonly written: string;
  readonly read: string;
}

export const CANDIDATE_REASONS = {
  DECLINED_FOR: {
    written: 'hai declinato la richiesta: «{reason}»',
    read: msg('Ha declinato la richiesta: «{reason}»'),
  },
  DECLINED: { written: 'hai declinato la richiesta', read: msg('Ha declinato la richiesta') },
  WISHED: {
    written: 'è tra i lavori che stai cercando: {what}',
    read: msg('È tra i lavori che sta cercando: {what}'),
  },
  EXCLUDED: {
    written: 'hai escluso questo tipo di lavoro: {what}',
    read: msg('Ha escluso questo tipo di lavoro: {what}'),
  },
  STYLE: { written: 'stile coerente col tuo portfolio', read: msg('Stile coerente col portfolio') },
  OTHER_STYLE: { written: 'stile lontano dal tuo portfolio', read: msg('Stile lontano dal portfolio') },
  ANY_STYLE: {
    written: 'nessuno stile richiesto: aperto a proposte',
    read: msg('Nessuno stile richiesto: aperto a proposte'),
  },
  BUDGET: { written: 'budget compatibile', read: msg('Budget compatibile') },
  LOW_BUDGET: { written: 'budget sotto le tue tariffe', read: msg('Budget sotto le sue tariffe') },
  SIZE: { written: 'dimensione che accetti', read: msg('Dimensione che accetta') },
  TOO_LARGE: {
    written: '{n} cm: sopra la tua misura massima',
    read: msg('{n} cm: sopra la sua misura massima'),
  },
  TOO_SMALL: {
    written: '{n} cm: sotto la tua misura minima',
    read: msg('{n} cm: sotto la sua misura minima'),
  },
  ZONE: { written: 'zona che lavori', read: msg('Zona che lavora') },
  NEW_ZONE: { written: 'zona nuova per te: {zones}', read: msg('Zona nuova: {zones}') },
  ANY_ZONE: {
    written: 'nessuna zona indicata: da decidere insieme',
    read: msg('Nessuna zona indicata: da decidere insieme'),
  },
  DATES: { written: 'date disponibili', read: msg('Date disponibili') },
  ANY_DATE: { written: 'cliente flessibile sulle date', read: msg('Cliente flessibile sulle date') },
  OTHER_DATES: { written: 'cliente cerca {timing}', read: msg('Cliente cerca {timing}') },
  COVER_UP: { written: 'è un cover-up e non li fai', read: msg('È un cover-up e non li fa') },
} as const satisfies Record<string, Sentence>;

const asWritten = <const Text extends string>(text: Text) => ({ written: text, read: text });

/** When a candidate is available. */
export const CANDIDATE_TIMES = {
  NO_PAGE: asWritten(msg('Nessun profilo Vellora')),
  ON_REQUEST: asWritten(msg('date su richiesta')),
  NONE: asWritten(msg('nessuna data pubblicata')),
  ONE_SLOT: asWritten(msg('1 slot in {month}')),
  SLOTS: asWritten(msg('{n} slot in {month}')),
  REOPENS: asWritten(msg('riapre {date}')),
} as const satisfies Record<string, Sentence>;

export const writeSentence = ({ written }: Sentence, values: MessageParams = {}): string =>
  interpolate(written, values, 'it');

/**
 * Translates a sentence from the server into the current language. `wordOf` translates the values of its placeholders.
 */
export function readSentence(
  sentences: Readonly<Record<string, Sentence>>,
  text: string,
  wordOf: (place: string, value: string) => string,
): string {
  for (const { written, read } of Object.values(sentences)) {
    // The sentences contain no regex special characters.
    const found = new RegExp(`^${written.replace(/\{(\w+)\}/g, '(?<$1>.+)')}$`).exec(text);
    if (!found) continue;
    const values = Object.entries(found.groups ?? {}).map(([place, value]) => [place, wordOf(place, value)]);
    return translate(read, Object.fromEntries(values));
  }
  return text;
}
