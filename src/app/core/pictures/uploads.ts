import { DestroyRef, ErrorHandler, computed, effect, inject, signal, untracked } from '@angular/core';
import { EMPTY, type Observable, Subject, catchError, map, mergeAll, of, switchMap, tap } from 'rxjs';
import type { MediaKind } from '../../../../contract/shared.ts';
import { msg } from '../../domain/translate.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import { isOutdatedError, lazyErrorText } from '../http/http.ts';
import { IdempotencyScope } from '../http/idempotency-interceptor.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { AuthService } from '../session/auth.ts';
import { MediaApi } from './media-api.ts';

interface PendingUpload {
  readonly key: number;
  readonly file: Blob;
  /** The address of the local file. */
  readonly preview: string;
  /** Where the server has stored it. Another try begins there. */
  readonly url?: string;
  /** Why it didn't arrive, in the language that is shown now. */
  readonly problem?: () => string;
  /** Chosen by itself, and on its way for the first time. */
  readonly isAlone: boolean;
  /** Another try puts the same photo there, whatever becomes of the others. */
  readonly idempotency: IdempotencyScope;
}

interface UploadOptions<T> {
  readonly kind: MediaKind;
  /** See `Mutation`. */
  readonly isRead?: () => unknown;
  /** Puts the stored picture where it belongs. */
  readonly put: (url: string) => Observable<T>;
  readonly done: (answer: T, upload: PendingUpload) => void;
  /** Whether it is among those that the page has read: only the answer may have been lost. */
  readonly isThere?: (url: string) => boolean;
}

/** With more at once, nothing else would get through on a weak line: not even the renewal of a session. */
const MAX_PARALLEL_UPLOADS = 4;

/** Pictures on their way to the server. Created while their page is being created. */
export class Uploads<T> {
  private readonly options: UploadOptions<T>;
  private readonly media = inject(MediaApi);
  private readonly auth = inject(AuthService);
  private readonly faults = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly missed = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly list = signal<readonly PendingUpload[]>([]);
  private readonly turns = new Subject<Observable<unknown>>();
  private lastKey = 0;

  /** In the order in which they were added. */
  readonly pending = this.list.asReadonly();
  /** Why the first of those that didn't arrive didn't. */
  readonly problem = computed(
    () =>
      this.list()
        .find(({ problem }) => problem)
        ?.problem?.() ?? null,
  );

  constructor(options: UploadOptions<T>) {
    this.options = options;
    this.turns.pipe(mergeAll(MAX_PARALLEL_UPLOADS)).subscribe();
    // For good: once the photo is taken away again, nobody waits for it.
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
    const page = this.missed.url();
    const sent = upload.idempotency.run(this.store(upload).pipe(switchMap(this.options.put))).pipe(
      // Its turn may come when the device is another person's.
      this.auth.whileSameUser(),
      tap((answer) => {
        // What has begun arrives also when the page was left, but there is nobody to tell.
        if (this.life.destroyed) return;
        this.discard(upload);
        this.options.done(answer, upload);
      }),
      catchError((error: unknown) => {
        if (isOutdatedError(error)) this.refetch.next();
        const fallback = msg('La foto non è partita. Controlla la connessione e riprova.');
        const problem = lazyErrorText(error, fallback, this.faults);
        const { isRead = () => true } = this.options;
        const isMissed = !isRead() || this.missed.isLeft(this.life);
        if (isMissed) this.missed.report({ task: msg('caricare la foto') }, error, page);
        this.change(upload.key, { problem });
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
