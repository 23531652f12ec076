import { Component, booleanAttribute, input, output } from '@angular/core';
import { BackButton } from '../navigation/back-button.ts';
import type { HeadingLevel } from '../navigation/header-title.ts';

/**
 * Bar above a page with the back button and the title. It isn't a `header` element, because the site's header
 * may be above it.
 */
@Component({
  selector: 'vl-app-header',
  imports: [BackButton],
  template: `
    <section [attr.aria-label]="title()">
      @if (canBack()) {
        <vl-back-button [label]="backLabel()" (pressed)="back.emit()" />
      }
      @if (headingLevel() === 'h1') {
        <h1 class="vl-header-title">{{ title() }}</h1>
      } @else {
        <div class="vl-header-title">{{ title() }}</div>
      }
    </section>
  `,
  styleUrl: './app-header.css',
  host: { '[class.is-wide]': 'wide()', '[class.is-narrow]': 'narrow()', '[class.is-main]': 'main()' },
})
export class AppHeader {
  /** Already translated. */
  readonly title = input('');
  readonly canBack = input(false);
  readonly headingLevel = input<HeadingLevel>('h1');
  readonly backLabel = input<string>();
  readonly wide = input(false, { transform: booleanAttribute });
  readonly narrow = input(false, { transform: booleanAttribute });
  /** Shows a large title if there is room, as on the top-level pages. */
  readonly main = input(false, { transform: booleanAttribute });
  readonly back = output<void>();
}
