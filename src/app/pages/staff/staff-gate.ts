import { Component, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { RouteMetaService } from '../../core/navigation/route-meta.ts';
import { RETURN_PARAM } from '../../core/session/return-paths.ts';
import { Button } from '../../ui/button.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Tr } from '../../ui/tr.ts';
import { OtherAccount } from '../auth/other-account.ts';
import type { StaffResource } from './staff-resource.ts';

/** Loading, sign-in and error states of a staff page. */
@Component({
  selector: 'vl-staff-gate',
  imports: [Button, EmptyState, ErrorState, LoadingRow, OtherAccount, RouterLink, Tr],
  template: `
    @switch (resource().state()) {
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
          <vl-other-account empty-action [path]="page().path" />
        </vl-empty-state>
      }
      @case ('failed') {
        <vl-error-state [heading]="failure()" (retry)="resource().load()" />
      }
    }
  `,
})
export class StaffGate {
  readonly resource = input.required<Pick<StaffResource<unknown>, 'state' | 'load'>>();
  /** Translated text about what the page is for. */
  readonly purpose = input.required<string>();
  /** Heading shown if loading fails. */
  readonly failure = input.required<string>();

  protected readonly page = inject(RouteMetaService).meta;

  protected signInQuery(): Record<string, string> {
    return { [RETURN_PARAM]: this.page().path };
  }
}
