import { type WritableSignal, computed, inject, linkedSignal, signal } from '@angular/core';
import { Mutation } from '../../core/server-state/mutation.ts';
import { AuthService } from '../../core/session/auth.ts';
import { type FormErrors, joinErrors } from './visitor-forms.ts';

/**
 * State of a form: its values, its errors and the result of sending it. An error disappears when its field is
 * edited. Owned by the page, so that everything survives closing the sheet. Must be created in an injection
 * context.
 */
export class TypedForm<Values extends Readonly<Partial<Record<keyof FormErrors, string>>>> {
  private readonly empty: Values;
  /**
   * Cleared after a sign-out, or when a different user signs in, so that nobody sees another visitor's
   * contact details.
   */
  private readonly typed: WritableSignal<Values>;
  private readonly wrong = signal<FormErrors>({});
  readonly errors = this.wrong.asReadonly();
  readonly sending: Mutation;
  /** The sent value that the confirmation mentions. Null until the form has been sent. */
  readonly sent = signal<string | null>(null);
  readonly problem = computed(() => joinErrors(this.wrong()) || this.sending.error());

  /** `isOpen` tells whether the form's sheet is open. */
  constructor(empty: Values, isOpen: () => boolean) {
    this.sending = new Mutation(isOpen);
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

  /** Fills empty fields with what is known about the visitor. */
  fillIn(known: Partial<Values>): void {
    const filled = Object.entries(this.typed()).map(([field, text]) => [
      field,
      text || (known[field as keyof Values] ?? ''),
    ]);
    this.typed.set(Object.fromEntries(filled) as Values);
  }

  refuse(errors: FormErrors): void {
    this.sending.clearError();
    this.wrong.set(errors);
  }

  /** Clears the form if it has been sent. */
  close(): void {
    if (this.sent() === null) return;
    this.sent.set(null);
    this.typed.set(this.empty);
    this.wrong.set({});
  }
}
