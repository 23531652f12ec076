import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Environment } from '../../core/device/platform.ts';
import { SeoService, breadcrumbJsonLd } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Checklist } from '../../ui/checklist.ts';
import { Tr } from '../../ui/tr.ts';

/** Italian texts, translated when they are shown. */
const BLOCKS = [
  {
    drawing: 'hand-with-eye-ornamental',
    section: msg('Il progetto'),
    title: msg('Un brief che scrive la richiesta per te'),
    body: msg(
      'Pochi passaggi brevi: dove, quanto grande, stile, budget, quando, reference. Ne esce una scheda che un artista legge in dieci secondi: quella che vedi tu è la stessa che riceve lui.',
    ),
    points: [
      msg('Figura del corpo da toccare, fronte e retro'),
      msg('Dimensione in centimetri con anteprima in scala'),
      msg('Fino a 5 reference, visibili solo agli artisti a cui invii'),
      msg('Budget come fascia, non come numero fisso'),
      msg('Nessun account per compilare e salvare'),
    ],
  },
  {
    drawing: 'compass-ornamental',
    section: msg('I risultati'),
    title: msg('Ordinati per quando puoi sederti, non per popolarità'),
    body: msg(
      'In cima c’è la disponibilità reale: il primo slot libero nel periodo che hai scelto. Poi contano stile, misura, budget e distanza. Ogni artista ti dice perché è in lista.',
    ),
    points: [
      msg('Il perché della compatibilità, riga per riga, senza punteggi'),
      msg('Il primo slot libero in evidenza'),
      msg('Chi ha i books chiusi ma un guest spot vicino resta visibile'),
      msg('La distanza conta dove l’artista sarà davvero, non solo il suo studio'),
      msg('Mandi il progetto fino a tre artisti insieme'),
    ],
  },
  {
    drawing: 'hourglass-dotwork',
    section: msg('La disponibilità'),
    title: msg('Books, guest spot e convention nello stesso calendario'),
    body: msg(
      'Ogni artista tiene aggiornato un posto solo. Un guest spot pubblicato si trova subito, invece di sparire dopo un giorno.',
    ),
    points: [
      msg('Stato dei books con la data di riapertura annunciata'),
      msg('Guest spot con città, studio ospitante e date'),
      msg('Convention con date e line-up'),
      msg('Walk-in e flash del giorno vicino a te'),
    ],
  },
  {
    drawing: 'moth-dotwork',
    section: msg('Il portfolio'),
    title: msg('Fresco e guarito, separati'),
    body: msg(
      'Una foto fresca e una guarita raccontano cose diverse. Qui restano divise, e puoi guardare solo i lavori guariti.',
    ),
    points: [
      msg('Ogni lavoro può avere lo scatto fresco e quello guarito'),
      msg('Flash disponibili, riservati o venduti, con prezzo'),
      msg('Una sola azione sulla pagina: invia il tuo progetto'),
    ],
  },
  {
    drawing: 'raven-blackwork',
    section: msg('Gli avvisi'),
    title: msg('Ti avvisiamo noi, invece di farti controllare'),
    body: msg(
      'Gli avvisi tacciono finché non succede qualcosa: i books riaprono, un artista del tuo stile passa vicino. Nessuna newsletter, nessuna promozione.',
    ),
    points: [
      msg('Il raggio e lo stile li prendiamo dal tuo progetto'),
      ...(Environment.push ? [msg('Notifiche push sulle app iOS e Android')] : []),
      msg('Un tocco per spegnerli'),
    ],
  },
  {
    drawing: 'crown-of-thorns-ornamental',
    section: msg('Lato artista'),
    title: msg('Smistare, non chattare'),
    body: msg(
      'Le richieste arrivano complete. L’artista propone delle date, fa una domanda o declina con un motivo, e al cliente arrivano altri artisti adatti invece del silenzio.',
    ),
    points: [
      msg('Books aperti o chiusi con un interruttore, visibili subito ai clienti'),
      msg('Richieste con la compatibilità in evidenza'),
      msg('I contatti del cliente restano nascosti finché non sceglie una data'),
      msg('Studio mode: agenda condivisa, postazioni e guest del negozio'),
    ],
  },
] as const;

/** Overview of Vellora's features, in six blocks. */
@Component({
  selector: 'vl-page-funzioni',
  imports: [Button, Checklist, RouterLink, Tr],
  templateUrl: './features.html',
  styleUrls: ['./site.css', './features.css'],
})
export class FeaturesPage {
  protected readonly signedIn = inject(AuthService).isAuthenticated;
  protected readonly blocks = computed(() =>
    BLOCKS.map(({ drawing, section, title, body, points }) => ({
      drawing,
      section: translate(section),
      title: translate(title),
      body: translate(body),
      points: points.map((point) => ({ ok: true, text: translate(point) })),
    })),
  );

  constructor() {
    inject(SeoService).apply({
      title: translate('Funzioni — come funziona Vellora'),
      description: translate(
        'Un brief in pochi passaggi, risultati ordinati per disponibilità reale, books e guest spot in un solo calendario, portfolio fresco e guarito, avvisi automatici e area artista.',
      ),
      path: '/funzioni',
      jsonLd: breadcrumbJsonLd([
        { name: translate('Home'), path: '/' },
        { name: translate('Funzioni'), path: '/funzioni' },
      ]),
    });
  }
}
