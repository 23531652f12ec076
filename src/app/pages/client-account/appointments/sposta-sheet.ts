import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { RESCHEDULE_TEXT_MAX } from '../../../../../contract/limits.ts';
import type { Appointment } from '../../../../../contract/projects.ts';
import { type DraftKey, savedDraft } from '../../../core/unsent/draft-storage.ts';
import { formatHoursOrDays } from '../../../domain/measures.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { isPastFreeCancellation } from './appointment-texts.ts';

/** Key under which `DraftStorage` keeps the unsent message about an appointment. */
export const moveDraftKey = ({ id }: Appointment): DraftKey => `move/${id}`;

/** Asks the artist for another date. The typed message is kept until it has been sent. */
@Component({
  selector: 'vl-sposta-sheet',
  imports: [Button, Callout, Sheet, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Sposta l’appuntamento' | tr }}</vl-sheet-title>
      <div class="body">
        <p class="vl-p">
          {{
            'Scrivi a {name} quando ti andrebbe meglio: ti propone una nuova data e la conferma.'
              | tr: { name: appt().artist.displayName }
          }}
        </p>
        @if (lateWarning()) {
          <vl-callout tone="warn">{{ lateWarning() }}</vl-callout>
        }
        <textarea
          #field
          vl-textarea
          h="90"
          [attr.maxlength]="longest"
          [placeholder]="'Es. un sabato mattina di dicembre' | tr"
          [attr.aria-label]="'Messaggio per lo spostamento' | tr"
          [value]="text()"
          (input)="text.set(field.value)"
        ></textarea>
        @if (error(); as failure) {
          <vl-callout alert>{{ failure }}</vl-callout>
        }
        <button type="button" vl-button block [attr.aria-busy]="busy() || null" (click)="submit()">
          {{ busy() ? ('Invio…' | tr) : ('Chiedi di spostarlo' | tr) }}
        </button>
      </div>
    </vl-sheet>
  `,
  styles: `
    .body {
      display: grid;
      gap: 14px;
      margin-top: 8px;
    }
  `,
})
export class SpostaSheet {
  readonly appt = input.required<Appointment>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly now = input.required<number>();
  readonly send = output<string>();
  readonly closed = output();

  protected readonly text = savedDraft(
    () => moveDraftKey(this.appt()),
    () => '',
  );
  protected readonly longest = RESCHEDULE_TEXT_MAX;
  protected readonly lateWarning = computed(() => {
    const appointment = this.appt();
    if (!isPastFreeCancellation(appointment, this.now())) return '';
    return translate('Mancano meno di {window}: la disdetta gratuita è passata, decide {name}.', {
      window: formatHoursOrDays(appointment.cancellationHours ?? 0),
      name: appointment.artist.displayName,
    });
  });

  protected submit(): void {
    if (!this.busy()) this.send.emit(this.text().trim());
  }
}
