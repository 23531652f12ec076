import { Component, computed, model, signal } from '@angular/core';
import { MAX_EMAIL_LENGTH, MAX_NAME_LENGTH } from '../../../../contract/limits.ts';
import type { InviteBody } from '../../../../contract/studio-team.ts';
import { ROLE_LABELS } from '../../domain/studios/studio-options.ts';
import { isValidEmail } from '../../domain/contacts/typed-email.ts';
import { Card } from '../../ui/card.ts';
import { Chip } from '../../ui/chip.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { DEFAULT_INVITE_ROLE, INVITABLE_ROLES, ROLE_DESCRIPTIONS } from './inviting.ts';

@Component({
  selector: 'vl-invite-fields',
  imports: [Card, Chip, ChipStrip, SectionTitle, TextInput, Tr],
  template: `
    <input
      #nameField
      vl-input
      name="name"
      autocomplete="off"
      [attr.maxlength]="maxName"
      [placeholder]="'Nome' | tr"
      [attr.aria-label]="'Nome' | tr"
      [value]="name()"
      (input)="name.set(nameField.value)"
    />
    <input
      #emailField
      vl-input
      type="email"
      name="email"
      autocomplete="off"
      [attr.maxlength]="maxEmail"
      [placeholder]="'Email' | tr"
      [attr.aria-label]="'Email' | tr"
      [invalid]="isEmailWrong()"
      [value]="email()"
      (input)="email.set(emailField.value)"
      (blur)="wasLeft.set(true)"
    />
    <vl-section-title level="h3">{{ 'Ruolo' | tr }}</vl-section-title>
    <vl-chip-strip role="radiogroup" gap="8" [label]="'Ruolo' | tr">
      @for (each of roles; track each) {
        <button type="button" vl-chip [selected]="each === role()" (click)="role.set(each)">
          {{ labels[each] | tr }}
        </button>
      }
    </vl-chip-strip>
    <vl-card tone="outlined" pad="13x14" aria-live="polite">
      <p class="vl-p-help">{{ description() | tr }}</p>
    </vl-card>
  `,
  styles: `
    vl-section-title {
      margin-top: 6px;
    }
    /* Room for two lines, so that the button below doesn't move when the role changes. */
    vl-card {
      display: grid;
      align-items: center;
      min-height: 68px;
    }
  `,
  host: { class: 'vl-fields' },
})
export class InviteFields {
  readonly name = model('');
  readonly email = model('');
  readonly role = model<InviteBody['role']>(DEFAULT_INVITE_ROLE);

  protected readonly maxName = MAX_NAME_LENGTH;
  protected readonly maxEmail = MAX_EMAIL_LENGTH;
  protected readonly roles = INVITABLE_ROLES;
  protected readonly labels = ROLE_LABELS;
  protected readonly description = computed(() => ROLE_DESCRIPTIONS[this.role()]);

  /** True once the email field has lost focus. Its errors aren't shown earlier. */
  protected readonly wasLeft = signal(false);
  protected readonly isEmailWrong = computed(() => {
    const email = this.email().trim();
    return this.wasLeft() && email !== '' && !isValidEmail(email);
  });
}
