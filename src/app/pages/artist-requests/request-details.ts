/** View model for the artist's page of a single request: what the client wants, and how well it fits. */
import type { BriefText } from '../../../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../../../contract/requests.ts';
import { travelRadiusLabel } from '../../domain/brief/brief-labels.ts';
import { DEFAULT_TIME_ZONE, type Instant } from '../../domain/dates/day-keys.ts';
import { phoneHref, SHORTEST_PHONE } from '../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../domain/contacts/mail-link.ts';
import { upperCase } from '../../domain/intl-formats.ts';
import { translateQuestion } from '../../domain/requests/request-answers.ts';
import { DOT_SEPARATOR, formatShortName, joinParts, quoted } from '../../domain/short-texts.ts';
import { styleLabel, zoneLabel } from '../../domain/brief/stored-names.ts';
import { translate } from '../../domain/translate.ts';
import { receivedAgoText, requestBudgetText, timingPhrase } from './request-phrases.ts';

export const REQUEST_SPEC_LINE_MAX = 40;

/**
 * Returns two lines: "AVAMBRACCIO SX · FINELINE · 12 CM" and "300–600 € · ENTRO 3 MESI · FINO A 50 KM". If the
 * first one is too long, it drops styles and zones.
 */
export function requestSpecLines(request: ArtistRequestDetail): [string, string] {
  const { zones, styles, sizeCm, budget, timeWindow, radiusKm } = request;
  const size = sizeCm ? `${sizeCm}\u00a0cm` : '';
  const line = (zoneCount: number, styleCount: number) =>
    upperCase(
      joinParts(
        zones.slice(0, zoneCount).map(zoneLabel).join(' + '),
        styles.slice(0, styleCount).map(styleLabel).join(' + '),
        size,
      ),
    );
  const inFull = [line(zones.length, styles.length), line(zones.length, 1)];
  return [
    inFull.find(({ length }) => length <= REQUEST_SPEC_LINE_MAX) ?? line(1, 1),
    upperCase(joinParts(requestBudgetText(budget), timingPhrase(timeWindow), travelRadiusLabel(radiusKm))),
  ];
}

/** The client's title for the request, or an empty string if a quote already contains it. */
export function requestName({
  title,
  source,
  conceptText,
}: Pick<ArtistRequestDetail, 'title' | 'source' | 'conceptText'>): string {
  const name = title?.trim() ?? '';
  return [source?.title, conceptText].some((text) => text?.trim() === name) ? '' : name;
}

export interface RequestQuote {
  readonly label: string | null;
  readonly text: string;
}

/** Quotes the title of the wanted post or flash design, and the client's own texts. Leaves out duplicates. */
export function requestQuotes({
  source,
  conceptText,
  notes,
}: Pick<ArtistRequestDetail, 'source' | BriefText>): RequestQuote[] {
  const meant = quoteText(source?.title);
  const idea = quoteText(conceptText);
  const more = quoteText(notes);
  const quotes = [
    { label: upperCase(source?.kind === 'FLASH' ? translate('Flash') : translate('Wanted')), text: meant },
    { label: translate('PROGETTO'), text: idea === meant || idea === more ? null : idea },
    { label: translate('NOTE'), text: more },
  ].flatMap(({ label, text }) => (text ? { label, text } : []));
  return quotes.length === 1 && !meant ? [{ ...quotes[0], label: null }] : quotes;
}

/** Puts the text in quotation marks, replacing any that it already has. */
export function quoteText(text: string | null | undefined): string | null {
  const bare = (text ?? '')
    .trim()
    .replace(/^[«"“]+/, '')
    .replace(/[»"”]+$/, '')
    .trim();
  return bare ? quoted(bare) : null;
}

export interface ReferenceThumb {
  readonly url: string;
  readonly alt: string;
}

export function referenceThumbs({ references }: Pick<ArtistRequestDetail, 'references'>): ReferenceThumb[] {
  let n = 0;
  return references
    .filter(({ url }) => url)
    .map(({ url, kind }) => ({
      url,
      alt: kind === 'ZONE_PHOTO' ? translate('Foto della zona') : translate('Reference {n}', { n: ++n }),
    }));
}

export interface ContactLink {
  readonly id: 'email' | 'phone';
  readonly label: string;
  readonly value: string;
  readonly href: string;
}

export function requestContactLinks({
  contactVisible,
  contact,
}: Pick<ArtistRequestDetail, 'contactVisible' | 'contact'>): ContactLink[] {
  if (!contactVisible) return [];
  const links: ContactLink[] = [];
  const email = contact?.email?.trim();
  if (email) links.push({ id: 'email', label: translate('Email'), value: email, href: mailtoLink(email) });
  const phone = contact?.phone?.trim() ?? '';
  const href = phoneHref(phone, SHORTEST_PHONE);
  if (href) links.push({ id: 'phone', label: translate('Telefono'), value: phone, href });
  return links;
}

/** "Anna R. · Milano" */
export function requestClientLine({ client }: Pick<ArtistRequestDetail, 'client'>): string {
  return joinParts(formatShortName(client), client.city);
}

export interface ClientAnswerCard {
  readonly tag: string;
  readonly text: string | null;
  readonly photos: readonly string[];
  readonly question: string | null;
}

/** The client's answer to a question. Null once the artist has reacted to it. */
export function clientAnswerCard(
  { answer, state }: Pick<ArtistRequestDetail, 'answer' | 'state'>,
  now: Instant = Date.now(),
  zone = DEFAULT_TIME_ZONE,
): ClientAnswerCard | null {
  if (!answer || state !== 'NEW') return null;
  const text = quoteText(answer.text);
  const photos = [...answer.attachments];
  if (!text && !photos.length) return null;
  const question = quoteText(translateQuestion(answer.question ?? ''));
  return {
    tag: translate('HA RISPOSTO') + DOT_SEPARATOR + upperCase(receivedAgoText(answer.at, now, zone)),
    text,
    photos,
    question: question && translate('Hai chiesto: {question}', { question }),
  };
}

export function strongSignalText(phrase: string): string {
  return translate('È tra i lavori che stai cercando: {phrase}.', { phrase: withoutFullStop(phrase) });
}

export function notAcceptingText(phrase: string): string {
  return translate('È tra i lavori che hai scritto di non prendere: {phrase}.', {
    phrase: withoutFullStop(phrase),
  });
}

function withoutFullStop(phrase: string): string {
  return phrase.trim().replace(/[.\s]+$/, '');
}

export const FIT_CHECK_ORDER = ['STYLE', 'ZONE', 'BUDGET', 'SIZE', 'TIMING', 'COVERUP'] as const;

/** Sorts the checks by `FIT_CHECK_ORDER`, with unknown ones last. */
export function sortFitChecks<Check extends { readonly code: string }>(
  checks: readonly Check[] | null | undefined,
): Check[] {
  const place = ({ code }: Check) => {
    const index = FIT_CHECK_ORDER.findIndex((known) => known === code);
    return index < 0 ? FIT_CHECK_ORDER.length : index;
  };
  return (checks ?? []).toSorted((a, b) => place(a) - place(b));
}
