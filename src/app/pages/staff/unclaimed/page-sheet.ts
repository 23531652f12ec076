import { Component, computed, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { AdminApi } from '../../../core/api/admin-api.ts';
import { httpStatus } from '../../../core/http/http.ts';
import { ExternalLink } from '../../../core/links/external-link.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { instagramHandle, instagramProfileUrl } from '../../../domain/contacts/contact-links.ts';
import { parseUrl } from '../../../domain/contacts/web-link.ts';
import { DOT_SEPARATOR, joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { DeleteConfirmation } from '../../../ui/delete-confirmation.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { pendingClaimsText } from './unclaimed-rows.ts';

/** Sheet with the details of an unclaimed page, and a button for taking it down. */
@Component({
  selector: 'vl-admin-unclaimed-sheet',
  imports: [BadgeLabel, Button, Callout, DeleteConfirmation, ExternalLink, RouterLink, Sheet, SheetTitle, Tr],
  templateUrl: './page-sheet.html',
  styleUrl: '../facts.css',
})
export class AdminUnclaimedSheet {
  readonly profile = input.required<UnclaimedProfile>();
  readonly from = input.required<Record<string, string>>();
  /**
   * Called with the slug of a page that has been taken down, even if the sheet was closed before the response
   * arrived.
   */
  readonly removed = input.required<(slug: string) => void>();
  readonly closed = output();

  private readonly api = inject(AdminApi);
  protected readonly sending = new Mutation();

  protected readonly facts = computed(() => {
    const { where, city, instagram, styles, sourceText, sourceUrl } = this.profile();
    const isCityTold = !city?.trim() || where.toLowerCase().includes(city.toLowerCase());
    return [
      { label: translate('DA DOVE'), text: isCityTold ? where : joinParts(where, city) },
      { label: 'INSTAGRAM', text: instagramHandle(instagram), link: instagramProfileUrl(instagram) },
      {
        label: translate('STILI'),
        text: styles.map(({ slug }) => styleNameBySlug(slug) ?? slug).join(DOT_SEPARATOR),
      },
      { label: translate('FONTE'), text: sourceText },
      {
        label: translate('LINK'),
        text: sourceUrl && (parseUrl(sourceUrl)?.hostname.replace(/^www\./, '') ?? sourceUrl),
        link: sourceUrl,
      },
    ].filter(({ text }) => text);
  });
  protected readonly pending = computed(() => pendingClaimsText(this.profile().pendingClaims));

  protected takeDown({ slug }: UnclaimedProfile): void {
    this.sending.send(this.api.removeUnclaimed(slug), {
      task: msg('togliere la pagina'),
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      stored: () => this.removed()(slug),
      failed: (error) => {
        if (httpStatus(error) !== 404) return;
        return () =>
          translate('Questa pagina non c’è più: forse l’ha già tolta qualcun altro. Ricarica la pagina.');
      },
    });
  }
}
