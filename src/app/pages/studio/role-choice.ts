import { Component, computed, model } from '@angular/core';
import type { InviteBody } from '../../../../contract/studio-team.ts';
import { ROLE_LABELS } from '../../domain/studio-options.ts';
import { Card } from '../../ui/card.ts';
import { Chip } from '../../ui/chip.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';
import { DEFAULT_INVITE_ROLE, INVITABLE_ROLES, ROLE_DESCRIPTIONS } from './inviting.ts';

/** What somebody who is invited will be able to do. */
@Component({
  selector: 'vl-role-choice',
  imports: [Card, Chip, ChipStrip, SectionTitle, Tr],
  template: `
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
    :host {
      display: grid;
      gap: 10px;
      margin-top: 6px;
    }
    /* Two lines for every role, so that the button below never moves. */
    vl-card {
      min-height: 68px;
    }
  `,
})
export class RoleChoice {
  readonly role = model<InviteBody['role']>(DEFAULT_INVITE_ROLE);

  protected readonly roles = INVITABLE_ROLES;
  protected readonly labels = ROLE_LABELS;
  protected readonly description = computed(() => ROLE_DESCRIPTIONS[this.role()]);
}
