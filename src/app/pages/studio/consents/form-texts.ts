/** Texts about a consent form, and the actions that its state allows. */
import type {
  Consent,
  ConsentQuestionKey,
  ConsentState,
  ConsentTab,
} from '../../../../../contract/consents.ts';
import { type Badge, consentBadge } from '../../../domain/artists/badges.ts';
import { formatDayMonth } from '../../../domain/dates/date-texts.ts';
import type { Instant } from '../../../domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../domain/dates/days-ago.ts';
import { formatTime } from '../../../domain/dates/times.ts';
import { DOT_SEPARATOR, formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { consentWork, consentWorkParts } from '../../../domain/studios/consent-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';

export const CONSENT_TABS: readonly { readonly label: string; readonly value: ConsentTab }[] = [
  { label: msg('Oggi'), value: 'oggi' },
  { label: msg('Da stampare'), value: 'da-stampare' },
  { label: msg('Archivio'), value: 'archivio' },
];

export const CONSENT_EMPTY_TEXTS: Readonly<Record<ConsentTab, string>> = {
  oggi: msg('Nessun appuntamento oggi: non c’è niente da far firmare.'),
  'da-stampare': msg('Tutto firmato. Qui arrivano i moduli dei prossimi appuntamenti.'),
  archivio: msg('Nessun modulo firmato, ancora.'),
};

/** The questions of the form, worded as statements about the client. */
export const CONSENT_QUESTION_TEXTS: Readonly<Record<ConsentQuestionKey, string>> = {
  READ_RISKS: msg('Ha letto le informazioni su rischi e guarigione.'),
  NO_ANTICOAGULANTS: msg('Non assume farmaci che alterano la coagulazione.'),
  NO_ALLERGIES: msg('Nessuna allergia dichiarata a pigmenti o lattice.'),
  PHOTO_CONSENT: msg('Acconsente alle foto del lavoro.'),
};

export type ConsentAction = 'view' | 'print' | 'signed' | 'send' | 'fill';

export interface ConsentButton {
  readonly label: string;
  readonly action: ConsentAction;
}

export interface ConsentCardView {
  readonly id: string;
  readonly who: string;
  readonly what: string;
  readonly when: string;
  readonly badge: Badge;
  readonly signed: boolean;
  readonly isMinor: boolean;
  readonly primary: ConsentButton;
  readonly alt: ConsentButton | null;
}

export function consentRow(consent: Consent, now: Instant, zone: string): ConsentCardView {
  const { id, state, printedAt, isMinor, startsAt, artistName } = consent;
  return {
    id,
    who: clientName(consent),
    what: joinParts(consentWork(consent), artistName),
    when: consentWhen(startsAt, now, zone),
    badge: consentBadge(state, printedAt !== null),
    signed: state === 'SIGNED',
    isMinor,
    ...consentActions(consent),
  };
}

/** "Beatrice S. · caviglia dx, dotwork · oggi 17:30" */
export function consentSummaryLine(consent: Consent, now: Instant, zone: string): string {
  const { zones, style } = consentWorkParts(consent);
  const title = (consent.title ?? '').split(DOT_SEPARATOR).map((piece) => piece.trim().toLowerCase());
  const work = [...zones, style].some(Boolean) ? [...zones, style] : title;
  return joinParts(
    clientName(consent),
    work.filter(Boolean).join(', '),
    consentWhen(consent.startsAt, now, zone),
  );
}

/** Clients who have deleted their account have no name any more. */
const clientName = ({ client }: Consent) => formatShortName(client) || translate('Cliente');

function consentWhen(startsAt: Instant, now: Instant, zone: string): string {
  const days = daysBetweenInstants(now, startsAt, zone);
  const time = formatTime(startsAt, zone);
  if (days === 0) return translate('oggi {time}', { time });
  if (days === 1) return translate('domani {time}', { time });
  const day = formatDayMonth(startsAt, zone);
  return days < 0 ? day : `${day} ${time}`;
}

export function consentActions({
  state,
  printedAt,
  canSend,
  canFill,
}: Pick<Consent, 'state' | 'printedAt' | 'canSend' | 'canFill'>): Pick<ConsentCardView, 'primary' | 'alt'> {
  const print: ConsentButton = { label: translate('Stampa il modulo'), action: 'print' };
  if (state === 'SIGNED') {
    return { primary: { label: translate('Vedi il modulo'), action: 'view' }, alt: null };
  }
  if (state === 'SENT' || printedAt) {
    return { primary: print, alt: { label: translate('Segna come firmato'), action: 'signed' } };
  }
  return {
    primary: canSend ? { label: translate('Manda il questionario'), action: 'send' } : print,
    alt: canFill ? { label: translate('Compila al bancone'), action: 'fill' } : null,
  };
}

/**
 * Whether a form that has just changed stays in the current tab's list. The tab "oggi" lists forms by date, so
 * it keeps them in any state.
 */
export function tabAdmitsConsent(tab: ConsentTab, state: ConsentState): boolean {
  return tab === 'oggi' || (tab === 'archivio') === (state === 'SIGNED');
}
