import { Component, computed, input, model, output, signal } from '@angular/core';
import type { Observable } from 'rxjs';
import { Mutation } from '../../core/server-state/mutation.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { msg } from '../../domain/translate.ts';
import { Field } from '../../ui/field.ts';
import { Tr } from '../../ui/tr.ts';
import { ALERT_FAILED_TEXT } from './notify-alerts.ts';
import { VisitorSheet } from './visitor-sheet.ts';

/** Asks visitors without an account for the email address that an alert should go to. */
@Component({
  selector: 'vl-alert-address-sheet',
  imports: [Field, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="heading()"
      [lead]="lead()"
      [action]="sending.busy() ? ('Un attimo…' | tr) : ('Avvisami' | tr)"
      [problem]="sending.error()"
      [busy]="sending.busy()"
      [done]="done()"
      (send)="submit()"
      (closed)="closed.emit()"
    >
      <ng-template>
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="!!sending.error()"
          [value]="email()"
          (valueChange)="write($event)"
        />
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class AlertAddressSheet {
  readonly heading = input.required<string>();
  readonly lead = input.required<string>();
  readonly email = model.required<string>();
  /** Sends the request that creates the alert. */
  readonly request = input.required<(email: string) => Observable<unknown>>();
  /** Confirmation shown once the alert has been created. */
  readonly doneText = input.required<(email: string) => string>();
  readonly closed = output();

  protected readonly sending = new Mutation();
  private readonly sentTo = signal<string | null>(null);
  protected readonly done = computed(() => {
    const email = this.sentTo();
    return email && this.doneText()(email);
  });

  protected write(text: string): void {
    this.email.set(text);
    this.sending.clearError();
  }

  protected submit(): void {
    if (this.sending.busy()) return;
    const email = this.email().trim();
    if (!isValidEmail(email)) {
      this.sending.setError(msg('Controlla l’indirizzo: manca qualcosa.'));
      return;
    }
    this.sending.send(this.request()(email), {
      task: msg('salvare l’avviso'),
      fallback: ALERT_FAILED_TEXT,
      done: () => this.sentTo.set(email),
    });
  }
}
