import { Component, computed, inject, input } from '@angular/core';
import type { Observable } from 'rxjs';
import { CITY_MAX, WORKPLACE_MAX } from '../../../../../contract/limits.ts';
import type { ArtistSettings, WorkWindowBody } from '../../../../../contract/settings.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Sending } from '../../../core/sending.ts';
import { dateKeyToInstant, toDateKey } from '../../../domain/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { typed } from '../../../ui/typed.ts';
import { DEFAULT_HOURS_WINDOW } from '../hours/week.ts';
import { patch } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { DayRange, rangeProblem } from './day-range.ts';

/** Days on which the artist works away: as a guest in another studio, or at a convention. */
@Component({
  selector: 'vl-settings-window',
  imports: [Button, Callout, Card, DayRange, FieldLabel, SheetTitle, TextInput, Toggle, ToggleRow, Tr],
  templateUrl: './window-sheet.html',
  styleUrl: './sheet-body.css',
})
export class WindowSheet {
  readonly settings = input.required<ArtistSettings>();
  readonly isConvention = input.required<boolean>();
  readonly itemId = input<string>();

  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Sending();
  protected readonly maxPlace = WORKPLACE_MAX;
  protected readonly maxCity = CITY_MAX;
  protected readonly editingWindow = typed(() => {
    const { guestSpots, conventions } = this.settings().availability;
    return [...guestSpots, ...conventions].find(({ id }) => id === this.itemId()) ?? null;
  });
  protected readonly name = typed(() => (this.isConvention() ? (this.editingWindow()?.title ?? '') : ''));
  protected readonly city = typed(() => this.editingWindow()?.city ?? '');
  protected readonly venue = typed(() => this.editingWindow()?.venue ?? '');
  protected readonly from = typed(() => this.dayOf(this.editingWindow()?.startsAt));
  protected readonly to = typed(() =>
    this.dayOf(this.editingWindow()?.endsAt ?? this.editingWindow()?.startsAt),
  );
  protected readonly walkIns = typed(() => this.editingWindow()?.walkIns ?? false);
  protected readonly flashOnly = typed(() => this.editingWindow()?.flashOnly ?? false);
  protected readonly problem = computed(() => rangeProblem(this.from(), this.to()));
  protected readonly windowReady = computed(
    () => !this.problem() && (this.isConvention() ? this.name() : this.city()).trim() !== '',
  );

  protected saveWindow(event: Event): void {
    event.preventDefault();
    if (!this.windowReady()) return;
    const body = this.body();
    const edited = this.editingWindow();
    const request = edited ? this.api.updateWindow(edited.id, body) : this.api.addWindow(body);
    this.send(request, msg('Non ho salvato le date. Riprova.'));
  }

  protected removeWindow(id: string): void {
    this.send(this.api.removeWindow(id), msg('Non ho tolto le date. Riprova.'));
  }

  private send(request: Observable<ArtistSettings>, fallback: string): void {
    this.sending.send(request, {
      fallback,
      stored: ({ availability: { guestSpots, conventions } }) =>
        this.desk.markSaved(patch('availability', { guestSpots, conventions })),
      done: () => this.desk.closeSheet(),
    });
  }

  private body(): WorkWindowBody {
    const isConvention = this.isConvention();
    const city = this.city().trim();
    const { startMin, endMin } = this.settings().availability.window ?? DEFAULT_HOURS_WINDOW;
    const at = (day: string, minute: number) => dateKeyToInstant(this.desk.tz(), day, minute).toISOString();
    return {
      kind: isConvention ? 'CONVENTION' : 'GUEST_SPOT',
      title: isConvention ? this.name().trim() : `Guest spot a ${city}`,
      city: city || null,
      venue: this.venue().trim() || null,
      startsAt: at(this.from(), startMin),
      endsAt: at(this.to(), endMin),
      ...(isConvention && { walkIns: this.walkIns(), flashOnly: this.flashOnly() }),
    };
  }

  private dayOf(instant: string | null | undefined): string {
    return instant ? toDateKey(this.desk.tz(), instant) : '';
  }
}
