import {
  afterNextRender,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
  signal,
} from '@angular/core';
import { catchError, of, switchMap, tap, throwError } from 'rxjs';
import type { Station } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { httpStatus, isNoResponseError } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { nextStationName } from './station-form.ts';
import { StationSheet } from './station-sheet.ts';
import { stationRows } from './station-texts.ts';

/** The studio's stations, and who uses them today. */
@Component({
  selector: 'vl-page-studio-postazioni',
  imports: [
    BadgeLabel,
    Button,
    Callout,
    DividedList,
    DividedRow,
    EmptyState,
    LoadingRow,
    StationSheet,
    StudioLoadError,
    Tr,
  ],
  templateUrl: './stations.html',
  styleUrl: './stations.css',
  host: { class: 'vl-page' },
})
export class StudioStationsPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly context = studioPageContext(this.id);
  private readonly store = this.context.store;
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  protected readonly list = new ServerResource(
    () => this.api.stations(this.id(), this.context.today()),
    msg('Non riusciamo a caricare le postazioni. Controlla la connessione e riprova.'),
  );
  protected readonly rows = computed(() => {
    const stations = this.list.value();
    return stations && stationRows(stations, this.context.today());
  });

  protected readonly areOff = computed(
    () => this.context.studio()?.preferences.stationsEnabled === false && !!this.rows()?.length,
  );
  protected readonly maySwitch = computed(() => this.context.studio()?.permissions.settings === true);
  protected readonly switching = new Mutation();
  protected readonly adding = new Mutation();
  /** Name of a station that may have been added, because its request got no response. */
  private readonly unanswered = signal<string | null>(null);

  protected readonly edited = signal<Station | null>(null);
  protected readonly others = computed(
    () => this.list.value()?.filter(({ id }) => id !== this.edited()?.id) ?? [],
  );
  /** Tells screen reader users that a row was removed. */
  protected readonly status = signal('');

  constructor() {
    new InPageHistory();
    effect(() => {
      if (!this.list.value()?.some(({ name }) => name === this.unanswered())) return;
      this.unanswered.set(null);
      this.adding.clearError();
      this.store.refreshQuietly();
    });
  }

  protected switchOn(): void {
    this.switching.send(this.store.savePreferences({ stationsEnabled: true }), {
      task: msg('attivare le sedie'),
      fallback: msg('Non si sono accese. Controlla la connessione e riprova.'),
      // The button disappears with its callout, so move the focus to the first station.
      done: () => afterNextRender(() => this.focusFirst(), { injector: this.injector }),
    });
  }

  protected add(): void {
    const studioId = this.id();
    const read = this.api.stations(studioId, this.context.today());
    let name = '';
    const add = (stations: readonly Station[]) => {
      name = nextStationName(stations);
      return this.api.addStation(studioId, { name });
    };
    const added = add(this.list.value() ?? []).pipe(
      // A colleague has just added a station with this name, so try the next one.
      catchError((error: unknown) =>
        httpStatus(error) === 409 ? read.pipe(switchMap(add)) : throwError(() => error),
      ),
      // The studio's data includes the number of stations. Adding the first one also turns on stations for
      // the studio.
      tap(() => this.store.refreshQuietly()),
      switchMap(() => read.pipe(catchError(() => of(null)))),
    );
    this.adding.send(added, {
      task: msg('aggiungere una sedia'),
      fallback: msg('La sedia non è stata aggiunta. Controlla la connessione e riprova.'),
      done: (stations) => {
        if (stations) this.list.set(stations);
        else this.list.load();
      },
      failed: (error) => this.unanswered.set(isNoResponseError(error) ? name : null),
    });
  }

  protected open(id: string): void {
    this.status.set('');
    this.edited.set(this.list.value()?.find((station) => station.id === id) ?? null);
  }

  protected onSaved({ id, name, label, active }: Station): void {
    this.list.update((stations) =>
      stations.map((station) => (station.id === id ? { ...station, name, label, active } : station)),
    );
    this.edited.set(null);
  }

  protected onRemoved(id: string): void {
    const name = this.edited()?.name ?? '';
    this.list.update((stations) => stations.filter((station) => station.id !== id));
    this.edited.set(null);
    this.status.set(translate('{name} tolta dall’elenco.', { name }));
    this.store.refreshQuietly();
  }

  private focusFirst(): void {
    this.host.querySelector<HTMLElement>('li button')?.focus({ preventScroll: true });
  }
}
