import type { BooksStatus, PaymentMethod } from '../../../../../contract/shared.ts';
import type { ArtistSettings, RequestSettings } from '../../../../../contract/settings.ts';
import { dateKeyToInstant, DEFAULT_TIME_ZONE, type DateKey } from '../../../domain/day-keys.ts';
import { isLocale } from '../../../domain/locales.ts';
import { msg } from '../../../domain/translate.ts';
import type { SettingRowChange } from '../../../ui/settings-row-model.ts';
import { copyHoursIntent, dayIntent, usualHoursIntent } from '../hours/week-intents.ts';
import { ARTIST_NOTIFICATION_ROWS, notificationRowId } from './account-rows.ts';
import { PICK } from './books-rows.ts';
import {
  patch,
  saveIntent,
  sheetIntent,
  type ActionIntent,
  type LinkIntent,
  type SettingsChange,
  type SettingsIntent,
  type SettingsSheetKind,
} from './intents.ts';
import { REQUEST_FORM_FIELDS } from './request-rows.ts';
import { NONE, type SettingsRowContext } from './row-parts.ts';

interface Switched {
  readonly id: string;
  readonly value: boolean;
}
interface Chosen {
  readonly id: string;
  readonly value: string;
}

/** What a touch of a row asks for; null when it changes nothing. */
export function intentFor(change: SettingRowChange, context: SettingsRowContext): SettingsIntent | null {
  const { s } = context;
  switch (change.kind) {
    case 'toggle':
      return toggleIntent(change, context);
    case 'select':
      return selectIntent(change, context);
    case 'timing':
      return timingIntent(change);
    case 'big':
      return booksIntent(change, s);
    case 'seg':
      return pauseIntent(change, s);
    case 'money': {
      const depositCents = Math.max(0, Math.round(change.value)) * 100;
      const apply = changeDeposit({ amountCents: depositCents });
      return saveIntent('payments', msg('Caparra predefinita'), { depositCents }, apply);
    }
    case 'chip-remove':
      return removalIntent(change, s);
    case 'chip-add':
      return sheetIntent(change.id === 'methods' ? 'methods' : 'chip-add', change.id);
    case 'req':
      return formIntent(change, s);
    case 'day':
      return dayIntent(s, change.day, change.value);
    case 'day-hours':
      return sheetIntent('hours', change.id, change.day);
    case 'range':
      return sheetIntent('price', change.id);
    case 'connect':
      return connectIntent(change.id, change.linked);
    case 'list-add':
      return listIntent(change.id);
    case 'list-edit':
      return listIntent(change.id, change.item);
    case 'action':
      return actionIntent(change.id, s);
    case 'danger':
      return sheetIntent('delete', change.id);
  }
}

// Switches

/** The switches of what the artist takes. */
const ACCEPTING = {
  acceptsCustom: { key: 'custom', label: msg('Progetti custom') },
  acceptsFlash: { key: 'flash', label: msg('Flash') },
  acceptsCoverUp: { key: 'coverUp', label: msg('Cover-up') },
  acceptsConsultation: { key: 'consultation', label: msg('Consulenze') },
} as const satisfies Record<string, { key: keyof RequestSettings['accepting']; label: string }>;

/** Rows that wait for a linked account. */
const NEEDS_ACCOUNT = ['viaVellora', 'confirmOnDeposit', 'autoConfirm', 'n:DEPOSIT_PAID'];

function toggleIntent({ id, value }: Switched, { s, link }: SettingsRowContext): SettingsIntent | null {
  if (NEEDS_ACCOUNT.includes(id) && !s.payments.connected) return null;
  const { off, smartRulesOff } = s.notifications;
  const row = ARTIST_NOTIFICATION_ROWS.find((each) => notificationRowId(each) === id);
  if (row) {
    const fields =
      'key' in row
        ? { off: withMember(off, row.key, !value) }
        : { smartRulesOff: withMember(smartRulesOff, row.rule, !value) };
    return saveIntent('notifications', row.label, fields, patch('notifications', fields));
  }
  switch (id) {
    case 'confirmOnDeposit':
      return saveIntent(
        'payments',
        msg('Conferma con caparra'),
        { confirmOnDeposit: value },
        changeDeposit({ confirmOnDeposit: value }),
      );
    case 'releaseUnpaid':
      return saveIntent(
        'payments',
        msg('Libera lo slot non pagato'),
        { releaseUnpaidSlot: value },
        changeDeposit({ releaseUnpaidSlot: value }),
      );
    case 'acceptsCustom':
    case 'acceptsFlash':
    case 'acceptsCoverUp':
    case 'acceptsConsultation': {
      const { key, label } = ACCEPTING[id];
      return saveIntent('requests', label, { [id]: value }, (settings) => {
        const accepting = { ...settings.requests.accepting, [key]: value };
        return patch('requests', { accepting })(settings);
      });
    }
    case 'closeAtLimit':
      if (s.books.requestLimit === null) return null;
      return saveField('books', msg('Chiudi al limite'), { closeAtLimit: value });
    case 'autoCloseWhenFull':
      return saveField('books', msg('Chiudi i books quando il calendario è pieno'), {
        autoCloseWhenFull: value,
      });
    case 'flashWhenClosed':
      return saveField('books', msg('Flash prenotabili con i books chiusi'), { flashWhenBooksClosed: value });
    case 'notifyFollowers': {
      const fields = { smartRulesOff: withMember(smartRulesOff, 'BOOKS_OPENING' as const, !value) };
      return saveIntent('notifications', msg('Avvisa chi ti segue alla riapertura'), fields, (settings) =>
        patch('books', { notifyFollowers: value })(patch('notifications', fields)(settings)),
      );
    }
    case 'viaVellora':
      return saveField('payments', msg('Caparre tramite Vellora'), { viaVellora: value });
    case 'autoConfirm':
      return saveField('payments', msg('Aggiorna lo stato automaticamente'), { autoConfirmOnPayment: value });
    case 'marketing':
      return saveField('notifications', msg('Novità da Vellora'), { marketingOptIn: value });
    case 'g:pullBusy':
      return link?.connected ? linkIntent(msg('Leggi gli impegni'), { pullBusy: value }) : null;
    case 'g:pushEvents':
      return link?.connected ? linkIntent(msg('Scrivi gli appuntamenti'), { pushEvents: value }) : null;
    default:
      return null;
  }
}

