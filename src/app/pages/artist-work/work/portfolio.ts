import { computed, inject, signal } from '@angular/core';
import type { PortfolioItem, WorkList } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Uploads } from '../../../core/pictures/uploads.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import type { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg } from '../../../domain/translate.ts';
import { PHOTO_FACTS, type PhotoChange, type PhotoFact } from '../photo/photo-change.ts';

const updateId = ({ id }: PortfolioItem, fact: PhotoFact) => `${id} ${fact}`;

/** The photos in the artist's portfolio, including those being uploaded. */
export class Portfolio {
  private readonly work: ServerResource<WorkList>;
  /** Whether the sheet of a newly uploaded photo may open now. */
  private readonly isFree: () => boolean;
  private readonly api = inject(ArtistApi);
  private readonly updates = new OptimisticUpdates<PhotoChange['shown']>(() => this.opened());

  readonly uploads = new Uploads<PortfolioItem>({
    kind: 'portfolio',
    put: (imageUrl) => this.api.addPortfolioItem({ imageUrl, healed: false, position: 0 }),
    done: (item, { isAlone }) => this.arrived(item, isAlone),
    isThere: (url) => this.items().some(({ imageUrl }) => imageUrl === url),
  });
  /** Newest first, like the uploaded photos. */
  readonly pending = computed(() => this.uploads.pending().toReversed());
  readonly items = computed(() => (this.work.value()?.portfolio ?? []).map((item) => this.shown(item)));

  private readonly openId = signal<string | null>(null);
  readonly opened = computed(() => this.items().find(({ id }) => id === this.openId()) ?? null);
  readonly removing = new Mutation(this.opened);
  readonly error = computed(() => this.removing.error() ?? this.updates.error());

  constructor(work: ServerResource<WorkList>, isFree: () => boolean) {
    this.work = work;
    this.isFree = isFree;
  }

  open(id: string | null): void {
    this.updates.clearError();
    this.removing.clearError();
    this.openId.set(id);
  }

  /** Saves one detail of the open photo, without waiting for other requests. */
  save({ fact, patch, shown }: PhotoChange): void {
    const item = this.opened();
    if (!item) return;
    this.removing.clearError();
    this.updates.send(updateId(item, fact), shown, this.api.updatePortfolioItem(item.id, patch), {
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
    this.updates.clearError();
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
    return PHOTO_FACTS.reduce(
      (shown, fact) => ({ ...shown, ...this.updates.of(updateId(item, fact)) }),
      item,
    );
  }

  /** Adds an uploaded photo. Opens its sheet if it was uploaded alone, so that the artist can describe it. */
  private arrived(item: PortfolioItem, isAlone: boolean): void {
    if (!this.work.value()) return this.work.load();
    this.change((items) => [item, ...items.filter(({ id }) => id !== item.id)]);
    if (isAlone && !this.opened() && this.isFree()) this.open(item.id);
  }

  private change(edit: (items: readonly PortfolioItem[]) => PortfolioItem[]): void {
    this.work.update((work) => ({ ...work, portfolio: edit(work.portfolio) }));
  }
}
