import { Component, computed, inject, input, output, signal } from '@angular/core';
import { STATION_LIMITS } from '../../../../../contract/limits.ts';
import type { Station } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { httpStatus } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { DeleteConfirmation } from '../../../ui/delete-confirmation.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { formState } from '../../../ui/form-state.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import {
  nameTakenText,
  type StationForm,
  stationForm,
  stationNameProblem,
  stationPatch,
} from './station-form.ts';
import { stationRemovalNote } from './station-texts.ts';

/** Sheet for renaming or removing a station. */
@Component({
  selector: 'vl-station-sheet',
  imports: [Button, Callout, DeleteConfirmation, FieldLabel, Sheet, SheetTitle, TextInput, Tr],
  templateUrl: './station-sheet.html',
  styles: 'form { margin-top: 18px }',
})
export class StationSheet {
  readonly studioId = input.required<string>();
  readonly station = input.required<Station>();
  /** The studio's other stations, whose names are taken. */
  readonly others = input<readonly Pick<Station, 'name'>[]>([]);
  readonly saved = output<Station>();
  readonly removed = output<string>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  protected readonly saving = new Mutation();
  protected readonly removing = new Mutation();

  protected readonly form = formState(() => stationForm(this.station()));
  /** A name that the server has refused, because another station has it. */
  private readonly refused = signal<string | null>(null);
  protected readonly problem = computed(
    () =>
      stationNameProblem(this.form(), this.others()) ??
      (this.form().name === this.refused() ? nameTakenText() : null),
  );
  private readonly isBusy = computed(() => this.saving.busy() || this.removing.busy());
  private readonly changes = computed(() => stationPatch(this.form(), this.station()));
  protected readonly canSave = computed(
    () => !this.isBusy() && !this.problem() && Object.keys(this.changes()).length > 0,
  );

  protected readonly id = uniqueId('station');
  protected readonly limits = STATION_LIMITS;
  protected readonly removalNote = stationRemovalNote;

  protected close(): void {
    if (!this.isBusy()) this.closed.emit();
  }

  protected change(change: Partial<StationForm>): void {
    this.form.update((form) => ({ ...form, ...change }));
  }

  protected save(event: Event): void {
    event.preventDefault();
    if (!this.canSave()) return;
    const form = this.form();
    this.removing.clearError();
    this.saving.send(this.api.updateStation(this.studioId(), this.station().id, this.changes()), {
      task: msg('salvare la sedia «{name}»'),
      values: { name: form.name },
      fallback: msg('Non siamo riusciti a salvarla. Controlla la connessione e riprova.'),
      done: (saved) => this.saved.emit(saved),
      failed: (error) => {
        if (httpStatus(error) !== 409) return;
        this.saving.clearError();
        this.refused.set(form.name);
      },
    });
  }

  protected remove(): void {
    const { id, name } = this.station();
    this.saving.clearError();
    this.removing.send(this.api.removeStation(this.studioId(), id).pipe(ignoreNotFound()), {
      task: msg('togliere la sedia «{name}»'),
      values: { name },
      fallback: msg('Non siamo riusciti a toglierla. Controlla la connessione e riprova.'),
      done: () => this.removed.emit(id),
    });
  }
}
