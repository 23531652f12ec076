import { Component, booleanAttribute, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Logo } from '../../ui/logo.ts';
import { Tr } from '../../ui/tr.ts';
import { Environment } from '../device/platform.ts';

/** Footer of the public site. The native app shows a shorter one (`compact`). */
@Component({
  selector: 'vl-site-footer',
  imports: [Logo, RouterLink, Tr],
  templateUrl: './site-footer.html',
  styleUrl: './site-footer.css',
  host: { '[class.on-phone]': 'phone()', '[class.is-compact]': 'compact()' },
})
export class SiteFooter {
  /** Shown on phones too. */
  readonly phone = input(false, { transform: booleanAttribute });
  readonly compact = input(false, { transform: booleanAttribute });
  readonly accountLabel = input<string>();
  readonly accountLink = input('/accedi');

  protected readonly year = new Date().getFullYear();
  protected readonly operator = Object.values(Environment.operator)
    .filter(Boolean)
    .map((fact) => ` · ${fact}`)
    .join('');
}
