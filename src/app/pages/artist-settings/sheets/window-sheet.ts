import { Component, computed, inject, input } from '@angular/core';
import type { Observable } from 'rxjs';
import { CITY_MAX, WORKPLACE_MAX } from '../../../../../contract/limits.ts';
import type { ArtistSettings, WorkWindowBody } from '../../../../../contract/settings.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { changedFields } from '../../../domain/changes.ts';
import { dateKeyToInstant, toDateKey, type DateKey } from '../../../domain/dates/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { DEFAULT_HOURS_WINDOW } from '../hours/week.ts';
import { patch } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { BookedDays } from './booked-days.ts';
import { DayRange, rangeProblem } from './day-range.ts';

interface WindowForm {
  readonly name: string;
  readonly city: string;
  readonly venue: string;
  readonly from: DateKey | '';
  readonly to: DateKey | '';
  readonly walkIns: boolean;
  readonly flashOnly: boolean;
}

/** Sheet for days on which the artist works elsewhere: a guest spot in another studio, or a convention. */
@Component({
  selector: 'vl-settings-window',
  imports: [
    BookedDays,
    Button,
    Callout,
    Card,
    DayRange,
    FieldLabel,
    SheetTitle,
    TextInput,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './window-sheet.html',
  styleUrl: './sheet-body.css',
})
export class WindowSheet {
  readonly settings = input.required<ArtistSettings>();
  readonly isConvention = input.required<boolean>();
  readonly itemId = input<string>();

  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  protected readonly maxPlace = WORKPLACE_MAX;
  protected readonly maxCity = CITY_MAX;
  protected readonly editingWindow = formState(() => {
    const { guestSpots, conventions } = this.settings().availability;
    return [...guestSpots, ...conventions].find(({ id }) => id === this.itemId()) ?? null;
  });
  /** Form values when the sheet was opened. */
  private readonly before = formState<WindowForm>(() => {
    const { title = '', city, venue, startsAt, endsAt, walkIns, flashOnly } = this.editingWindow() ?? {};
    return {
      name: this.isConvention() ? title : '',
      city: city ?? '',
      venue: venue ?? '',
      from: this.dayOf(startsAt),
      to: this.dayOf(endsAt ?? startsAt),
      walkIns: walkIns ?? false,
      flashOnly: flashOnly ?? false,
    };
  });
  protected readonly name = formState(() => this.before().name);
  protected readonly city = formState(() => this.before().city);
  protected readonly venue = formState(() => this.before().venue);
  protected readonly from = formState(() => this.before().from);
  protected readonly to = formState(() => this.before().to);
  protected readonly walkIns = formState(() => this.before().walkIns);
  protected readonly flashOnly = formState(() => this.before().flashOnly);
  protected readonly problem = computed(() => rangeProblem(this.from(), this.to()));
  /** The saved period and the edited one. Appointments in either may have to be moved. */
  protected readonly periods = computed(() => {
    const { from, to } = this.before();
    return [[from, to] as const, ...(this.problem() ? [] : [[this.from(), this.to()] as const])];
  });
  protected readonly windowReady = computed(
    () => !this.problem() && (this.isConvention() ? this.name() : this.city()).trim() !== '',
  );

  protected saveWindow(event: Event): void {
    event.preventDefault();
    if (!this.windowReady()) return;
    const body = this.bodyOf({
      name: this.name(),
      city: this.city(),
      venue: this.venue(),
      from: this.from(),
      to: this.to(),
      walkIns: this.walkIns(),
      flashOnly: this.flashOnly(),
    });
    const edited = this.editingWindow();
    const request = edited
      ? this.api.updateWindow(edited.id, changedFields(this.bodyOf(this.before()), body))
      : this.api.addWindow(body);
    this.send(request, msg('salvare le date fuori dallo studio'), msg('Non ho salvato le date. Riprova.'));
  }

  protected removeWindow(id: string): void {
    this.send(
      this.api.removeWindow(id),
      msg('togliere le date fuori dallo studio'),
      msg('Non ho tolto le date. Riprova.'),
    );
  }

  private send(request: Observable<ArtistSettings>, task: string, fallback: string): void {
    this.sending.send(request, {
      task,
      fallback,
      stored: ({ availability: { guestSpots, conventions } }) =>
        this.desk.markSaved(patch('availability', { guestSpots, conventions })),
      done: () => this.desk.closeSheet(),
    });
  }

  private bodyOf(form: WindowForm): WorkWindowBody {
    const isConvention = this.isConvention();
    const city = form.city.trim();
    const { startMin, endMin } = this.settings().availability.window ?? DEFAULT_HOURS_WINDOW;
    const at = (day: string, minute: number) =>
      day ? dateKeyToInstant(this.desk.tz(), day, minute).toISOString() : null;
    return {
      kind: isConvention ? 'CONVENTION' : 'GUEST_SPOT',
      title: isConvention ? form.name.trim() : `Guest spot a ${city}`,
      city: city || null,
      venue: form.venue.trim() || null,
      startsAt: at(form.from, startMin),
      endsAt: at(form.to, endMin),
      ...(isConvention && { walkIns: form.walkIns, flashOnly: form.flashOnly }),
    };
  }

  private dayOf(instant: string | null | undefined): string {
    return instant ? toDateKey(this.desk.tz(), instant) : '';
  }
}
