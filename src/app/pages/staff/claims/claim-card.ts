import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  effect,
  inject,
  input,
  output,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { ExternalLink } from '../../../core/links/external-link.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { Tr } from '../../../ui/tr.ts';
import type { ClaimCard } from './claim-cards.ts';

/** A claim, which is approved in two taps. */
@Component({
  selector: 'vl-admin-claim-card',
  imports: [BadgeLabel, Button, Callout, Card, Chevron, ExternalLink, RouterLink, Tr],
  templateUrl: './claim-card.html',
  styleUrls: ['../facts.css', './claim-card.css'],
})
export class AdminClaimCard {
  readonly card = input.required<ClaimCard>();
  /** Query parameters for links to public pages, so that Back returns here. */
  readonly from = input<Record<string, string>>({});
  readonly armed = input(false, { transform: booleanAttribute });
  readonly explainer = input('');
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  /** Message about what has just been done. */
  readonly done = input<string | null>(null);

  /** Emits on the first tap. `confirm` emits on the second. */
  readonly approve = output();
  readonly confirm = output();
  readonly cancel = output();
  readonly reject = output();

  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    effect(() => {
      if (this.done()) this.focus('.done');
    });
  }

  protected arm(): void {
    this.approve.emit();
    this.focus('.armed button');
  }

  protected disarm(): void {
    this.cancel.emit();
    this.focus('.actions button');
  }

  private focus(selector: string): void {
    afterNextRender(() => this.host.querySelector<HTMLElement>(selector)?.focus(), {
      injector: this.injector,
    });
  }
}
