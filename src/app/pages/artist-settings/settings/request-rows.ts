import type { RequestFormField } from '../../../../../contract/settings.ts';
import { formatMoney, formatMoneyRange } from '../../../domain/money.ts';
import { upperCase } from '../../../domain/platform-formats.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { SettingRow } from '../../../ui/settings-row-model.ts';
import { NONE, option, selectRow, type SettingsRowContext } from './row-parts.ts';

/** What a client is asked, in the order of the form. */
export const REQUEST_FORM_FIELDS: readonly { readonly key: RequestFormField; readonly label: string }[] = [
  { key: 'CONCEPT', label: msg('Idea o concept') },
  { key: 'PLACEMENT', label: msg('Zona del corpo') },
  { key: 'SIZE', label: msg('Dimensione') },
  { key: 'REFERENCES', label: msg('Reference') },
  { key: 'BUDGET', label: msg('Budget') },
  { key: 'AVAILABILITY', label: msg('Disponibilità') },
  { key: 'PLACEMENT_PHOTO', label: msg('Foto della zona') },
  { key: 'EXISTING_TATTOO', label: msg('Foto del tatuaggio esistente') },
  { key: 'EXTRA_NOTES', label: msg('Note') },
];

const inCapitalCm = (size: string | number) => `${size} CM`;

export function requestRows({ s: { requests } }: SettingsRowContext): SettingRow[] {
  const { accepting, lookingFor, notAccepting, minSizeCm, minProjectCents, sizeRangeCm } = requests;
  const { priceRange, form, respondsInDays } = requests;
  const chips = (texts: readonly string[]) => texts.map((text) => option(text));
  return [
    { kind: 'head', id: 'h-accept', label: translate('Cosa accetto') },
    { kind: 'toggle', id: 'acceptsCustom', label: translate('Progetti custom'), on: accepting.custom },
    { kind: 'toggle', id: 'acceptsFlash', label: translate('Flash'), on: accepting.flash },
    {
      kind: 'toggle',
      id: 'acceptsCoverUp',
      label: translate('Cover-up'),
      sub: translate('Se spento, il cliente lo sa prima di inviare'),
      on: accepting.coverUp,
    },
    {
      kind: 'toggle',
      id: 'acceptsConsultation',
      label: translate('Consulenze'),
      sub: translate('Richieste non ancora pronte per un booking'),
      on: accepting.consultation,
    },
    { kind: 'head', id: 'h-prefs', label: translate('Le tue preferenze') },
    {
      kind: 'chips',
      id: 'lookingFor',
      label: translate('Mi interessa tatuare'),
      sub: translate('Alza il fit delle richieste che ti somigliano'),
      items: chips(lookingFor),
    },
    {
      kind: 'chips',
      id: 'notAccepting',
      label: translate('Non accetto'),
      sub: translate('Segnala o blocca le richieste incompatibili'),
      items: chips(notAccepting),
    },
    { kind: 'head', id: 'h-filters', label: translate('Filtri') },
    selectRow(
      'minSize',
      translate('Dimensione minima'),
      [option(NONE, translate('Nessun minimo')), ...[5, 10, 15, 20].map((cm) => option(cm, `${cm} cm`))],
      minSizeCm,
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
      inCapitalCm,
    ),
    {
      kind: 'range',
      id: 'priceRange',
      label: translate('Fascia di prezzo'),
      value: formatMoneyRange(priceRange.minCents, priceRange.maxCents, true),
    },
    { kind: 'head', id: 'h-form', label: translate('Modulo del cliente') },
    ...REQUEST_FORM_FIELDS.map(({ key, label }) => ({
      kind: 'req' as const,
      id: `form:${key}`,
      label: translate(label),
      required: !form.optional.includes(key),
    })),
    { kind: 'head', id: 'h-reply', label: translate('Tempi di risposta') },
    selectRow(
      'respondsIn',
      translate('Rispondo entro'),
      [1, 2, 3, 5, 7, 14].map((days) => option(days, daysText(days))),
      respondsInDays,
      (days) => upperCase(daysText(Number(days))),
    ),
  ];
}

const daysText = (n: number) => (n === 1 ? translate('{n} giorno', { n }) : translate('{n} giorni', { n }));
