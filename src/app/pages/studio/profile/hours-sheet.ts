import { Component, computed, inject, input, output, signal } from '@angular/core';
import { catchError, of, switchMap } from 'rxjs';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { leftOutside } from '../../../domain/bookings/left-outside.ts';
import {
  type HoursDay,
  closesTooEarly,
  hoursDays,
  openDayRules,
  sameWeek,
} from '../../../domain/dates/week-hours.ts';
import { msg } from '../../../domain/translate.ts';
import { Callout } from '../../../ui/callout.ts';
import { syncedFormState } from '../../../ui/form-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { WeekHours } from '../../../ui/week-hours.ts';
import { StudioLoadError } from '../load-error.ts';
import { StudioStore } from '../studio-store.ts';
import { SaveBar } from './save-bar.ts';

/** Default hours for the first day that is switched on: from 10 to 19. */
const DEFAULT_OPENING_HOURS = { startMin: 600, endMin: 1140 };

@Component({
  selector: 'vl-studio-hours-sheet',
  imports: [Callout, LoadingRow, SaveBar, Sheet, SheetTitle, StudioLoadError, Tr, WeekHours],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Orari di apertura' | tr }}</vl-sheet-title>
      @if (!left()) {
        <p class="vl-p-help">
          {{
            'Accendi i giorni in cui lo studio è aperto e scegli gli orari. Un giorno spento è chiuso.' | tr
          }}
        </p>
      }
      <form class="vl-fields" novalidate (submit)="save($event)">
        @if (left(); as count) {
          <vl-callout tone="warn" alert>{{ leftOutside(count) }}</vl-callout>
        } @else if (week.value()) {
          <vl-week-hours [label]="'Orari di apertura' | tr" [days]="days()" (daysChange)="change($event)" />
          <vl-studio-save-bar
            [failure]="saving.heading('Orari non salvati' | tr)"
            [error]="saving.error()"
            [ready]="canSave()"
            [busy]="saving.busy()"
          />
        } @else if (week.busy()) {
          <vl-loading-row [label]="'Carico gli orari' | tr" />
        } @else {
          <vl-studio-load-error
            [heading]="'Orari non caricati' | tr"
            [text]="'Controlla la connessione e riprova.' | tr"
            (retry)="week.load()"
          />
        }
      </form>
    </vl-sheet>
  `,
  styleUrl: './sheet-form.css',
})
export class StudioHoursSheet {
  readonly studioId = input.required<string>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  private readonly store = inject(StudioStore);

  protected readonly week = new ServerResource(() => this.api.openingHours(this.studioId()));
  private readonly form = syncedFormState<Record<number, HoursDay>>(() => {
    const rules = this.week.value() ?? [];
    return { ...hoursDays(rules, rules.at(0) ?? DEFAULT_OPENING_HOURS) };
  });
  protected readonly days = computed(() => Object.values(this.form()));
  protected readonly saving = new Mutation();
  /** Number of appointments outside the hours that were just saved. */
  protected readonly left = signal(0);
  protected readonly leftOutside = leftOutside;
  protected readonly canSave = computed(
    () =>
      !this.saving.busy() &&
      !this.days().some(closesTooEarly) &&
      !sameWeek(openDayRules(this.days()), this.week.value() ?? []),
  );

  protected change(days: readonly HoursDay[]): void {
    this.form.set({ ...days });
    this.saving.clearError();
  }

  protected save(event: Event): void {
    event.preventDefault();
    if (!this.canSave()) return;
    const week = { rules: openDayRules(this.days()), from: this.week.value() ?? [] };
    const save = this.api.setOpeningHours(this.studioId(), week).pipe(
      // Ignore a failure here: the agenda shows these appointments too.
      switchMap(() => this.api.outsideHours(this.studioId()).pipe(catchError(() => of({ count: 0 })))),
    );
    this.saving.send(save, {
      task: msg('salvare gli orari dello studio'),
      fallback: msg('Non siamo riusciti a salvarli. Controlla la connessione e riprova.'),
      // The studio's data includes a summary of its opening days.
      stored: () => {
        this.store.refreshQuietly();
      },
      done: ({ count }) => (count ? this.left.set(count) : this.closed.emit()),
    });
  }
}
