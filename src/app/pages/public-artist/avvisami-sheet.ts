import { Component, computed, effect, inject, input, output, untracked } from '@angular/core';
import { DiscoverApi } from '../../core/api/discover-api.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { PushService } from '../../core/native/push.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Field } from '../../ui/field.ts';
import { Tr } from '../../ui/tr.ts';
import { NotifyAlerts } from './notify-alerts.ts';
import { type TypedForm } from './typed-form.ts';
import {
  FORM_ERRORS,
  booksAlertDoneText,
  booksAlertLead,
  claimedAlertDoneText,
  claimedAlertLead,
} from './visitor-forms.ts';
import { VisitorSheet } from './visitor-sheet.ts';

/** The event that the visitor waits for: the artist claims the profile, or opens the books. */
export type NotifySheetMode = 'claim' | 'books';

@Component({
  selector: 'vl-avvisami-sheet',
  imports: [Field, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="title()"
      [lead]="lead()"
      [action]="'Avvisami' | tr"
      [problem]="form().problem()"
      [busy]="form().sending.busy()"
      [done]="doneText()"
      (send)="submit()"
      (closed)="close()"
    >
      <ng-template>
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
export class AvvisamiSheet {
  readonly form = input.required<TypedForm<{ readonly email: string }>>();
  readonly slug = input.required<string>();
  /** Name of the artist. */
  readonly name = input.required<string>();
  readonly mode = input<NotifySheetMode>('claim');
  /** Email address of the signed-in visitor, who can leave the email field empty. */
  readonly accountEmail = input<string | null>(null);
  readonly closed = output();

  private readonly alerts = inject(NotifyAlerts);
  private readonly discover = inject(DiscoverApi);
  private readonly site = inject(PublicApi);
  private readonly push = inject(PushService);

  protected readonly title = computed(() =>
    this.mode() === 'books'
      ? translate('Avvisami quando apre i books')
      : translate('Avvisami quando si iscrive'),
  );
  protected readonly lead = computed(() =>
    this.mode() === 'books' ? booksAlertLead(this.name()) : claimedAlertLead(this.name()),
  );
  protected readonly doneText = computed(() => {
    const sent = this.form().sent();
    const text = this.mode() === 'books' ? booksAlertDoneText : claimedAlertDoneText;
    return sent === null ? null : `${translate('Fatto.')} ${text(this.name(), sent || null)}`;
  });

  constructor() {
    effect(() => {
      const email = this.accountEmail() ?? '';
      untracked(() => this.form().fillIn({ email }));
    });
  }

  protected submit(): void {
    const email = this.form().values().email.trim();
    if ((email || !this.accountEmail()) && !isValidEmail(email)) {
      this.form().refuse({ email: FORM_ERRORS.email });
      return;
    }
    const request =
      this.mode() === 'books'
        ? this.discover.notifyWhenBooksOpen(this.slug(), email)
        : this.site.notifyWhenClaimed(this.slug(), email);
    this.form().sending.send(request, {
      task: msg('salvare l’avviso per {name}'),
      values: { name: this.name() },
      fallback: msg('Non sono riuscito a salvare l’avviso. Controlla la connessione e riprova.'),
      done: () => {
        this.form().sent.set(email || (this.accountEmail() ?? ''));
        if (this.accountEmail()) this.alerts.mark(this.slug());
        void this.push.enable();
      },
    });
  }

  protected close(): void {
    this.form().sent.set(null);
    this.closed.emit();
  }
}
