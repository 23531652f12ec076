import { Component, inject, input } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { RETURN_PARAM } from '../../core/return-paths.ts';
import { RouteMetaService } from '../../core/route-meta.ts';
import { AuthService } from '../../core/session/auth.ts';
import { Button } from '../../ui/button.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { Failure } from '../../ui/failure.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Tr } from '../../ui/tr.ts';
import type { StaffReading } from './staff-reading.ts';

/** What a page of the staff's shows instead of its content: that it loads, or why it doesn't open. */
@Component({
  selector: 'vl-staff-gate',
  imports: [Button, EmptyState, Failure, LoadingRow, RouterLink, Tr],
  template: `
    @switch (reading().state()) {
      @case ('loading') {
        <vl-loading-row [label]="'Caricamento' | tr" />
      }
      @case ('signed-out') {
        <vl-empty-state [heading]="'Accedi per continuare' | tr" [text]="purpose()">
          <a empty-action vl-button block routerLink="/accedi" [queryParams]="signInQuery()">{{
            'Accedi' | tr
          }}</a>
        </vl-empty-state>
      }
      @case ('forbidden') {
        <vl-empty-state
          [heading]="'Pagina riservata' | tr"
          [text]="'Questa pagina è solo per chi gestisce Vellora.' | tr"
        >
          <div empty-action class="others">
            @if (reading().email(); as email) {
              <p class="vl-p-help">{{ 'Sei entrato come {email}.' | tr: { email } }}</p>
            }
            <button type="button" vl-button="secondary" block (click)="switchAccount()">
              {{ 'Entra con un altro account' | tr }}
            </button>
          </div>
        </vl-empty-state>
      }
      @case ('failed') {
        <vl-failure [heading]="failure()" (retry)="reading().load()">
          {{ 'Controlla la connessione e riprova.' | tr }}
        </vl-failure>
      }
    }
  `,
  styles: `
    .others {
      display: grid;
      gap: 14px;
      overflow-wrap: anywhere;
    }
  `,
})
export class StaffGate {
  readonly reading = input.required<Pick<StaffReading<unknown>, 'state' | 'email' | 'load'>>();
  /** What the page is for, in the shown language. */
  readonly purpose = input.required<string>();
  /** The heading when it didn't load. */
  readonly failure = input.required<string>();

  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly page = inject(RouteMetaService).meta;

  protected signInQuery(): Record<string, string> {
    return { [RETURN_PARAM]: this.page().path };
  }

  protected async switchAccount(): Promise<void> {
    const queryParams = this.signInQuery();
    await this.auth.logout().catch(() => undefined);
    await this.router.navigate(['/accedi'], { queryParams });
  }
}
