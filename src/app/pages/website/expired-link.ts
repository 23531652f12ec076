import { Component, inject } from '@angular/core';
import { SeoService } from '../../core/navigation/seo.ts';
import { msg, translate } from '../../domain/translate.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { Tr } from '../../ui/tr.ts';

/** Shown when a single-use link from the mobile app has expired or was already used. */
@Component({
  selector: 'vl-page-expired-link',
  imports: [EmptyState, Tr],
  template: `<vl-empty-state [heading]="'Questo link non si apre più' | tr" [text]="text | tr" />`,
  host: { class: 'vl-page' },
})
export class ExpiredLinkPage {
  protected readonly text = msg(
    'Vale una volta sola, e per pochi minuti. Torna nell’app e tocca di nuovo lo stesso pulsante.',
  );

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Link scaduto')} — Vellora`,
      description: translate(this.text),
      path: '/link-scaduto',
      noIndex: true,
    });
  }
}
