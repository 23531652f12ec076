import { Component, signal } from '@angular/core';
import { hoursDays } from '../../domain/dates/week-hours.ts';
import type { SegOption } from '../../ui/seg.ts';
import {
  BOOKS_STATE_HELP,
  type SettingRow,
  type SettingRowChange,
  touchedRow,
  weekDayRows,
} from '../../ui/settings-row-model.ts';
import { SettingsList, type SettingsSection } from '../../ui/settings-list.ts';
import { SettingsRows } from '../../ui/settings-rows.ts';
import { WeekHours } from '../../ui/week-hours.ts';
import { CLIENT, CLIENT_EMAIL, VENUE } from './sample-names.ts';

@Component({
  selector: 'vl-settings-gallery',
  imports: [SettingsList, SettingsRows, WeekHours],
  template: `
    <h2>vl-settings-rows (a-impostazioni, every kind)</h2>
    <vl-settings-rows [rows]="rows()" (rowChange)="apply($event)" />
    <p class="vl-footnote">Ultimo evento: {{ last() }}</p>

    <h2 class="second">vl-settings-list (account)</h2>
    <vl-settings-list [groups]="account" (open)="last.set('open ' + $event)" />

    <h2 class="second">vl-week-hours</h2>
    <vl-week-hours label="Orari di apertura" [(days)]="week" />
  `,
  styleUrl: './widget-gallery.css',
})
export class SettingsGallery {
  protected readonly last = signal('—');
  protected readonly rows = signal(sampleRows());
  protected readonly week = signal(sampleWeek());
  protected readonly account: SettingsSection[] = [
    {
      id: 'Identità',
      name: 'Identità',
      rows: [
        { id: 'name', label: 'Nome', value: CLIENT },
        { id: 'email', label: 'Email', value: CLIENT_EMAIL },
      ],
    },
    {
      id: 'sec',
      name: 'Sicurezza',
      rows: [
        { id: 'pw', label: 'Password', value: 'Cambia' },
        { id: 'dev', label: 'Dispositivi', value: '2 attivi' },
      ],
    },
    {
      id: 'data',
      name: 'Dati',
      rows: [
        { id: 'export', label: 'Esporta i miei dati', value: '' },
        { id: 'del', label: 'Cancella account', value: '', danger: true },
      ],
    },
  ];

  protected apply(change: SettingRowChange): void {
    this.last.set(JSON.stringify(change));
    this.rows.update((rows) => rows.map((row) => (row.id === change.id ? changed(row, change) : row)));
  }
}

/** Returns the row after a change. A change of another kind leaves the row as it is. */
function changed(row: SettingRow, change: SettingRowChange): SettingRow {
  switch (change.kind) {
    case 'select':
      return row.kind === 'select' ? { ...row, value: change.value } : row;
    case 'big':
      return row.kind === 'big'
        ? { ...row, value: change.value, sub: BOOKS_STATE_HELP[change.value] ?? row.sub }
        : row;
    case 'chip-remove':
      return row.kind === 'chips'
        ? { ...row, items: row.items.filter(({ value }) => value !== change.value) }
        : row;
    case 'day':
      return row.kind === 'days'
        ? {
            ...row,
            days: row.days.map((day) =>
              day.id === change.day
                ? { ...day, on: change.value, hours: change.value ? '10:00 – 20:00' : 'Chiuso' }
                : day,
            ),
          }
        : row;
    case 'connect':
      return row.kind === 'connect' ? { ...row, linked: !change.linked } : row;
    default:
      return touchedRow(row, change);
  }
}

function sampleWeek() {
  const hours = { startMin: 600, endMin: 1140 };
  return hoursDays(
    [
      { weekday: 2, ...hours },
      { weekday: 3, startMin: 840, endMin: 720 },
    ],
    hours,
  );
}

function options(...labels: string[]): SegOption<string>[] {
  return labels.map((label) => ({ value: label, label }));
}

function sampleRows(): SettingRow[] {
  return [
    {
      id: 'books',
      kind: 'big',
      label: 'Stato dei books',
      options: options('Aperti', 'Chiusi'),
      value: 'Chiusi',
      sub: BOOKS_STATE_HELP['Chiusi'] ?? '',
    },
    { id: 'h1', kind: 'head', label: 'Cosa accetto' },
    { id: 'custom', kind: 'toggle', label: 'Progetti custom', on: true },
    {
      id: 'cover',
      kind: 'toggle',
      label: 'Cover-up',
      on: false,
      sub: 'Se spento, il cliente lo sa prima di inviare',
    },
    {
      id: 'limit-close',
      kind: 'toggle',
      label: 'Chiudi al limite',
      on: false,
      sub: 'Attivo solo se hai messo un limite',
      blocked: true,
    },
    {
      id: 'reminder',
      kind: 'timing',
      label: 'Promemoria appuntamento al cliente',
      on: true,
      options: options('24 ore', '48 ore', '72 ore'),
      value: '48 ore',
    },
    {
      id: 'notice',
      kind: 'select',
      label: 'Preavviso di disdetta',
      options: options('24 ore', '48 ore', '72 ore', 'Personalizzato'),
      value: '48 ore',
    },
    {
      id: 'pause',
      kind: 'seg',
      label: 'Pausa tra le sedute',
      options: options('0', '30 min', '60 min'),
      value: '30 min',
    },
    { id: 'deposit', kind: 'money', label: 'Caparra predefinita', value: 100 },
    {
      id: 'likes',
      kind: 'chips',
      label: 'Mi interessa tatuare',
      sub: 'Alza il fit delle richieste che ti somigliano',
      items: options('Pezzi grandi', 'Medievale'),
    },
    { id: 'req-idea', kind: 'req', label: 'Idea o concept', required: true },
    { id: 'req-photo', kind: 'req', label: 'Foto della zona', required: false },
    {
      id: 'days',
      kind: 'days',
      label: 'Giorni e orari di lavoro',
      days: weekDayRows([1, 2, 3, 4, 5], '10:00', '20:00'),
    },
    {
      id: 'gcal',
      kind: 'connect',
      label: 'Google Calendar',
      linked: false,
      sub: 'Gli eventi esterni bloccano gli slot. L’app legge, non scrive.',
    },
    {
      id: 'guest',
      kind: 'list',
      label: 'Guest spot',
      empty: 'Nessun guest spot',
      items: [{ id: 'g1', what: `Bologna · ${VENUE}`, when: '7–10 NOV' }],
    },
    { id: 'off', kind: 'list', label: 'Giorni non disponibili', empty: 'Nessun periodo', items: [] },
    { id: 'email', kind: 'text', label: 'Email', value: CLIENT_EMAIL },
    { id: 'password', kind: 'action', label: 'Cambia password' },
    { id: 'delete', kind: 'danger', label: 'Elimina account' },
  ];
}
