import { Component, booleanAttribute, computed, input, output, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { type BriefContact, contactErrors, contactValid } from '../brief-contact.ts';
import { ContactFields } from '../contact-fields.ts';

/** Asks somebody without an account where the answers shall go. The page sends. */
@Component({
  selector: 'vl-contact-sheet',
  imports: [Button, ContactFields, RouterLink, Sheet, SheetContent, SheetTitle, Tr],
  templateUrl: './contact-sheet.html',
  styleUrl: './contact-sheet.css',
})
export class ContactSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly cta = input('');
  readonly targetName = input('');
  readonly sending = input(false, { transform: booleanAttribute });
  readonly error = input('');
  readonly returnUrl = input('/app/progetti/brief');
  readonly closed = output();
  readonly send = output<BriefContact>();

  protected readonly form = signal<BriefContact>({ name: '', email: '', phone: '' });
  private readonly tried = signal(false);

  protected readonly shownErrors = computed(() => {
    const { name, email } = this.form();
    return this.tried() ? contactErrors(name, email) : {};
  });
  protected readonly lead = computed(() =>
    this.targetName()
      ? translate('Lascia nome e email: {name} ti risponde lì, e ritrovi tutto nei tuoi progetti.', {
          name: this.targetName(),
        })
      : translate('Lascia nome e email: le risposte arrivano lì, e ritrovi tutto nei tuoi progetti.'),
  );

  protected submit(event: Event): void {
    event.preventDefault();
    this.tried.set(true);
    const { name, email, phone } = this.form();
    if (this.sending() || !contactValid(name, email)) return;
    this.send.emit({ name: name.trim(), email: email.trim(), phone: phone.trim() });
  }
}
