import { Component, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { AuthService } from '../../core/session/auth.ts';
import { RETURN_PARAM } from '../../core/session/return-paths.ts';
import { Button } from '../../ui/button.ts';
import { Tr } from '../../ui/tr.ts';

/** Shown where a page needs a different account. Names the signed-in account and offers to switch. */
@Component({
  selector: 'vl-other-account',
  imports: [Button, Tr],
  template: `
    @if (auth.user(); as user) {
      <p class="vl-p-help">{{ 'Sei entrato come {email}.' | tr: { email: user.email } }}</p>
    }
    <button type="button" vl-button="secondary" block (click)="leave()">
      {{ (opensToGuests() ? 'Esci e continua senza account' : 'Entra con un altro account') | tr }}
    </button>
  `,
  styles: `
    :host {
      display: grid;
      gap: 14px;
      overflow-wrap: anywhere;
    }
  `,
})
export class OtherAccount {
  /** Path of the page to open after switching accounts. */
  readonly path = input.required<string>();
  readonly opensToGuests = input(false);

  protected readonly auth = inject(AuthService);
  private readonly router = inject(Router);

  protected async leave(): Promise<void> {
    const path = this.path();
    await this.auth.logout();
    if (this.opensToGuests()) await this.router.navigateByUrl(path);
    else await this.router.navigate(['/accedi'], { queryParams: { [RETURN_PARAM]: path } });
  }
}
