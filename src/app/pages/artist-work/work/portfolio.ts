import { computed, inject, signal } from '@angular/core';
import type { PortfolioItem, WorkList } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import type { Reading } from '../../../core/reading.ts';
import { Sending } from '../../../core/sending.ts';
import { Uploads } from '../../../core/uploads.ts';
import { Wishes } from '../../../core/wishes.ts';
import { msg } from '../../../domain/translate.ts';
import { PHOTO_FACTS, type PhotoChange, type PhotoFact } from '../photo/photo-change.ts';

const wishId = ({ id }: PortfolioItem, fact: PhotoFact) => `${id} ${fact}`;

/** The photos of the artist's page: those that are there and those on their way. */
export class Portfolio {
  private readonly work: Reading<WorkList>;
  /** Whether a photo that came alone may open by itself. */
  private readonly isFree: () => boolean;
  private readonly api = inject(ArtistApi);
  private readonly wishes = new Wishes<PhotoChange['shown']>(() => this.opened());

  readonly uploads = new Uploads<PortfolioItem>({
    kind: 'portfolio',
    put: (imageUrl) => this.api.addPortfolioItem({ imageUrl, healed: false, position: 0 }),
    done: (item, { isAlone }) => this.arrived(item, isAlone),
    isThere: (url) => this.items().some(({ imageUrl }) => imageUrl === url),
  });
  /** The newest first, as the photos themselves. */
  readonly pending = computed(() => this.uploads.pending().toReversed());
  readonly items = computed(() => (this.work.value()?.portfolio ?? []).map((item) => this.shown(item)));

  private readonly openId = signal<string | null>(null);
  readonly opened = computed(() => this.items().find(({ id }) => id === this.openId()) ?? null);
  readonly removing = new Sending(this.opened);
  readonly error = computed(() => this.removing.error() ?? this.wishes.error());

  constructor(work: Reading<WorkList>, isFree: () => boolean) {
    this.work = work;
    this.isFree = isFree;
  }

  open(id: string | null): void {
    this.wishes.forgive();
    this.removing.forgive();
    this.openId.set(id);
  }

  /** Each fact is saved as soon as it is known, whatever else is under way. */
  save({ fact, patch, shown }: PhotoChange): void {
    const item = this.opened();
    if (!item) return;
    this.removing.forgive();
    this.wishes.send(wishId(item, fact), shown, this.api.updatePortfolioItem(item.id, patch), {
      stored: (answer) =>
        this.change((items) =>
          items.map((other) => (other.id === item.id ? { ...other, [fact]: answer[fact] } : other)),
        ),
      task: msg('salvare la modifica a una foto'),
      fallback: msg('Non ho salvato la modifica. Riprova.'),
    });
  }

  remove(): void {
    const item = this.opened();
    if (!item) return;
    this.wishes.forgive();
    this.removing.send(this.api.deletePortfolioItem(item.id), {
      task: msg('togliere la foto'),
      fallback: msg('Non ho tolto la foto. Riprova.'),
      done: () => {
        this.change((items) => items.filter(({ id }) => id !== item.id));
        if (this.openId() === item.id) this.openId.set(null);
      },
    });
  }

  private shown(item: PortfolioItem): PortfolioItem {
    return PHOTO_FACTS.reduce((shown, fact) => ({ ...shown, ...this.wishes.of(wishId(item, fact)) }), item);
  }

  /** Only a photo that comes alone opens, to be described. */
  private arrived(item: PortfolioItem, isAlone: boolean): void {
    if (!this.work.value()) return this.work.load();
    this.change((items) => [item, ...items.filter(({ id }) => id !== item.id)]);
    if (isAlone && !this.opened() && this.isFree()) this.open(item.id);
  }

  private change(edit: (items: readonly PortfolioItem[]) => PortfolioItem[]): void {
    this.work.update((work) => ({ ...work, portfolio: edit(work.portfolio) }));
  }
}
