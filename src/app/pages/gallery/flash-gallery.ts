import { Component, signal } from '@angular/core';
import type { FlashStatus } from '../../../../contract/discovery.ts';
import type { FlashCard, OwnFlashCard } from '../../domain/artists/flash-cards.ts';
import { FlashCardWidget } from '../../ui/flash-card.ts';
import { FlashRow } from '../../ui/flash-row.ts';
import { ARTIST, FOURTH_ARTIST, OTHER_ARTIST, THIRD_ARTIST } from './sample-names.ts';

@Component({
  selector: 'vl-flash-gallery',
  imports: [FlashCardWidget, FlashRow],
  template: `
    <h2>Widget · flash</h2>

    <h3>vl-flash-card (flash)</h3>
    <div class="pair">
      @for (card of cards; track card.id) {
        <vl-flash-card
          level="4"
          [flash]="card"
          (action)="last.set($event + ' · ' + card.title)"
          (artist)="last.set('artista · ' + card.artist.name)"
        />
      }
    </div>

    <h3>vl-flash-row (a-lavori)</h3>
    <div class="column">
      @for (row of own; track row.id) {
        <vl-flash-row [flash]="row" (action)="last.set($event + ' · ' + row.title)" />
      }
    </div>
    <p class="note">Ultima azione: {{ last() || '—' }}</p>
  `,
  styleUrl: './widget-gallery.css',
})
export class FlashGallery {
  protected readonly last = signal('');

  protected readonly cards: FlashCard[] = [
    onBoard('1', 'Serpente e chiave', ARTIST, 'Blackwork', 'AVAILABLE', 'fino al 30 nov', '260 €'),
    onBoard('2', 'Falena', OTHER_ARTIST, 'Fineline', 'RESERVED', 'tenuta fino a domani', '180 €'),
    onBoard('3', 'Mano di scheletro', THIRD_ARTIST, 'Realismo', 'SOLD', '', '320 €'),
    onBoard('4', 'Rosa nera', FOURTH_ARTIST, 'Fineline', 'AVAILABLE', 'fino al 12 dic', '210 €'),
  ];
  protected readonly own: OwnFlashCard[] = [
    design('m1', 'Serpente e chiave', 'AVAILABLE', 'fino al 30 nov', '260 €'),
    design('m2', 'Falena', 'RESERVED', 'tenuta fino a domani', '180 €'),
    design('m3', 'Mano di scheletro', 'SOLD', '', '320 €'),
  ];
}

function design(id: string, title: string, status: FlashStatus, until: string, price: string): OwnFlashCard {
  return { id, title, status, expired: false, until, price, imageUrl: null, seed: `mine${title}` };
}

function onBoard(
  id: string,
  title: string,
  name: string,
  styles: string,
  status: FlashStatus,
  until: string,
  price: string,
): FlashCard {
  return {
    ...design(id, title, status, until, price),
    seed: title + name,
    artist: { name, photoUrl: null, styles },
    requestable: true,
    mine: false,
    watching: false,
  };
}
