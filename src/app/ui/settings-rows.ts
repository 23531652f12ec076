import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  model,
  output,
} from '@angular/core';
import { translate } from '../domain/translate.ts';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { Card } from './card.ts';
import { Chip } from './chip.ts';
import { ChipStrip } from './chip-strip.ts';
import { Seg, type SegOption } from './seg.ts';
import {
  connectAction,
  connectStatus,
  selectText,
  type SettingRow,
  type SettingRowChange,
  type SettingRowError,
  touchedRow,
} from './settings-row-model.ts';
import { depositText, Stepper } from './stepper.ts';
import { SectionTitle } from './section-title.ts';
import { Toggle, ToggleRow } from './toggle.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/**
 * Renders a group of settings from plain descriptors. It never changes a setting itself: it emits every change, and the
 * parent responds with new descriptors.
 */
@Component({
  selector: 'vl-settings-rows',
  imports: [
    Button,
    Callout,
    Card,
    Chip,
    ChipStrip,
    NgTemplateOutlet,
    SectionTitle,
    Seg,
    Stepper,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './settings-rows.html',
  styleUrl: './settings-rows.css',
})
export class SettingsRows {
  readonly rows = input.required<readonly SettingRow[]>();
  /** Id of the select row whose options are shown. */
  readonly expanded = model<string | null>(null);
  readonly error = input<SettingRowError | null>(null);

  readonly rowChange = output<SettingRowChange>();
  readonly retry = output();

  /** The rows with the user's changes, until the parent passes new rows. */
  protected readonly shown = linkedSignal(() => this.rows());
  protected readonly prefix = uniqueId('sett');
  protected readonly requiredOptions = computed<SegOption<boolean>[]>(() => [
    { value: true, label: translate('Obbl.') },
    { value: false, label: translate('Facolt.') },
  ]);
  protected readonly selectText = selectText;
  protected readonly connectStatus = connectStatus;
  protected readonly connectAction = connectAction;
  protected readonly depositText = depositText;

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // The parent passes a new object on every render. Comparing its content avoids scrolling to the same message again.
    const message = computed(() => this.error(), {
      equal: (one, other) => one?.id === other?.id && one?.text === other?.text,
    });
    afterRenderEffect(() => {
      if (!message()) return;
      const callout = host.querySelector('vl-callout');
      const still = globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches;
      (callout?.closest('vl-card') ?? callout)?.scrollIntoView({
        block: 'nearest',
        behavior: still ? 'auto' : 'smooth',
      });
    });
  }

  protected toggleSelect(id: string): void {
    this.expanded.update((open) => (open === id ? null : id));
  }

  protected choose(id: string, value: string, header: HTMLElement): void {
    // the selected option disappears with its list, and would take the focus with it
    header.focus();
    this.expanded.set(null);
    this.change({ kind: 'select', id, value });
  }

  protected change(change: SettingRowChange): void {
    this.shown.update((rows) => rows.map((row) => touchedRow(row, change)));
    this.rowChange.emit(change);
  }

  protected pick(kind: 'big' | 'timing' | 'seg', id: string, value: string | null): void {
    if (value !== null) this.change({ kind, id, value });
  }

  protected require(id: string, value: boolean | null): void {
    if (value !== null) this.change({ kind: 'req', id, value });
  }
}
