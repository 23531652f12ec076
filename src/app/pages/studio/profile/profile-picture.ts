import { inject } from '@angular/core';
import { type Observable, map, of, switchMap } from 'rxjs';
import type { StudioProfilePatch } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { MediaApi } from '../../../core/pictures/media-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { StudioStore } from '../studio-store.ts';

interface PictureOptions {
  readonly open: () => boolean;
  readonly field: 'coverUrl' | 'logoUrl';
  readonly studioId: () => string;
  readonly changed: () => void;
}

/** The studio's cover or logo, which is saved as soon as it is selected. Must be created in an injection context. */
export class ProfilePicture {
  private readonly options: PictureOptions;
  private readonly api = inject(StudiosApi);
  private readonly media = inject(MediaApi);
  private readonly store = inject(StudioStore);
  private again: () => void = () => undefined;

  readonly sending = new Mutation(() => this.options.open());

  constructor(options: PictureOptions) {
    this.options = options;
  }

  upload(file: File): void {
    const kind = this.options.field === 'coverUrl' ? 'cover' : 'logo';
    this.again = () => this.upload(file);
    this.save(
      this.media.upload(file, kind).pipe(map(({ url }) => url)),
      msg('caricare la foto dello studio'),
      msg('La foto non è partita. Controlla la connessione e riprova.'),
    );
  }

  remove(): void {
    this.again = () => this.remove();
    this.save(
      of(null),
      msg('togliere la foto dello studio'),
      msg('Non è stata tolta. Controlla la connessione e riprova.'),
    );
  }

  retry(): void {
    this.again();
  }

  private save(url: Observable<string | null>, task: string, fallback: string): void {
    const { field, studioId, changed } = this.options;
    const id = studioId();
    const saving = url.pipe(
      map((url): StudioProfilePatch => ({ [field]: url })),
      switchMap((patch) =>
        this.api.saveProfile(id, patch).pipe(map((studio) => this.store.take(studio, patch))),
      ),
    );
    this.sending.send(saving, { task, fallback, done: changed });
  }
}
