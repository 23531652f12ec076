import { computed, inject, signal } from '@angular/core';
import { STUDIO_PROFILE_LIMITS } from '../../../../../contract/limits.ts';
import type { StudioPhoto } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { Uploads } from '../../../core/pictures/uploads.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ProfilePicture } from './profile-picture.ts';

interface GalleryOptions {
  /** Whether the sheet is open. The photos are reloaded each time it opens. */
  readonly open: () => boolean;
  readonly studioId: () => string;
  readonly changed: () => void;
}

/** The studio's cover, logo and photos, including uploads and deletions in progress. */
export class Gallery {
  private readonly options: GalleryOptions;
  private readonly api = inject(StudiosApi);
  private readonly removals = new OptimisticUpdates<true>(() => this.options.open());
  /** How many of the selected photos were added, if there was no room for all of them. Otherwise null. */
  private readonly fitting = signal<number | null>(null);

  readonly pictures: Readonly<Record<'coverUrl' | 'logoUrl', ProfilePicture>>;
  readonly max = STUDIO_PROFILE_LIMITS.photosMax;
  readonly photos: ServerResource<StudioPhoto[]>;
  readonly uploads: Uploads<StudioPhoto>;
  /** How many photos can still be added. Uploads that are in progress or have failed take up room too. */
  readonly room = computed(() =>
    Math.max(0, this.max - (this.photos.value()?.length ?? 0) - this.uploads.pending().length),
  );
  readonly error = this.removals.error;
  readonly note = computed(() => {
    const n = this.fitting();
    if (!n) return null;
    return n === 1
      ? translate('Ne ho aggiunta una sola: lo studio può averne al massimo {max}.', { max: this.max })
      : translate('Ne ho aggiunte {n}: lo studio può averne al massimo {max}.', { n, max: this.max });
  });

  constructor(options: GalleryOptions) {
    const { open, studioId, changed } = options;
    this.options = options;
    this.pictures = {
      coverUrl: new ProfilePicture({ ...options, field: 'coverUrl' }),
      logoUrl: new ProfilePicture({ ...options, field: 'logoUrl' }),
    };
    this.photos = new ServerResource(() => (open() ? this.api.photos(studioId()) : null));
    this.uploads = new Uploads({
      kind: 'studio',
      isRead: open,
      put: (url) => this.api.addPhoto(studioId(), { url }),
      done: (photo) => {
        this.hang(photo);
        changed();
      },
      isThere: (stored) => !!this.photos.value()?.some(({ url }) => url === stored),
    });
  }

  addFiles(files: readonly File[]): void {
    const fitting = files.slice(0, this.room());
    this.fitting.set(fitting.length < files.length ? fitting.length : null);
    this.uploads.add(fitting);
  }

  isLeaving({ id }: StudioPhoto): boolean {
    return this.removals.of(id) === true;
  }

  remove({ id }: StudioPhoto): void {
    this.removals.send(id, true, this.api.removePhoto(this.options.studioId(), id), {
      stored: () => {
        this.photos.update((photos) => photos.filter((photo) => photo.id !== id));
        this.options.changed();
      },
      task: msg('togliere la foto dello studio'),
      fallback: msg('La foto non è stata tolta. Controlla la connessione e riprova.'),
    });
  }

  clearErrors(): void {
    this.removals.clearError();
    this.fitting.set(null);
    for (const { sending } of Object.values(this.pictures)) sending.clearError();
  }

  private hang(photo: StudioPhoto): void {
    // If the list is still loading, load it again: the response in flight may not contain this photo.
    if (!this.photos.value()) return this.options.open() ? this.photos.load() : undefined;
    this.photos.update((photos) =>
      [...photos.filter(({ id }) => id !== photo.id), photo].sort(
        (one, other) => one.position - other.position,
      ),
    );
  }
}
