import { Component, computed, inject, input, signal } from '@angular/core';
import { CHIP_MAX_COUNT, CHIP_MAX_LENGTH } from '../../../../../contract/limits.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { Button } from '../../../ui/button.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { saveList } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { CHIP_TITLES, chipSuggestions, withChip, type ChipField } from './chips.ts';

/** Sheet for adding kinds of work that the artist would like to do, or refuses. */
@Component({
  selector: 'vl-settings-chips',
  imports: [Button, Chip, ChipStrip, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet-title>{{ chipTitle() | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{
        field() === 'lookingFor'
          ? ('Scrivi un lavoro che vorresti fare di più, oppure scegline uno qui sotto: le richieste simili salgono in cima.'
            | tr)
          : ('Scrivi cosa non prendi, oppure scegline uno qui sotto: il cliente lo sa prima di inviare.' | tr)
      }}
    </p>
    @if (chipFull()) {
      <p class="vl-warn-line" role="status">{{ 'Ne hai già otto: togline uno per fare posto.' | tr }}</p>
    } @else {
      <form class="new" (submit)="addTyped($event)">
        <input
          #entry
          vl-input
          autocomplete="off"
          [maxLength]="maxLength"
          [attr.aria-label]="'Nuova voce' | tr"
          [value]="text()"
          (input)="text.set(entry.value)"
        />
        <button type="submit" vl-button="secondary-m" [disabled]="!text().trim()">
          {{ 'Aggiungi' | tr }}
        </button>
      </form>
      @if (suggestions().length) {
        <div class="vl-fields">
          <p class="vl-p-help">{{ 'Oppure tocca' | tr }}</p>
          <vl-chip-strip role="group" [label]="'Suggerimenti' | tr">
            @for (suggestion of suggestions(); track suggestion) {
              <button type="button" vl-chip="add" (click)="addChip(suggestion)">{{ suggestion }}</button>
            }
          </vl-chip-strip>
        </div>
      }
    }
  `,
  styleUrl: './sheet-body.css',
  styles: `
    .new {
      display: flex;
      gap: 8px;
      margin-top: 16px;
    }
  `,
})
export class ChipsSheet {
  readonly settings = input.required<ArtistSettings>();
  readonly field = input.required<ChipField>();

  private readonly desk = inject(SettingsDesk);
  protected readonly text = signal('');
  protected readonly chipTitle = computed(() => CHIP_TITLES[this.field()]);
  private readonly chipList = computed(() => this.settings().requests[this.field()]);
  protected readonly chipFull = computed(() => this.chipList().length >= CHIP_MAX_COUNT);
  protected readonly suggestions = computed(() => chipSuggestions(this.field(), this.chipList()));
  protected readonly maxLength = CHIP_MAX_LENGTH;

  protected addTyped(event: Event): void {
    event.preventDefault();
    this.addChip(this.text());
    this.text.set('');
  }

  protected addChip(text: string): void {
    const before = this.chipList();
    const list = withChip(before, text);
    if (list !== before) this.desk.save(saveList('requests', this.field(), before, list));
  }
}
