import { DestroyRef, ErrorHandler, computed, inject, signal } from '@angular/core';
import { firstValueFrom, map, tap } from 'rxjs';
import type { WorkList } from '../../../../../contract/artist-work.ts';
import type { Flash, FlashStatus } from '../../../../../contract/discovery.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { GlobalErrors, type Task } from '../../../core/frame/global-errors.ts';
import { isNoResponseError, isOutdatedError, lazyMutationErrorText } from '../../../core/http/http.ts';
import { RefetchTrigger } from '../../../core/server-state/refetch-trigger.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import type { FlashAction } from '../../../domain/artists/flash-status.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import {
  flashMoveAllowed,
  flashVerbStatus,
  insertAtIndex,
  replaceById,
  withFlashStatus,
} from './flash-moves.ts';

interface ArchiveUndo {
  readonly design: Flash;
  /** Position in the list before the design was archived. */
  readonly index: number;
}

const taskOf = ({ title }: Flash): Task => ({ task: msg('cambiare «{title}»'), values: { title } });

/** State of the artist's flash designs. The archived ones are loaded only on request. */
export class FlashWall {
  private readonly work: ServerResource<WorkList>;
  private readonly api = inject(ArtistApi);
  private readonly faults = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly busyIds = signal<ReadonlySet<string>>(new Set());
  private readonly failure = signal<(() => string) | null>(null);
  private readonly sheetFailure = signal<(() => string) | null>(null);
  private readonly openId = signal<string | null>(null);
  /**
   * Archive requests by design id. Each resolves to false if it failed. Restoring a design waits for its
   * request.
   */
  private readonly archiving = new Map<string, Promise<boolean>>();

  readonly designs = computed(() => this.work.value()?.flash ?? []);
  readonly error = computed(() => this.failure()?.() ?? null);
  readonly opened = computed(() => this.designs().find(({ id }) => id === this.openId()) ?? null);
  readonly sheetError = computed(() => this.sheetFailure()?.() ?? null);
  readonly undo = new UndoBarState<ArchiveUndo>();

  readonly showArchived = signal(false);
  readonly archivedCount = computed(() => this.work.value()?.counts.ARCHIVED ?? 0);
  readonly archived = new ServerResource(
    () =>
      this.showArchived()
        ? this.api.work({ archived: '1' }).pipe(
            map(({ flash }) => flash.filter(({ status }) => status === 'ARCHIVED')),
            tap(({ length }) => this.count(() => length)),
          )
        : null,
    msg('Non riesco a caricare gli archiviati. Controlla la connessione e riprova.'),
  );

  constructor(work: ServerResource<WorkList>) {
    this.work = work;
  }

  isBusy(id: string): boolean {
    return this.busyIds().has(id);
  }

  open(id: string | null): void {
    this.sheetFailure.set(null);
    this.openId.set(id);
  }

  hang(design: Flash): void {
    this.change((designs) => insertAtIndex(designs, design, 0));
  }

  /** Handles an action button, on a row or in the design's sheet. */
  async act(design: Flash, verb: FlashAction): Promise<void> {
    const status = flashVerbStatus(verb);
    if (!status || !flashMoveAllowed(design.status, status) || this.isBusy(design.id)) return;
    this.openId.set(null);
    this.failure.set(null);
    if (status === 'ARCHIVED') return this.archive(design);
    this.change((designs) => replaceById(designs, withFlashStatus(design, status)));
    await this.move(design, status, (error) => {
      this.change((designs) => replaceById(designs, design));
      this.failure.set(this.worded(error, msg('Non ho cambiato «{title}»: {reason}'), design));
    });
  }

  /**
   * Makes the opened design available again. Not optimistic, because clients who asked for an alert are
   * notified at once.
   */
  async reshelve(): Promise<void> {
    const design = this.opened();
    if (!design || this.isBusy(design.id)) return;
    this.failure.set(null);
    this.sheetFailure.set(null);
    const isDone = await this.move(design, 'AVAILABLE', (error) => {
      const failure = this.openId() === design.id ? this.sheetFailure : this.failure;
      failure.set(this.worded(error, msg('Non ho rimesso «{title}» sul muro: {reason}'), design));
    });
    if (isDone && this.openId() === design.id) this.openId.set(null);
  }

