import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { SeoService, breadcrumbJsonLd, faqJsonLd } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { QUICK_DECLINE_REASONS } from '../../domain/requests/request-answers.ts';
import { translate } from '../../domain/translate.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { Chip } from '../../ui/chip.ts';
import { type FaqItem, FaqList } from '../../ui/faq-list.ts';
import { Toggle, ToggleRow } from '../../ui/toggle.ts';
import { stockFocus } from '../../ui/stock-pictures.ts';
import { Tr } from '../../ui/tr.ts';
import { inSentences } from './poster.ts';

/** Landing page for artists. Its previews of the app aren't interactive. */
@Component({
  selector: 'vl-page-per-artisti',
  imports: [BadgeLabel, Button, Chip, FaqList, RouterLink, Toggle, ToggleRow, Tr],
  templateUrl: './for-artists.html',
  styleUrls: ['./site.css', './for-artists.css'],
})
export class ForArtistsPage {
  protected readonly signedIn = inject(AuthService).isAuthenticated;
  protected readonly signUp = { registrati: 'artista' };
  protected readonly shopFocus = stockFocus('studio-vetrina');
  protected readonly title = computed(() => inSentences(translate('Richieste complete. Zero DM.')));
  protected readonly reasons = QUICK_DECLINE_REASONS.filter(({ id }) => id !== 'OTHER');
  protected readonly openFaq = signal<FaqItem['id'] | null>(0);
  protected readonly faqs = computed<FaqItem[]>(() =>
    [
      {
        q: translate('Come ricevo le richieste?'),
        a: translate(
          'Nella tua area, già complete: zona, misura, stile, reference, budget e periodo. Non c’è una chat da rincorrere, il cliente compila tutto prima di inviare.',
        ),
      },
      {
        q: translate('I miei contatti sono pubblici?'),
        a: translate(
          'Solo quelli che scegli di mostrare sul profilo. I contatti del cliente li vedi quando sceglie una delle tue date.',
        ),
      },
      {
        q: translate('Posso comparire anche con i books chiusi?'),
        a: translate(
          'Sì, è proprio il punto. Con un guest spot o una convention in programma resti nei risultati per quelle date, e chi è interessato può chiedere di essere avvisato quando riapri.',
        ),
      },
      {
        q: translate('Chi incassa la caparra?'),
        a: translate(
          'Tu. Vellora non tocca mai i soldi: indichi un metodo o un link di pagamento e il cliente ti paga direttamente.',
        ),
      },
    ].map((faq, id) => ({ id, ...faq })),
  );

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Per i tatuatori — richieste complete, books e guest spot')} | Vellora`,
      description: translate(
        'Ricevi richieste già complete di reference e budget, apri e chiudi i books con un interruttore, pubblica guest spot e convention, e declina con un tocco e un motivo.',
      ),
      path: '/per-artisti',
      jsonLd: [
        breadcrumbJsonLd([
          { name: translate('Home'), path: '/' },
          { name: translate('Per i tatuatori'), path: '/per-artisti' },
        ]),
        faqJsonLd(this.faqs()),
      ],
    });
  }
}
