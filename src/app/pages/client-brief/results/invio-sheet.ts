import {
  Component,
  booleanAttribute,
  computed,
  effect,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { Well } from '../../../ui/well.ts';
import type { BriefContact } from '../brief-contact.ts';
import { ContactFields } from '../contact-fields.ts';
import { sendButtonLabel, sendCtaLabel } from './results.ts';
import { type SendError, validateContact } from './send-contact.ts';

const NOBODY: BriefContact = { name: '', email: '', phone: '' };

/** The last look before a project goes out: to how many artists, and in whose name. The page sends. */
@Component({
  selector: 'vl-invio-sheet',
  imports: [Button, Callout, ContactFields, RouterLink, Sheet, SheetContent, SheetTitle, Tr, Well],
  templateUrl: './invio-sheet.html',
  styleUrl: './invio-sheet.css',
})
export class InvioSheet {
  readonly open = input(false, { transform: booleanAttribute });
  /** How many artists get the project. */
  readonly count = input(0);
  readonly identity = input<BriefContact | null>(null);
  readonly signedIn = input(false, { transform: booleanAttribute });
  readonly sending = input(false, { transform: booleanAttribute });
  readonly error = input<SendError | null>(null);

  /** Null: in the name that is known. */
  readonly send = output<BriefContact | null>();
  readonly fix = output();
  readonly closed = output();

  protected readonly form = signal(NOBODY);
  protected readonly editing = signal(false);
  private readonly tried = signal(false);
  private isTouched = false;
  private readonly fields = viewChild(ContactFields);

  protected readonly known = computed(() => {
    const identity = this.identity();
    return identity?.name.trim() && identity.email.trim() ? identity : null;
  });
  protected readonly fieldsOpen = computed(() => this.editing() || !this.known());
  protected readonly errors = computed(() => (this.tried() ? validateContact(this.form()) : {}));
  protected readonly title = computed(() => sendCtaLabel(this.count()));
  protected readonly buttonLabel = computed(() => sendButtonLabel(this.count()));

  constructor() {
    effect(() => {
      const identity = this.identity();
      if (identity) untracked(() => this.adopt(identity));
    });
    effect(() => {
      if (this.error()?.needsContact) this.editing.set(true);
    });
  }

  protected write(contact: BriefContact): void {
    this.isTouched = true;
    this.form.set(contact);
  }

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

  /** What the client has typed wins over what becomes known about them later. */
  private adopt(identity: BriefContact): void {
    if (this.isTouched) this.editing.set(true);
    else this.form.set({ ...identity });
  }
}
