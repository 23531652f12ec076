import { Component, computed, inject, input, output, signal } from '@angular/core';
import { PlatformService } from '../../core/device/platform.ts';
import type { CityChoice } from '../../domain/catalog/city-choice.ts';
import { Button } from '../../ui/button.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { ListPick } from '../../ui/list-pick.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import {
  cityChoices,
  cityPickerLead,
  citySourceNote,
  locateFailureText,
  sameCityName,
} from './city-choices.ts';
import { OriginService } from './origin.ts';

/** Sheet in which the client picks their city, or lets the device find it. */
@Component({
  selector: 'vl-account-city-sheet',
  imports: [Button, EmptyState, ListPick, Sheet, SheetTitle, TextInput, Tr],
  templateUrl: './account-city-sheet.html',
  styleUrl: './account-city-sheet.css',
})
export class AccountCitySheet {
  /** Explains why the city is needed. The default text is about distances on the boards. */
  readonly reason = input('');
  readonly closed = output();

  private readonly origin = inject(OriginService);
  private readonly isNative = inject(PlatformService).isNative;

  protected readonly query = signal('');
  protected readonly note = signal('');
  protected readonly locating = this.origin.locating;
  protected readonly lead = computed(
    () => this.reason() || cityPickerLead(this.origin.located(), this.origin.city()),
  );
  protected readonly rows = computed(() => cityChoices(this.query(), this.origin.located()));
  protected readonly currentSub = computed(() => citySourceNote(this.origin.source()));

  protected isCurrent({ name }: CityChoice): boolean {
    return sameCityName(name, this.origin.located());
  }

  protected pick({ name }: CityChoice): void {
    this.origin.setCity(name);
    this.closed.emit();
  }

  protected takeFirst(event: Event): void {
    event.preventDefault();
    const first = this.rows().at(0);
    if (this.query().trim() && first) this.pick(first);
  }

  protected async useDevice(): Promise<void> {
    if (this.locating()) return;
    this.note.set('');
    const result = await this.origin.useDevice();
    if (result === 'found') this.closed.emit();
    else this.note.set(locateFailureText(result, this.isNative()));
  }
}
