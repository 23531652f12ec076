import { Component, ElementRef, inject, input, model } from '@angular/core';
import { PrivacyLink } from '../../core/links/privacy-link.ts';
import { Field } from '../../ui/field.ts';
import { Tr } from '../../ui/tr.ts';
import type { BriefContact } from './brief-contact.ts';

@Component({
  selector: 'vl-contact-fields',
  imports: [Field, PrivacyLink, Tr],
  templateUrl: './contact-fields.html',
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: 10px;
    }
  `,
})
export class ContactFields {
  readonly contact = model.required<BriefContact>();
  /** Error texts by field. */
  readonly errors = input<Partial<BriefContact>>({});

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  focus(field: keyof BriefContact): void {
    this.host.querySelector<HTMLInputElement>(`[name='${field}']`)?.focus();
  }

  protected write(field: keyof BriefContact, text: string): void {
    this.contact.update((contact) => ({ ...contact, [field]: text }));
  }
}