const linkIntent = (label: string, body: LinkIntent['body']): LinkIntent => ({
  type: 'link',
  label,
  body,
  apply: (link) => ({ ...link, ...body }),
});

function formIntent({ id, value: required }: Switched, { requests }: ArtistSettings) {
  const field = REQUEST_FORM_FIELDS.find(({ key }) => `form:${key}` === id);
  if (!field) return null;
  const formOptional = REQUEST_FORM_FIELDS.map(({ key }) => key).filter((key) =>
    key === field.key ? !required : requests.form.optional.includes(key),
  );
  const apply = patch('requests', { form: { optional: formOptional } });
  return saveIntent('requests', field.label, { formOptional }, apply);
}

// Choices

const numberOrNull = (value: string) => (value === NONE ? null : Number(value));

function selectIntent(
  { id, value }: Chosen,
  { s, tz = DEFAULT_TIME_ZONE }: SettingsRowContext,
): SettingsIntent | null {
  const number = numberOrNull(value);
  const instantOn = (day: DateKey, minute: number) => dateKeyToInstant(tz, day, minute).toISOString();
  switch (id) {
    case 'depositDue': {
      const depositDueHours = number as 24 | 48 | 72 | null;
      const apply = changeDeposit({ dueHours: depositDueHours });
      return saveIntent('payments', msg('Scadenza caparra'), { depositDueHours }, apply);
    }
    case 'cancellation':
      return value === 'custom' ? sheetIntent('cancellation', id) : noticeIntent(Number(value));
    case 'maxPerDay':
      return saveField('booking', msg('Massimo sedute al giorno'), {
        maxPerDay: number as 1 | 2 | 3 | null,
      });
    case 'defaultBooking':
      return saveField('booking', msg('Durata predefinita'), {
        defaultBookingMin: number as 120 | 180 | 240 | null,
      });
    case 'minSize':
      return saveField('requests', msg('Dimensione minima'), { minSizeCm: number });
    case 'minBudget':
      return saveField('requests', msg('Budget minimo'), { minProjectCents: number });
    case 'maxSize':
      if (!isWholeBetween(number, 1, 300)) return null;
      return saveIntent(
        'requests',
        msg('Dimensione massima'),
        { maxSizeCm: number },
        patch('requests', { sizeRangeCm: { max: number } }),
      );
    case 'respondsIn':
      if (!isWholeBetween(number, 1, 60)) return null;
      return saveField('requests', msg('Rispondo entro'), { respondsInDays: number });
    case 'open':
      return usualHoursIntent(s, msg('Apertura'), { startMin: Number(value) });
    case 'close':
      return usualHoursIntent(s, msg('Chiusura'), { endMin: Number(value) });
    case 'until': {
      if (value === PICK) return sheetIntent('date', id);
      const until = value === NONE ? null : instantOn(value, 1439);
      return saveField('books', msg('Accetta richieste fino al'), { until });
    }
    case 'nextOpening':
      if (value === PICK) return sheetIntent('date', id);
      return openingIntent(value === NONE ? null : instantOn(value, 0));
    case 'requestLimit':
      return saveIntent('books', msg('Limite richieste'), { requestLimit: number }, (settings) => {
        const { closeAtLimit } = settings.books;
        const fields = { requestLimit: number, closeAtLimit: closeAtLimit && number !== null };
        return patch('books', fields)(settings);
      });
    case 'currency':
      return saveField('account', msg('Valuta'), { currency: value as 'EUR' | 'USD' | 'GBP' });
    case 'locale':
      if (!isLocale(value)) return null;
      return saveIntent('locale', msg('Lingua'), { locale: value }, patch('account', { locale: value }));
    default:
      return null;
  }
}

