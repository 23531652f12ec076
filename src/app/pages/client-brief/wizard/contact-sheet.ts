import { Component, computed, input, model, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { type BriefContact, contactErrors, contactValid } from '../brief-contact.ts';
import { ContactFields } from '../contact-fields.ts';
import { PhotoWait } from '../photo-wait.ts';

/**
 * Asks a visitor without an account for contact details, so that the artists can respond. The page sends the
 * brief.
 */
@Component({
  selector: 'vl-contact-sheet',
  imports: [Button, ContactFields, PhotoWait, RouterLink, Sheet, SheetTitle, Tr],
  templateUrl: './contact-sheet.html',
  styleUrl: './contact-sheet.css',
})
export class ContactSheet {
  readonly contact = model.required<BriefContact>();
  /** Set by the first attempt to send. From then on, invalid fields show an error. */
  readonly tried = model.required<boolean>();
  readonly cta = input.required<string>();
  readonly targetName = input.required<string>();
  readonly sending = input.required<boolean>();
  readonly error = input.required<string>();
  readonly returnUrl = input.required<string>();
  readonly closed = output();
  readonly send = output<BriefContact>();

  protected readonly shownErrors = computed(() => {
    const { name, email } = this.contact();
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
    const { name, email, phone } = this.contact();
    if (this.sending() || !contactValid(name, email)) return;
    this.send.emit({ name: name.trim(), email: email.trim(), phone: phone.trim() });
  }
}
