import { Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import { PublicApi } from '../../core/api/public-api.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Field } from '../../ui/field.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { type TypedForm } from './typed-form.ts';
import { type ClaimFormValues, claimDoneText, claimForm, claimLead } from './visitor-forms.ts';
import { VisitorSheet } from './visitor-sheet.ts';

/**
 * Sheet for claiming a profile that the staff has created. The staff verifies the claim with a message on
 * Instagram.
 */
@Component({
  selector: 'vl-rivendica-sheet',
  imports: [Field, TextInput, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="'Rivendica il profilo' | tr"
      [lead]="lead()"
      [action]="'Chiedi la verifica' | tr"
      [problem]="form().problem()"
      [busy]="form().sending.busy()"
      [done]="doneText()"
      [footnote]="footnote | tr"
      (send)="submit()"
      (closed)="close()"
    >
      <ng-template>
        <input
          #instagram
          vl-input
          autocapitalize="none"
          autocorrect="off"
          spellcheck="false"
          [placeholder]="'Il tuo Instagram' | tr"
          [attr.aria-label]="'Il tuo Instagram' | tr"
          [invalid]="!!form().errors().instagram"
          [value]="form().values().instagram"
          (input)="form().write('instagram', instagram.value)"
        />
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="!!form().errors().email"
          [value]="form().values().email"
          (valueChange)="form().write('email', $event)"
        />
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class RivendicaSheet {
  readonly form = input.required<TypedForm<ClaimFormValues>>();
  readonly slug = input.required<string>();
  /** Name of the artist. */
  readonly name = input.required<string>();
  /** Instagram account named on the profile. */
  readonly handle = input('');
  /** Email address of the signed-in visitor. */
  readonly accountEmail = input<string | null>(null);
  readonly closed = output();

  private readonly api = inject(PublicApi);
  protected readonly footnote = msg(
    "Finché non è verificato, il profilo resta com'è: nessuno può parlare al posto tuo.",
  );
  protected readonly lead = computed(() => claimLead(this.name(), this.handle()));
  protected readonly doneText = computed(() => {
    const typed = this.form().sent();
    return typed && `${translate('Richiesta inviata.')} ${claimDoneText(typed, this.handle())}`;
  });

  constructor() {
    effect(() => {
      const email = this.accountEmail() ?? '';
      untracked(() => this.form().fillIn({ email }));
    });
  }

  protected submit(): void {
    const result = claimForm(this.form().values());
    if (!result.ok) {
      this.form().refuse(result.errors);
      return;
    }
    this.form().sending.send(this.api.claimProfile(this.slug(), result.value), {
      task: msg('mandare la tua richiesta per il profilo'),
      fallback: msg('Non sono riuscito a mandare la richiesta. Controlla la connessione e riprova.'),
      done: () => this.form().sent.set(result.value.instagram),
    });
  }

  protected close(): void {
    this.form().close();
    this.closed.emit();
  }
}
