import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Environment } from '../../core/device/platform.ts';
import { SeoService, webApplicationJsonLd } from '../../core/navigation/seo.ts';
import { weekdayShortName } from '../../domain/dates/calendar-names.ts';
import { upperCase } from '../../domain/intl-formats.ts';
import { translate } from '../../domain/translate.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { type FaqItem, FaqList } from '../../ui/faq-list.ts';
import { Tr } from '../../ui/tr.ts';
import { heroSampleCards } from './home-data.ts';
import { Jump } from './jump.ts';
import { inSentences } from './poster.ts';
import { PreRegCard } from './prereg-card.ts';

/** Home page of the website before the launch, where artists pre-register. */
@Component({
  selector: 'vl-page-preregistrazione',
  imports: [BadgeLabel, Button, FaqList, Jump, PreRegCard, RouterLink, Tr],
  templateUrl: './prereg.html',
  styleUrls: ['./site.css', './prereg.css'],
})
export class PreRegPage {
  readonly src = input<string>();

  protected readonly title = computed(() => inSentences(translate('Meno DM. Più tempo in poltrona.')));
  protected readonly wall = [
    'lettering-chest',
    'panther-roses',
    'corpse-bride',
    'sleeve-japanese-bw',
    'tiger-hourglass',
    'hannya-red',
    'shark-anchor',
    'mermaid-rose',
    'kitsune',
    'panther-arm',
    'eye-rose-bw',
  ];
  protected readonly isDemo = Environment.demoMode;
  protected readonly references = [
    'snake-dagger-blackwork',
    'crown-of-thorns-ornamental',
    'dagger-heart-traditional',
    'raven-blackwork',
    'rose-traditional',
  ];
  protected readonly samples = computed(() => heroSampleCards());
  protected readonly weekdays = computed(() =>
    [1, 2, 3, 4, 5].map((day) => upperCase(weekdayShortName(day))),
  );
  protected readonly openFaq = signal<FaqItem['id'] | null>('costo');
  protected readonly faqs = computed<FaqItem[]>(() => [
    {
      id: 'costo',
      q: translate('Quanto costa?'),
      a: translate(
        'Pre-registrarti non costa niente e non ti impegna a niente. Il prezzo lo stiamo decidendo con le risposte del questionario.',
      ),
    },
    ...(this.isDemo ? [demoQuestion()] : []),
    {
      id: 'dopo',
      q: translate('Cosa succede dopo?'),
      a: translate(
        'Ti scriviamo quando apriamo le aree artista nella tua città. Chi vuole provarla in anteprima viene contattato per primo.',
      ),
    },
    {
      id: 'dati',
      q: translate('Cosa fate con i miei dati?'),
      a: translate(
        'Servono solo a ricontattarti per il lancio e a decidere cosa costruire. Non li passiamo a nessuno e li cancelliamo se ce lo chiedi.',
      ),
    },
  ]);

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Pre-registrazione tatuatori')} · Vellora`,
      description: translate(
        'Sei un tatuatore? Pre-registrati: una vetrina per i tuoi lavori, richieste complete al posto dei DM e clienti che ti trovano quando sei libero. Sii tra i primi e aiutaci a decidere cosa costruire.',
      ),
      path: '/',
      jsonLd: webApplicationJsonLd(),
    });
  }
}

const demoQuestion = (): FaqItem => ({
  id: 'demo',
  q: translate('I tatuatori sul sito sono veri?'),
  a: translate(
    'No. Il sito è in modalità demo: profili, lavori e date sono esempi che mostrano il lato del cliente e quello dell’artista.',
  ),
});
