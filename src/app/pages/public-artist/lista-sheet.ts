import { Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import { PublicApi } from '../../core/api/public-api.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Field } from '../../ui/field.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { type TypedForm } from './typed-form.ts';
import { type WaitlistFormValues, waitlistDoneText, waitlistForm } from './visitor-forms.ts';
import { VisitorSheet } from './visitor-sheet.ts';

/** Sheet for joining an artist's waiting list. */
@Component({
  selector: 'vl-lista-sheet',
  imports: [Field, TextInput, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="heading | tr: { name: name() }"
      [lead]="'Ti scrivo appena si libera qualcosa che ti sta.' | tr"
      [action]="'Mettimi in lista' | tr"
      [problem]="form().problem()"
      [busy]="form().sending.busy()"
      [done]="doneText()"
      (send)="submit()"
      (closed)="close()"
    >
      <ng-template>
        <vl-field
          autocomplete="name"
          [label]="'Nome' | tr"
          [invalid]="!!form().errors().name"
          [value]="form().values().name"
          (valueChange)="form().write('name', $event)"
        />
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="!!form().errors().email"
          [value]="form().values().email"
          (valueChange)="form().write('email', $event)"
        />
        <input
          #hours
          vl-input
          inputmode="numeric"
          [placeholder]="'Mi servono N ore' | tr"
          [attr.aria-label]="'Mi servono N ore' | tr"
          [invalid]="!!form().errors().hours"
          [value]="form().values().hours"
          (input)="form().write('hours', hours.value)"
        />
        <input
          #days
          vl-input
          inputmode="numeric"
          [placeholder]="'Mi servono N giorni di preavviso' | tr"
          [attr.aria-label]="'Mi servono N giorni di preavviso' | tr"
          [invalid]="!!form().errors().days"
          [value]="form().values().days"
          (input)="form().write('days', days.value)"
        />
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class ListaSheet {
  readonly form = input.required<TypedForm<WaitlistFormValues>>();
  readonly slug = input.required<string>();
  /** Name of the artist. */
  readonly name = input.required<string>();
  /** Contact details of the signed-in visitor. */
  readonly prefill = input<{ readonly name: string; readonly email: string } | null>(null);
  readonly closed = output();

  private readonly api = inject(PublicApi);
  protected readonly heading = msg("Lista d'attesa di {name}");
  protected readonly doneText = computed(() => {
    const email = this.form().sent();
    return email && `${translate('Sei in lista.')} ${waitlistDoneText(email)}`;
  });

  constructor() {
    effect(() => {
      const known = this.prefill();
      if (known) untracked(() => this.form().fillIn({ name: known.name, email: known.email }));
    });
  }

  protected submit(): void {
    const result = waitlistForm(this.form().values());
    if (!result.ok) {
      this.form().refuse(result.errors);
      return;
    }
    this.form().sending.send(this.api.joinWaitlist(this.slug(), result.value), {
      task: msg('metterti in lista'),
      fallback: msg('Non sono riuscito a metterti in lista. Controlla la connessione e riprova.'),
      done: () => this.form().sent.set(result.value.email),
    });
  }

  protected close(): void {
    this.form().close();
    this.closed.emit();
  }
}
