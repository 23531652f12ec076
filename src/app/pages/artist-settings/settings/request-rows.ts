import { REQUEST_FORM_FIELDS } from '../../../domain/brief/request-form.ts';
import { changedFields, withMember } from '../../../domain/changes.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { formatMoney, formatMoneyRange } from '../../../domain/money.ts';
import { translate } from '../../../domain/translate.ts';
import { CHIP_TITLES, type ChipField } from '../sheets/chips.ts';
import { patch, saveFields, saveIntent, saveList, sheetIntent } from './intents.ts';
import {
  NONE,
  numberOrNull,
  option,
  selectRow,
  type SettingsRow,
  type SettingsRowContext,
} from './row-parts.ts';

/** Switches for the kinds of work that the artist accepts, mapped to the fields of the settings. */
const ACCEPTING = {
  acceptsCustom: 'custom',
  acceptsFlash: 'flash',
  acceptsCoverUp: 'coverUp',
  acceptsConsultation: 'consultation',
} as const;

const inCapitalCm = (size: string | number) => `${size} CM`;

export function requestRows({ s: { requests } }: SettingsRowContext): SettingsRow[] {
  const { minSizeCm, minProjectCents, sizeRangeCm, priceRange, form, respondsInDays } = requests;
  const accepts = (id: keyof typeof ACCEPTING, label: string, sub?: string): SettingsRow => {
    const key = ACCEPTING[id];
    return {
      kind: 'toggle',
      id,
      label,
      ...(sub && { sub }),
      on: requests.accepting[key],
      asks: ({ value }) =>
        saveIntent('requests', { [id]: value }, (settings) =>
          patch('requests', { accepting: { ...settings.requests.accepting, [key]: value } })(settings),
        ),
    };
  };
  const chips = (id: ChipField, sub: string): SettingsRow => ({
    kind: 'chips',
    id,
    label: translate(CHIP_TITLES[id]),
    sub,
    items: requests[id].map((text) => option(text)),
    asks: (touch) =>
      touch.kind === 'chip-add'
        ? sheetIntent('chip-add', id)
        : saveList(
            'requests',
            id,
            requests[id],
            requests[id].filter((text) => text !== touch.value),
          ),
  });
  return [
    { kind: 'head', id: 'h-accept', label: translate('Cosa accetto') },
    accepts('acceptsCustom', translate('Progetti custom')),
    accepts('acceptsFlash', translate('Flash')),
    accepts(
      'acceptsCoverUp',
      translate('Cover-up'),
      translate('Se spento, il cliente lo sa prima di inviare'),
    ),
    accepts(
      'acceptsConsultation',
      translate('Consulenze'),
      translate('Richieste non ancora pronte per un booking'),
    ),
    { kind: 'head', id: 'h-prefs', label: translate('Le tue preferenze') },
    chips('lookingFor', translate('Alza il fit delle richieste che ti somigliano')),
    chips('notAccepting', translate('Segnala o blocca le richieste incompatibili')),
    { kind: 'head', id: 'h-filters', label: translate('Filtri') },
    selectRow(
      'minSize',
      translate('Dimensione minima'),
      [option(NONE, translate('Nessun minimo')), ...[5, 10, 15, 20].map((cm) => option(cm, `${cm} cm`))],
      minSizeCm,
      (value) => saveFields('requests', { minSizeCm: numberOrNull(value) }),
      inCapitalCm,
    ),
    selectRow(
      'minBudget',
      translate('Budget minimo'),
      [
        option(NONE, translate('Nessun minimo')),
        ...[15_000, 30_000, 60_000, 120_000].map((cents) => option(cents, formatMoney(cents))),
      ],
      minProjectCents,
      (value) => saveFields('requests', { minProjectCents: numberOrNull(value) }),
      (cents) => formatMoney(Number(cents)),
    ),
    selectRow(
      'maxSize',
      translate('Dimensione massima'),
      [
        ...[20, 30, 40, 60, 100].map((cm) => option(cm, `${cm} cm`)),
        option(300, translate('Nessun massimo')),
      ],
      sizeRangeCm.max,
      (value) => {
        const max = Number(value);
        return saveIntent('requests', { maxSizeCm: max }, patch('requests', { sizeRangeCm: { max } }));
      },
      inCapitalCm,
    ),
    {
      kind: 'range',
      id: 'priceRange',
      label: translate('Fascia di prezzo'),
      value: formatMoneyRange(priceRange.minCents, priceRange.maxCents, true),
      asks: () => sheetIntent('price', 'priceRange'),
    },
    { kind: 'head', id: 'h-form', label: translate('Modulo del cliente') },
    ...REQUEST_FORM_FIELDS.map(({ key, label }): SettingsRow => ({
      kind: 'req',
      id: `form:${key}`,
      label: translate(label),
      required: !form.optional.includes(key),
      asks: ({ value: required }) => {
        const formOptional = withMember(form.optional, key, !required);
        const body = changedFields({ formOptional: form.optional }, { formOptional });
        return saveIntent('requests', body, (settings) => {
          const optional = withMember(settings.requests.form.optional, key, !required);
          return patch('requests', { form: { optional } })(settings);
        });
      },
    })),
    { kind: 'head', id: 'h-reply', label: translate('Tempi di risposta') },
    selectRow(
      'respondsIn',
      translate('Rispondo entro'),
      [1, 2, 3, 5, 7, 14].map((days) => option(days, daysText(days))),
      respondsInDays,
      (value) => saveFields('requests', { respondsInDays: Number(value) }),
      (days) => upperCase(daysText(Number(days))),
    ),
  ];
}

const daysText = (n: number) => (n === 1 ? translate('{n} giorno', { n }) : translate('{n} giorni', { n }));
