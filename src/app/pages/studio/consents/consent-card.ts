import { Component, booleanAttribute, input, output } from '@angular/core';
import { MINOR_CONSENT_NOTE } from '../../../domain/studios/consent-texts.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import type { ConsentAction, ConsentCardView } from './form-texts.ts';

/** The consent form of one appointment, with buttons for the next steps. */
@Component({
  selector: 'vl-consent-card',
  imports: [BadgeLabel, Button, Callout, Card, Tr],
  template: `
    @let form = card();
    <vl-card tone="hot" class="vl-sides" [selected]="!form.signed">
      <div>
        <div class="state">
          <vl-badge [tone]="form.badge.tone">{{ form.badge.label }}</vl-badge>
          <span>{{ form.when }}</span>
        </div>
        <h2 [id]="whoId">{{ form.who }}</h2>
        <p class="vl-p-help">{{ form.what }}</p>
        @if (form.isMinor) {
          <vl-callout tone="warn" [heading]="'Minore' | tr">{{ minorNote | tr }}</vl-callout>
        }
        @if (error(); as text) {
          <vl-callout alert>{{ text }}</vl-callout>
        }
      </div>
      <div class="vl-actions">
        <button
          type="button"
          [vl-button]="form.signed ? 'secondary-card' : 'primary-card'"
          [attr.aria-describedby]="whoId"
          [disabled]="busy()"
          [attr.aria-busy]="busy() || null"
          (click)="act.emit(form.primary.action)"
        >
          {{ form.primary.label }}
        </button>
        @if (form.alt; as alt) {
          <button
            type="button"
            vl-button="secondary-card"
            [attr.aria-describedby]="whoId"
            [disabled]="busy()"
            (click)="act.emit(alt.action)"
          >
            {{ alt.label }}
          </button>
        }
      </div>
    </vl-card>
  `,
  styleUrl: './consent-card.css',
})
export class ConsentCard {
  readonly card = input.required<ConsentCardView>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly act = output<ConsentAction>();

  protected readonly whoId = uniqueId('consent');
  protected readonly minorNote = MINOR_CONSENT_NOTE;
}
