import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import { switchMap } from 'rxjs';
import type { PortfolioItem, WorkList } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { MediaApi } from '../../../core/api/media-api.ts';
import { wordedFailure } from '../../../core/http.ts';
import type { Reading } from '../../../core/reading.ts';
import { Sending } from '../../../core/sending.ts';
import { Wishes } from '../../../core/wishes.ts';
import { msg } from '../../../domain/translate.ts';
import { PHOTO_FACTS, type PhotoChange, type PhotoFact } from '../photo/photo-change.ts';

interface PendingUpload {
  readonly key: number;
  readonly file: Blob;
  readonly preview: string;
  readonly failed: boolean;
}

const wishId = ({ id }: PortfolioItem, fact: PhotoFact) => `${id} ${fact}`;

/** The photos of the artist's page: those that are there and those on their way. */
export class Portfolio {
  private readonly work: Reading<WorkList>;
  /** Whether a photo that came alone may open by itself. */
  private readonly isFree: () => boolean;
  private readonly api = inject(ArtistApi);
  private readonly media = inject(MediaApi);
  private readonly faults = inject(ErrorHandler);
  private readonly wishes = new Wishes<PhotoChange['shown']>();
  private readonly saveError = signal<(() => string) | null>(null);
  private lastKey = 0;

  readonly pending = signal<readonly PendingUpload[]>([]);
  readonly items = computed(() => (this.work.value()?.portfolio ?? []).map((item) => this.shown(item)));

  private readonly openId = signal<string | null>(null);
  readonly opened = computed(() => this.items().find(({ id }) => id === this.openId()) ?? null);
  readonly removing = new Sending();
  readonly error = computed(() => this.removing.error() ?? this.saveError()?.() ?? null);

  constructor(work: Reading<WorkList>, isFree: () => boolean) {
    this.work = work;
    this.isFree = isFree;
    inject(DestroyRef).onDestroy(() => this.pending().forEach(({ preview }) => URL.revokeObjectURL(preview)));
  }

  /** All at once. Only a photo that comes alone opens, to be described. */
  add(files: readonly Blob[]): void {
    for (const file of files) {
      const upload = { key: ++this.lastKey, file, preview: URL.createObjectURL(file), failed: false };
      this.pending.update((uploads) => [upload, ...uploads]);
      this.upload(upload, files.length === 1);
    }
  }

  retry(upload: PendingUpload): void {
    this.mark(upload.key, false);
    this.upload(upload, false);
  }

  discard({ key, preview }: PendingUpload): void {
    URL.revokeObjectURL(preview);
    this.pending.update((uploads) => uploads.filter((upload) => upload.key !== key));
  }

  open(id: string | null): void {
    this.saveError.set(null);
    this.removing.forgive();
    this.openId.set(id);
  }

  /** Each fact is saved as soon as it is known, whatever else is under way. */
  save({ fact, patch, shown }: PhotoChange): void {
    const item = this.opened();
    if (!item) return;
    this.saveError.set(null);
    this.removing.forgive();
    this.wishes.send(wishId(item, fact), shown, this.api.updatePortfolioItem(item.id, patch), {
      stored: (answer) =>
        this.change((items) =>
          items.map((other) => (other.id === item.id ? { ...other, [fact]: answer[fact] } : other)),
        ),
      failed: (error) => {
        const fallback = msg('Non ho salvato la modifica. Riprova.');
        this.saveError.set(wordedFailure(error, fallback, this.faults));
      },
    });
  }

  remove(): void {
    const item = this.opened();
    if (!item) return;
    this.saveError.set(null);
    this.removing.send(this.api.deletePortfolioItem(item.id), {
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

  private upload(upload: PendingUpload, opensAfter: boolean): void {
    this.media
      .upload(upload.file, 'portfolio')
      .pipe(switchMap(({ url }) => this.api.addPortfolioItem({ imageUrl: url, healed: false, position: 0 })))
      .subscribe({
        next: (item) => {
          this.discard(upload);
          if (!this.work.value()) return this.work.load();
          this.change((items) => [item, ...items]);
          if (opensAfter && !this.opened() && this.isFree()) this.open(item.id);
        },
        error: () => this.mark(upload.key, true),
      });
  }

  private mark(key: number, failed: boolean): void {
    this.pending.update((uploads) =>
      uploads.map((upload) => (upload.key === key ? { ...upload, failed } : upload)),
    );
  }

  private change(edit: (items: readonly PortfolioItem[]) => PortfolioItem[]): void {
    this.work.update((work) => ({ ...work, portfolio: edit(work.portfolio) }));
  }
}
