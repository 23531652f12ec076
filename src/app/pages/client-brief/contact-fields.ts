import { Component, ElementRef, inject, input, model } from '@angular/core';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { uniqueId } from '../../ui/unique-id.ts';
import type { BriefContact } from './brief-contact.ts';

/** Name, e-mail and phone of whoever sends a brief. */
@Component({
  selector: 'vl-contact-fields',
  imports: [TextInput, Tr],
  templateUrl: './contact-fields.html',
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: 10px;
    }
    p {
      margin-top: -4px;
      color: var(--vl-danger);
      font-size: var(--vl-size-label);
      line-height: 1.4;
    }
  `,
})
export class ContactFields {
  readonly contact = model.required<BriefContact>();
  /** What is wrong, by field. */
  readonly errors = input<Partial<BriefContact>>({});

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly nameErrorId = uniqueId('contact-name-err');
  protected readonly emailErrorId = uniqueId('contact-email-err');
  protected readonly phoneErrorId = uniqueId('contact-phone-err');

  focus(field: keyof BriefContact): void {
    this.host.querySelector<HTMLInputElement>(`[data-field='${field}']`)?.focus();
  }

  protected write(field: keyof BriefContact, event: Event): void {
    const { value } = event.target as HTMLInputElement;
    this.contact.update((contact) => ({ ...contact, [field]: value }));
  }
}