const isWholeBetween = (value: number | null, min: number, max: number): value is number =>
  Number.isInteger(value) && Number(value) >= min && Number(value) <= max;

/** How long before an appointment a client can still call it off. */
export function noticeIntent(cancellationHours: number) {
  const fields = { cancellationHours };
  return saveIntent('booking', msg('Preavviso di disdetta'), fields, (settings) =>
    patch('booking', fields)(patch('payments', fields)(settings)),
  );
}

function openingIntent(nextOpeningAt: string | null) {
  return saveIntent('books', msg('Prossima apertura'), { nextOpeningAt }, (settings) => {
    const closed: BooksStatus = nextOpeningAt ? 'SOON' : 'CLOSED';
    const status = settings.books.status === 'OPEN' ? 'OPEN' : closed;
    return patch('books', { nextOpeningAt, status })(settings);
  });
}

function booksIntent({ id, value }: Chosen, { books }: ArtistSettings) {
  const status = value === 'OPEN' ? 'OPEN' : 'CLOSED';
  if (id !== 'booksStatus' || (books.status === 'OPEN') === (status === 'OPEN')) return null;
  return saveIntent('books', msg('Stato dei books'), { status }, (settings) => {
    const { nextOpeningAt } = settings.books;
    const isPlanned = nextOpeningAt !== null && Date.parse(nextOpeningAt) > Date.now();
    return patch('books', { status: status === 'CLOSED' && isPlanned ? 'SOON' : status })(settings);
  });
}

function pauseIntent({ id, value }: Chosen, { booking }: ArtistSettings) {
  const bufferMin = Number(value) as 0 | 30 | 60;
  if (id !== 'buffer' || bufferMin === booking.bufferMin) return null;
  return saveField('booking', msg('Pausa tra le sedute'), { bufferMin });
}

function timingIntent({ id, value }: Chosen) {
  const row = ARTIST_NOTIFICATION_ROWS.find((each) => notificationRowId(each) === id);
  if (!row || !('rule' in row)) return null;
  const fields = { [row.setting]: Number(value) };
  return saveIntent('notifications', row.label, fields, patch('notifications', fields));
}

// Lists

function removalIntent({ id, value }: Chosen, { requests, payments }: ArtistSettings) {
  if (id === 'methods') return methodsIntent(payments.methods.filter((method) => method !== value));
  if (id !== 'lookingFor' && id !== 'notAccepting') return null;
  return chipsIntent(
    id,
    requests[id].filter((text) => text !== value),
  );
}

export type ChipField = 'lookingFor' | 'notAccepting';

export const CHIP_TITLES: Readonly<Record<ChipField, string>> = {
  lookingFor: msg('Mi interessa tatuare'),
  notAccepting: msg('Non accetto'),
};

export function chipsIntent(field: ChipField, texts: string[]) {
  return saveField('requests', CHIP_TITLES[field], { [field]: texts });
}

export function methodsIntent(methods: PaymentMethod[]) {
  return saveField('payments', msg('Metodi accettati'), { methods });
}

const LIST_SHEETS: Readonly<Record<string, SettingsSheetKind>> = {
  unavailable: 'period',
  guestSpots: 'window',
  conventions: 'window',
  payLink: 'pay-link',
};

function listIntent(id: string, item?: string): SettingsIntent | null {
  const sheet = LIST_SHEETS[id];
  return sheet ? sheetIntent(sheet, id, item) : null;
}

// Actions

function connectIntent(id: string, linked: boolean): SettingsIntent | null {
  if (id === 'google') return linked ? sheetIntent('google', id) : act('google-connect');
  if (id === 'payAccount') return linked ? sheetIntent('paypal', id) : act('paypal-connect');
  return null;
}

const act = (action: ActionIntent['action']): ActionIntent => ({ type: 'do', action });

function actionIntent(id: string, s: ArtistSettings): SettingsIntent | null {
  switch (id) {
    case 'copyHours':
      return copyHoursIntent(s);
    case 'hoursByDay':
      return sheetIntent('hours', 'days');
    case 'feed':
    case 'password':
      return sheetIntent(id, id);
    case 'logoutOthers':
      return sheetIntent('logout-others', id);
    case 'logout':
      return act('logout');
    default:
      return null;
  }
}

// What several of them do

/** A field that is written under the name under which it is read. */
function saveField<
  Target extends 'booking' | 'payments' | 'requests' | 'notifications' | 'account' | 'books',
>(
  target: Target,
  label: string,
  fields: Parameters<typeof saveIntent<Target>>[2] & Partial<ArtistSettings[Target]>,
) {
  return saveIntent(target, label, fields, patch(target, fields));
}

function changeDeposit(fields: Partial<ArtistSettings['booking']['deposit']>): SettingsChange {
  return (settings) => patch('booking', { deposit: { ...settings.booking.deposit, ...fields } })(settings);
}

/** Appended at the end when it is to be there. */
function withMember<T>(list: readonly T[], member: T, isIn: boolean): T[] {
  const others = list.filter((each) => each !== member);
  return isIn ? [...others, member] : others;
}
