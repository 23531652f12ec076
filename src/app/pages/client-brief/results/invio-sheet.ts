import { Component, computed, input, model, output, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { Well } from '../../../ui/well.ts';
import type { BriefContact } from '../brief-contact.ts';
import { ContactFields } from '../contact-fields.ts';
import { PhotoWait } from '../photo-wait.ts';
import { sendButtonLabel, sendCtaLabel } from './result-view.ts';
import { type SendError, validateContact } from './send-contact.ts';

const NOBODY: BriefContact = { name: '', email: '', phone: '' };

/**
 * Last step before a project is sent: shows the number of artists and the sender's contact details. The page
 * sends the project.
 */
@Component({
  selector: 'vl-invio-sheet',
  imports: [Button, Callout, ContactFields, PhotoWait, RouterLink, Sheet, SheetTitle, Tr, Well],
  templateUrl: './invio-sheet.html',
  styleUrl: './invio-sheet.css',
})
export class InvioSheet {
  /** Number of artists who will get the project. */
  readonly count = input.required<number>();
  readonly identity = input.required<BriefContact | null>();
  /** Null until the client types something. */
  readonly typed = model.required<BriefContact | null>();
  /** Whether the fields are shown. Null until the client opens or hides them. */
  readonly editing = model.required<boolean | null>();
  readonly tried = model.required<boolean>();
  readonly signedIn = input.required<boolean>();
  readonly sending = input.required<boolean>();
  readonly error = input.required<SendError | null>();

  /** Emits null to send with the contact details that are already known. */
  readonly send = output<BriefContact | null>();
  readonly fix = output();
  readonly closed = output();

  /** Typed details take precedence over those that become known later. */
  protected readonly form = computed(() => this.typed() ?? this.identity() ?? NOBODY);
  private readonly fields = viewChild(ContactFields);

  protected readonly known = computed(() => {
    const identity = this.identity();
    return identity?.name.trim() && identity.email.trim() ? identity : null;
  });
  protected readonly fieldsOpen = computed(() => !this.known() || (this.editing() ?? this.typed() !== null));
  protected readonly errors = computed(() => (this.tried() ? validateContact(this.form()) : {}));
  protected readonly title = computed(() => sendCtaLabel(this.count()));
  protected readonly buttonLabel = computed(() => sendButtonLabel(this.count()));

  protected submit(event: Event): void {
    event.preventDefault();
    if (this.sending()) return;
    if (!this.fieldsOpen()) {
      this.send.emit(null);
      return;
    }
    this.tried.set(true);
    const [wrong] = Object.keys(this.errors()) as (keyof BriefContact)[];
    if (wrong) this.fields()?.focus(wrong);
    else this.send.emit({ ...this.form() });
  }
}
