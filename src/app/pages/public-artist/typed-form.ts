import { type WritableSignal, computed, inject, linkedSignal, signal } from '@angular/core';
import { Sending } from '../../core/sending.ts';
import { AuthService } from '../../core/session/auth.ts';
import { type FormErrors, joinErrors } from './visitor-forms.ts';

/**
 * What is typed into a form, what is wrong with it until that field is typed into again, and what became of it. Held
 * by the page, it is still there when the sheet of the form is opened again. Created while the page is being created.
 */
export class TypedForm<Values extends Readonly<Partial<Record<keyof FormErrors, string>>>> {
  private readonly empty: Values;
  /** Nobody finds the name and the address of somebody who has signed out since. */
  private readonly typed: WritableSignal<Values>;
  private readonly wrong = signal<FormErrors>({});
  readonly errors = this.wrong.asReadonly();
  readonly sending: Sending;
  /** What was sent, in so far as the confirmation names it. */
  readonly sent = signal<string | null>(null);
  readonly problem = computed(() => joinErrors(this.wrong()) || this.sending.error());

  /** `isOpen` tells whether its sheet is. */
  constructor(empty: Values, isOpen: () => boolean) {
    this.sending = new Sending(isOpen);
    this.empty = empty;
    this.typed = linkedSignal({ source: inject(AuthService).person, computation: () => empty });
  }

  get values() {
    return this.typed.asReadonly();
  }

  write(field: keyof Values & keyof FormErrors, text: string): void {
    this.typed.update((values) => ({ ...values, [field]: text }));
    this.wrong.update(({ [field]: _mended, ...others }) => others);
  }

  /** What is known of the visitor goes into fields that are still empty. */
  fillIn(known: Partial<Values>): void {
    const filled = Object.entries(this.typed()).map(([field, text]) => [
      field,
      text || (known[field as keyof Values] ?? ''),
    ]);
    this.typed.set(Object.fromEntries(filled) as Values);
  }

  refuse(errors: FormErrors): void {
    this.sending.forgive();
    this.wrong.set(errors);
  }

  /** What has been sent needn't be there the next time. */
  close(): void {
    if (this.sent() === null) return;
    this.sent.set(null);
    this.typed.set(this.empty);
    this.wrong.set({});
  }
}
