import { Component, computed, signal } from '@angular/core';
import type { ArtistAttentionCard } from '../../../../contract/requests.ts';
import type { StudioAttentionCard } from '../../../../contract/studios.ts';
import { AttentionCard } from '../../ui/attention-card.ts';
import {
  artistAttentionView,
  type AttentionCardView,
  studioAttentionView,
} from '../../domain/requests/attention-cards.ts';
import { CLIENT, CLIENT_FIRST_NAME, FULL_NAME_ARTIST } from './sample-names.ts';

const BUSY_MS = 1200;

@Component({
  selector: 'vl-attention-gallery',
  imports: [AttentionCard],
  template: `
    <h2>Widget · attenzione</h2>

    <h3>vl-attention-card artist (a-oggi)</h3>
    <div class="column">
      @for (card of artistCards(); track card.id) {
        <vl-attention-card
          [card]="card"
          [level]="4"
          [busy]="busy() === card.id"
          (primary)="run(card, card.cta)"
          (alt)="run(card, card.alt)"
        />
      }
    </div>

    <h3>vl-attention-card studio (s-oggi)</h3>
    <div class="column">
      @for (card of studioCards(); track card.id) {
        <vl-attention-card variant="studio" [card]="card" [level]="4" (primary)="run(card, card.cta)" />
      }
    </div>
    <p class="note">Ultima azione: {{ last() || '—' }}</p>
  `,
  styleUrl: './widget-gallery.css',
})
export class AttentionGallery {
  protected readonly last = signal('');
  protected readonly busy = signal<string | null>(null);
  protected readonly artistCards = computed(() => ARTIST_CARDS.map(artistAttentionView));
  protected readonly studioCards = computed(() =>
    STUDIO_CARDS.map((card) => studioAttentionView(card, 'Europe/Rome', '2026-11-06')),
  );

  protected run({ id, title, cta }: AttentionCardView, label: string | null): void {
    this.last.set(`${label} · ${title}`);
    if (label !== cta || cta !== 'Apri i books') return;
    this.busy.set(id);
    setTimeout(() => this.busy.set(null), BUSY_MS);
  }
}

const GREY = { tone: 'grey', accent: false, alt: null } as const;
const ANSWER = { primary: 'OPEN_REQUEST', alt: 'DECLINE_REQUEST' } as const;

const ARTIST_CARDS: readonly ArtistAttentionCard[] = [
  {
    ...ANSWER,
    id: 'a1',
    kind: 'REQUEST_STALE',
    tone: 'amber',
    accent: true,
    data: {
      zones: ['Schiena alta'],
      style: 'Ornamentale',
      sizeCm: 30,
      daysWaiting: 5,
      client: { firstName: CLIENT_FIRST_NAME, lastInitial: 'R' },
    },
  },
  {
    ...ANSWER,
    id: 'a2',
    kind: 'REQUEST_NEW',
    tone: 'lime',
    accent: false,
    data: { zones: ['Coscia'], style: 'Creatura medievale', sizeCm: 34, fit: 92, lookingFor: true },
  },
  { ...GREY, id: 'a3', kind: 'BOOKS_CLOSED', primary: 'OPEN_BOOKS', data: { closedDays: 34 } },
  {
    ...GREY,
    id: 'a4',
    kind: 'GUEST_SPOT_EMPTY',
    primary: 'PUBLISH_GUEST_HOURS',
    data: { city: 'Bologna', date: '2026-11-09', emptyChairs: 2 },
  },
  {
    ...GREY,
    id: 'a5',
    kind: 'FLASH_HOLD_EXPIRED',
    primary: 'RESHELF_FLASH',
    data: { flashTitle: 'Serpente e chiave' },
  },
];

const STUDIO_CARDS: readonly StudioAttentionCard[] = [
  {
    id: 's1',
    kind: 'STALE_REQUEST',
    tone: 'amber',
    accent: true,
    target: 'REQUESTS',
    data: { zones: ['Coscia'], style: 'Giapponese', sizeCm: 25, days: 1 },
  },
  { id: 's2', kind: 'UNASSIGNED', tone: 'lime', accent: false, target: 'REQUESTS', data: { count: 3 } },
  {
    id: 's3',
    kind: 'STATION_CONFLICT',
    tone: 'red',
    accent: false,
    target: 'AGENDA',
    data: {
      stationName: 'Station 1',
      names: [CLIENT, FULL_NAME_ARTIST],
      startsAt: '2026-11-06T12:00:00.000Z',
      endsAt: '2026-11-06T15:00:00.000Z',
    },
  },
];
