import { Component, computed, inject, input, signal } from '@angular/core';
import type { StudioGuest } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { toDateKey } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { AddGuestSheet } from './guest-sheet.ts';
import { guestRow, sortGuests } from './guest-texts.ts';

/** The studio's guest artists, with the dates of their stays. */
@Component({
  selector: 'vl-page-studio-guest',
  imports: [
    AddGuestSheet,
    Avatar,
    BadgeLabel,
    Button,
    DividedList,
    DividedRow,
    EmptyState,
    LoadingRow,
    StudioLoadError,
    Tr,
  ],
  templateUrl: './guests.html',
  styleUrl: './guests.css',
  host: { class: 'vl-page' },
})
export class StudioGuestsPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly context = studioPageContext(this.id);
  protected readonly tz = this.context.tz;
  protected readonly today = this.context.today;

  protected readonly list = new ServerResource(
    () => this.api.guests(this.id()),
    msg('Non riusciamo a caricare i guest. Controlla la connessione e riprova.'),
  );
  protected readonly rows = computed(() => {
    const guests = this.list.value();
    return guests && sortGuests(guests).map((guest) => guestRow(guest, this.tz()));
  });

  /** The open sheet. `guest` is null when adding a new stay. */
  protected readonly sheet = signal<{ readonly guest: StudioGuest | null } | null>(null);
  /** A separate signal, so that reloading the studio doesn't reload the stations. */
  private readonly areChairsOff = computed(
    () => this.context.studio()?.preferences.stationsEnabled === false,
  );
  private readonly stations = new ServerResource(() =>
    this.sheet() && !this.areChairsOff() ? this.api.stations(this.id(), this.today()) : null,
  );
  protected readonly chairs = computed(() => this.stations.value()?.filter(({ active }) => active) ?? []);
  /** Tells screen reader users that a row was removed. */
  protected readonly status = signal('');

  constructor() {
    new InPageHistory();
  }

  protected openSheet(guest: StudioGuest | null): void {
    this.status.set('');
    this.sheet.set({ guest });
  }

  protected edit(id: string): void {
    const guest = this.list.value()?.find((each) => each.id === id);
    if (guest) this.openSheet(guest);
  }

  protected onAdded(guest: StudioGuest): void {
    this.replace(guest.id, guest);
  }

  protected onUpdated(guest: StudioGuest): void {
    const isOver = toDateKey(this.tz(), guest.endsAt) < this.today();
    this.replace(guest.id, isOver ? null : guest);
    if (!isOver) return;
    this.status.set(translate('Le date di {name} sono passate: esce dall’elenco.', { name: guest.name }));
  }

  protected onRemoved(id: string): void {
    const name = this.sheet()?.guest?.name ?? '';
    this.replace(id, null);
    this.status.set(translate('Guest spot di {name} cancellato.', { name }));
  }

  private replace(id: string, guest: StudioGuest | null): void {
    this.list.update((guests) => [...guests.filter((other) => other.id !== id), ...(guest ? [guest] : [])]);
    this.sheet.set(null);
    this.context.store.refreshQuietly();
  }
}
