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
 * A group of settings drawn from plain descriptors. It never changes a setting itself: every touch becomes one
 * event, which the page answers with new descriptors.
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
  /** The select row whose options are shown. */
  readonly expanded = model<string | null>(null);
  readonly error = input<SettingRowError | null>(null);

  readonly rowChange = output<SettingRowChange>();
  readonly retry = output();

  /** A control shows what it was set to until the page hands over rows again: then they alone count. */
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
    // The page hands over a new record whenever it draws: the same message isn't scrolled to again.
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
    // the chosen option goes away with its list, and the focus would go with it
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