  async undoArchive(): Promise<void> {
    const offer = this.undo.take();
    if (offer) await this.bringBack(offer.design, offer.index);
  }

  async restore(design: Flash): Promise<void> {
    if (this.isBusy(design.id)) return;
    this.failure.set(null);
    if (this.undo.current()?.design.id === design.id) this.undo.take();
    await this.bringBack(design, this.designs().length);
  }

  private async archive(design: Flash): Promise<void> {
    const index = this.designs().findIndex(({ id }) => id === design.id);
    this.putAway(design);
    this.undo.show({ design, index });
    const sent = this.send(design, 'ARCHIVED', (error) => {
      if (this.undo.current()?.design.id === design.id) this.undo.take();
      this.takeOut(design);
      this.change((designs) => insertAtIndex(designs, design, index));
      this.failure.set(this.worded(error, msg('Non ho archiviato «{title}»: {reason}'), design));
    });
    this.archiving.set(design.id, sent);
    await sent;
  }

  /** Unarchives a design. It becomes "sold" again, because only sold designs can be archived. */
  private async bringBack(design: Flash, index: number): Promise<void> {
    const isArchived = (await this.archiving.get(design.id)) ?? true;
    if (!isArchived || this.isBusy(design.id)) return;
    const place = this.archived.value()?.findIndex(({ id }) => id === design.id) ?? 0;
    this.takeOut(design);
    this.change((designs) => insertAtIndex(designs, withFlashStatus(design, 'SOLD'), index));
    await this.move(withFlashStatus(design, 'ARCHIVED'), 'SOLD', (error) => {
      this.putAway(design, place);
      this.failure.set(this.worded(error, msg('Non ho rimesso «{title}» tra i venduti: {reason}'), design));
    });
  }

  private putAway(design: Flash, place = 0): void {
    this.change((designs) => designs.filter(({ id }) => id !== design.id));
    this.count((count) => count + 1);
    this.archived.update((designs) => insertAtIndex(designs, withFlashStatus(design, 'ARCHIVED'), place));
  }

  private takeOut(design: Flash): void {
    this.count((count) => count - 1);
    this.archived.update((designs) => designs.filter(({ id }) => id !== design.id));
  }

  /**
   * Changes the status of a design, and blocks other actions on it until the response. Resolves to false if
   * the request failed.
   */
  private async move(design: Flash, status: FlashStatus, failed: (error: unknown) => void): Promise<boolean> {
    this.busyIds.update((ids) => new Set([...ids, design.id]));
    const isDone = await this.send(design, status, failed);
    this.busyIds.update((ids) => new Set([...ids].filter((id) => id !== design.id)));
    return isDone;
  }

  private async send(design: Flash, status: FlashStatus, failed: (error: unknown) => void): Promise<boolean> {
    const page = this.globalErrors.url();
    const { id, status: from } = design;
    try {
      const answer = await firstValueFrom(this.api.setFlashStatus(id, { status, from }));
      this.change((designs) => replaceById(designs, answer));
      return true;
    } catch (error) {
      failed(error);
      if (isOutdatedError(error)) this.refetch.next();
      if (this.globalErrors.isLeft(this.life)) this.globalErrors.report(taskOf(design), error, page);
      return false;
    }
  }

  private worded(error: unknown, text: string, design: Flash): () => string {
    const fallback = msg('riprova tra poco.');
    const reason = lazyMutationErrorText(error, { ...taskOf(design), fallback }, this.faults);
    if (isNoResponseError(error)) return reason;
    return () => translate(text, { title: design.title, reason: reason() });
  }

  private change(edit: (designs: readonly Flash[]) => Flash[]): void {
    this.work.update((work) => ({ ...work, flash: edit(work.flash) }));
  }

  private count(edit: (count: number) => number): void {
    this.work.update((work) => ({ ...work, counts: { ARCHIVED: edit(work.counts.ARCHIVED) } }));
  }
}
