import {
  afterRenderEffect,
  booleanAttribute,
  Component,
  computed,
  type ElementRef,
  input,
  output,
  viewChild,
} from '@angular/core';
import { translate } from '../domain/translate.ts';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { numberOr } from './input-values.ts';
import { Progress } from './progress.ts';
import { SectionTitle } from './section-title.ts';
import { StickyBar } from './sticky-bar.ts';
import { Tr } from './tr.ts';
import { clampStep } from './wizard-steps.ts';

/** Everything around the fields of a wizard step. The parent keeps the current step and the answers. */
@Component({
  selector: 'vl-wizard-frame',
  imports: [Button, Callout, Progress, SectionTitle, StickyBar, Tr],
  template: `
    <vl-progress
      [count]="count()"
      [current]="index()"
      [label]="stepLabel()"
      [navigable]="stepBack()"
      [disabled]="busy()"
      (go)="goTo.emit($event)"
    />
    <vl-section-title eyebrow>{{ stepLabel() }}</vl-section-title>
    <h2 #heading tabindex="-1" [class]="variant() === 'studio' ? 'vl-h2-swizard' : 'vl-h2-wizard'">
      {{ title() }}
    </h2>
    @if (sub()) {
      <p class="vl-p-lead">{{ sub() }}</p>
    }
    <div class="body"><ng-content /></div>
    <vl-sticky-bar variant="fade">
      @if (error()) {
        <vl-callout alert [heading]="errorTitle() ?? ('Non è stato salvato' | tr)" [attr.id]="errorId()">
          {{ error() }}
        </vl-callout>
      }
      <!-- Each step has new buttons, so that a double tap can't skip one. -->
      @for (asked of [{ step: index() }]; track asked.step) {
        <button
          type="button"
          vl-button="primary"
          block
          disabledLook="d3"
          [disabled]="held()"
          [attr.aria-busy]="busy() || null"
          (click)="goOn()"
        >
          {{ ctaLabel() }}
        </button>
        @if (skippable()) {
          <button type="button" vl-button="text" block [disabled]="busy()" (click)="skip.emit()">
            {{ skipLabel() ?? ('Salta per ora' | tr) }}
          </button>
        }
      }
    </vl-sticky-bar>
  `,
  styleUrl: './wizard-frame.css',
  host: { '[class]': '"v-" + variant()' },
})
export class WizardFrame {
  readonly variant = input<'artist' | 'studio'>('artist');
  readonly count = input.required<number>();
  readonly step = input(0, { transform: numberOr(0) });
  readonly title = input.required<string>();
  readonly sub = input<string | null>(null);
  readonly ctaLabel = input.required<string>();
  readonly skippable = input(false, { transform: booleanAttribute });
  readonly skipLabel = input<string>();
  readonly ctaDisabled = input(false, { transform: booleanAttribute });
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly errorTitle = input<string>();
  /** Id of the error message, for `aria-describedby` on the fields. */
  readonly errorId = input<string | null>(null);
  /** Lets users return to an earlier step by pressing its progress bar. */
  readonly stepBack = input(false, { transform: booleanAttribute });

  readonly next = output();
  readonly skip = output();
  readonly goTo = output<number>();

  private readonly heading = viewChild.required<ElementRef<HTMLElement>>('heading');

  protected readonly index = computed(() => clampStep(this.count(), this.step()));
  protected readonly stepLabel = computed(() =>
    translate('Passo {n} di {of}', { n: this.index() + 1, of: this.count() }),
  );
  protected readonly held = computed(() => this.ctaDisabled() || this.busy());

  constructor() {
    let seen: number | undefined;
    afterRenderEffect(() => {
      const index = this.index();
      if (seen !== undefined) this.heading().nativeElement.focus();
      seen = index;
    });
  }

  protected goOn(): void {
    if (!this.held()) this.next.emit();
  }
}
