import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { AdminApi } from '../../../core/api/admin-api.ts';
import { httpStatus } from '../../../core/http.ts';
import { OutsideLink } from '../../../core/native/outside-link.ts';
import { Sending } from '../../../core/sending.ts';
import { instagramHandle, instagramProfileUrl } from '../../../domain/contact-links.ts';
import { DOT_SEPARATOR, joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { parseUrl } from '../../../domain/web-link.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { styleName } from './unclaimed-form.ts';
import { pendingClaimsText } from './unclaimed-rows.ts';

/** What an unclaimed page says, and the way to take it down. */
@Component({
  selector: 'vl-admin-unclaimed-sheet',
  imports: [BadgeLabel, Button, Callout, OutsideLink, RouterLink, Sheet, SheetContent, SheetTitle, Tr],
  templateUrl: './page-sheet.html',
  styleUrl: '../facts.css',
})
export class AdminUnclaimedSheet {
  readonly profile = input<UnclaimedProfile | null>(null);
  readonly from = input<Record<string, string>>({});
  /** The slug of a page that is down now. */
  readonly removed = output<string>();
  readonly closed = output();

  private readonly api = inject(AdminApi);
  private readonly slug = computed(() => this.profile()?.slug);
  /** What belongs to one page ends with it. */
  protected readonly armed = linkedSignal({ source: this.slug, computation: () => false });
  protected readonly sending = new Sending<string>();
  private readonly failedSlug = linkedSignal<string | undefined, string | null>({
    source: this.slug,
    computation: () => null,
  });
  protected readonly error = computed(() => (this.failedSlug() ? this.sending.error() : null));
  protected readonly busy = computed(
    () => this.sending.what() !== null && this.sending.what() === this.slug(),
  );

  protected readonly facts = computed(() => {
    const page = this.profile();
    if (!page) return [];
    const { where, city, instagram, styles, sourceText, sourceUrl } = page;
    const isCityTold = !city?.trim() || where.toLowerCase().includes(city.toLowerCase());
    return [
      { label: translate('DA DOVE'), text: isCityTold ? where : joinParts(where, city) },
      { label: 'INSTAGRAM', text: instagramHandle(instagram), link: instagramProfileUrl(instagram) },
      { label: translate('STILI'), text: styles.map(({ slug }) => styleName(slug)).join(DOT_SEPARATOR) },
      { label: translate('FONTE'), text: sourceText },
      {
        label: translate('LINK'),
        text: sourceUrl && (parseUrl(sourceUrl)?.hostname.replace(/^www\./, '') ?? sourceUrl),
        link: sourceUrl,
      },
    ].filter(({ text }) => text);
  });
  protected readonly pending = computed(() => pendingClaimsText(this.profile()?.pendingClaims ?? 0));

  protected takeDown({ slug }: UnclaimedProfile): void {
    this.failedSlug.set(null);
    this.sending.send(this.api.removeUnclaimed(slug), {
      what: slug,
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: () => this.removed.emit(slug),
      failed: (error) => {
        if (slug === this.slug()) this.failedSlug.set(slug);
        if (httpStatus(error) !== 404) return;
        return () =>
          translate('Questa pagina non c’è più: forse l’ha già tolta qualcun altro. Ricarica la pagina.');
      },
    });
  }
}
