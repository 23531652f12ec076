import { Component, computed, inject, input } from '@angular/core';
import { AccountApi } from '../../../core/api/account-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { Sentence } from '../../../ui/sentence.ts';

/**
 * Explains that data sent without signing in is added to the account only once the email address is verified.
 * Also requests the verification link. Hidden if there is nothing to verify.
 */
@Component({
  selector: 'vl-unproven-address',
  imports: [Sentence],
  template: `
    @if (address(); as email) {
      <p class="pending" role="status"><vl-sentence [text]="text()" [value]="email" /></p>
    }
  `,
  styleUrl: './sheets.css',
})
export class UnprovenAddress {
  /** Translated text with a placeholder for the email address. */
  readonly text = input.required<string>();

  private readonly api = inject(AccountApi);
  private readonly auth = inject(AuthService);
  private readonly proof = new ServerResource(() =>
    this.auth.user()?.emailProven ? null : this.api.proveAddress(),
  );
  protected readonly address = computed(() =>
    this.proof.value()?.waits ? (this.auth.user()?.email ?? null) : null,
  );
}
