import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { isProtectedPath } from '../../core/navigation/access-rules.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { safeReturnPath } from '../../core/session/return-paths.ts';
import { translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { Tr } from '../../ui/tr.ts';
import { OtherAccount } from './other-account.ts';

/**
 * Shown when the signed-in account can't use a link. Either the page is for artists, or an artist tries to
 * send a project.
 */
@Component({
  selector: 'vl-page-wrong-account',
  imports: [Button, EmptyState, OtherAccount, RouterLink, Tr],
  template: `
    <vl-empty-state [heading]="said().heading" [text]="said().text">
      <div empty-action class="ways">
        <vl-other-account [path]="path()" [opensToGuests]="isForClients()" />
        <a vl-button="link" routerLink="/accedi/smista">{{ 'Resta con questo account' | tr }}</a>
      </div>
    </vl-empty-state>
  `,
  styles: `
    .ways {
      display: grid;
      gap: 14px;
      justify-items: center;
    }
    vl-other-account {
      justify-self: stretch;
    }
  `,
  host: { class: 'vl-page' },
})
export class WrongAccountPage {
  /** Path of the page that the account can't open. */
  readonly ritorno = input<string>();

  protected readonly path = computed(() => safeReturnPath(this.ritorno()) ?? '/');
  protected readonly isForClients = computed(() => !isProtectedPath(this.path()));
  protected readonly said = computed(() =>
    this.isForClients()
      ? {
          heading: translate('Gli account da artista non mandano progetti'),
          text: translate('Per mandarne uno esci da questo account: i progetti si mandano anche senza.'),
        }
      : {
          heading: translate('Questo link è per un altro account'),
          text: translate('È per l’account di un artista. Se è arrivato a te, entra con quello.'),
        },
  );

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Cambia account')} — Vellora`,
      description: translate('Questo link è per un altro account'),
      path: '/accedi/altro-account',
      noIndex: true,
    });
  }
}
