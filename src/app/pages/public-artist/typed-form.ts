import { computed, signal } from '@angular/core';
import { type FormErrors, joinErrors } from './visitor-forms.ts';

/** What is typed into a form, and what is wrong with it until that field is typed into again. */
export class TypedForm<Values extends Readonly<Partial<Record<keyof FormErrors, string>>>> {
  private readonly empty: Values;
  private readonly typed;
  private readonly wrong = signal<FormErrors>({});
  readonly errors = this.wrong.asReadonly();
  readonly problem = computed(() => joinErrors(this.wrong()));

  constructor(empty: Values) {
    this.empty = empty;
    this.typed = signal(empty);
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
    this.wrong.set(errors);
  }

  clear(): void {
    this.typed.set(this.empty);
    this.wrong.set({});
  }
}
