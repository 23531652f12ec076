import { DestroyRef, ErrorHandler, computed, effect, inject, signal, untracked } from '@angular/core';
import { EMPTY, type Observable, Subject, catchError, map, mergeAll, of, switchMap, tap } from 'rxjs';
import type { MediaKind } from '../../../../contract/shared.ts';
import { msg } from '../../domain/translate.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import { errorCode, isOutdatedError, lazyErrorText } from '../http/http.ts';
import { IdempotencyScope } from '../http/idempotency-interceptor.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { AuthService } from '../session/auth.ts';
import { MediaApi } from './media-api.ts';

interface PendingUpload {
  readonly key: number;
  readonly file: Blob;
  /** Object URL of the local file. */
  readonly preview: string;
  /** URL of the uploaded file. If set, a retry only has to save it with `put`. */
  readonly url?: string;
  /** Returns the error message in the current language. Only set if the upload has failed. */
  readonly problem?: () => string;
  /** Whether the file was selected without any others. False on a retry. */
  readonly isAlone: boolean;
  /** Lets a retry reuse the idempotency key, so that the image isn't added twice. */
  readonly idempotency: IdempotencyScope;
}

interface UploadOptions<T> {
  readonly kind: MediaKind;
  /** See the constructor of `Mutation`. */
  readonly isRead?: () => unknown;
  /** Saves the URL of the uploaded image in its record. */
  readonly put: (url: string) => Observable<T>;
  /** Called with the response of `put`, but only if the page is still open. */
  readonly done: (answer: T, upload: PendingUpload) => void;
  /**
   * Whether the page's data contains this image. A failed upload is then removed, because only its response
   * was lost.
   */
  readonly isThere?: (url: string) => boolean;
}

/**
 * More parallel uploads would block all other requests on a slow connection, even the refresh of an expired
 * session.
 */
const MAX_PARALLEL_UPLOADS = 4;

/**
 * Uploads images, and saves each one in its record. Until then, the page can show them from `pending`.
 * Uploads continue after the user has left the page, and the app frame then shows their errors. Create it in
 * an injection context, such as a field of the page.
 */
export class Uploads<T> {
  private readonly options: UploadOptions<T>;
  private readonly media = inject(MediaApi);
  private readonly auth = inject(AuthService);
  private readonly faults = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly list = signal<readonly PendingUpload[]>([]);
  private readonly turns = new Subject<Observable<unknown>>();
  private lastKey = 0;

  /** Uploads that are waiting, in progress or failed, in the order in which they were added. */
  readonly pending = this.list.asReadonly();
  /** The error message of the first failed upload. Null if there is none. */
  readonly problem = computed(
    () =>
      this.list()
        .find(({ problem }) => problem)
        ?.problem?.() ?? null,
  );

  constructor(options: UploadOptions<T>) {
    this.options = options;
    this.turns.pipe(mergeAll(MAX_PARALLEL_UPLOADS)).subscribe();
    // Remove uploads whose image is already in the page's data. If they were only hidden, they would reappear
    // when the user deletes the image.
    effect(() => {
      const arrived = this.list().filter(({ url }) => url && options.isThere?.(url));
      untracked(() => arrived.forEach((upload) => this.discard(upload)));
    });
    this.life.onDestroy(() => this.list().forEach(({ preview }) => URL.revokeObjectURL(preview)));
  }

  add(files: readonly Blob[]): void {
    const isAlone = files.length === 1;
    const added = files.map((file) => ({
      key: ++this.lastKey,
      file,
      preview: URL.createObjectURL(file),
      isAlone,
      idempotency: new IdempotencyScope(),
    }));
    this.list.update((uploads) => [...uploads, ...added]);
    added.forEach((upload) => this.send(upload));
  }

  retry(upload: PendingUpload): void {
    this.change(upload.key, { problem: undefined });
    this.send({ ...upload, isAlone: false });
  }

  discard({ key, preview }: PendingUpload): void {
    URL.revokeObjectURL(preview);
    this.list.update((uploads) => uploads.filter((upload) => upload.key !== key));
  }

  private send(upload: PendingUpload): void {
    const page = this.globalErrors.url();
    const sent = upload.idempotency.run(this.store(upload).pipe(switchMap(this.options.put))).pipe(
      // Another user may have signed in while the upload was waiting.
      this.auth.whileSameUser(),
      tap((answer) => {
        // The image is saved, but there is no page left to update.
        if (this.life.destroyed) return;
        this.discard(upload);
        this.options.done(answer, upload);
      }),
      catchError((error: unknown) => {
        if (isOutdatedError(error)) this.refetch.next();
        const fallback = msg('La foto non è partita. Controlla la connessione e riprova.');
        const problem = lazyErrorText(error, fallback, this.faults);
        const { isRead = () => true } = this.options;
        const isMissed = !isRead() || this.globalErrors.isLeft(this.life);
        if (isMissed) this.globalErrors.report({ task: msg('caricare la foto') }, error, page);
        // The server deletes unused images after a day. The retry then has to upload the file again.
        const isDeleted = errorCode(error) === 'IMAGE_UNKNOWN';
        this.change(upload.key, { problem, ...(isDeleted && { url: undefined }) });
        return EMPTY;
      }),
    );
    this.turns.next(sent);
  }

  private store({ key, file, url: stored }: PendingUpload): Observable<string> {
    if (stored) return of(stored);
    return this.media.upload(file, this.options.kind).pipe(
      map(({ url }) => url),
      tap((url) => this.change(key, { url })),
    );
  }

  private change(key: number, change: Partial<PendingUpload>): void {
    this.list.update((uploads) =>
      uploads.map((upload) => (upload.key === key ? { ...upload, ...change } : upload)),
    );
  }
}
