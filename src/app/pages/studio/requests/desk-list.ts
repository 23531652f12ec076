import { Injectable, afterRenderEffect, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { tap } from 'rxjs';
import type { StudioRequestState } from '../../../../../contract/studio-requests.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { comesBack } from '../../../core/list-place.ts';
import { Reading } from '../../../core/reading.ts';
import { ScrollService } from '../../../core/scroll.ts';
import { Sending } from '../../../core/sending.ts';
import { msg } from '../../../domain/translate.ts';

/** So many are read at once: a busy studio closes hundreds in a year. */
const PIECE = 100;
/** So near to the end of what is there, in pixels, the next piece is asked for. */
const NEAR_END = 1600;

interface Wanted {
  readonly studioId: string;
  readonly state: StudioRequestState;
}

/** How much has been read of each list: it is read anew that far, also for whoever comes back to it. */
@Injectable({ providedIn: 'root' })
class Lengths extends Map<string, number> {}

const nameOf = ({ studioId, state }: Wanted) => `${studioId}/${state}`;

/**
 * A studio's requests of one state: the list goes on while somebody scrolls down. What waits at the desk comes whole,
 * since an address may name any of it. Created while its page is being created.
 */
export class DeskList {
  private readonly wanted: () => Wanted | null;
  private readonly api = inject(StudiosApi);
  private readonly scroll = inject(ScrollService);
  private readonly lengths = inject(Lengths);
  private readonly isWhole = signal(true);

  readonly reading = new Reading(() => {
    const wanted = this.wanted();
    if (!wanted) return null;
    const { studioId, state } = wanted;
    const take = state === 'UNASSIGNED' ? undefined : (this.lengths.get(nameOf(wanted)) ?? PIECE);
    const isWhole = (found: readonly unknown[]) => take === undefined || found.length < take;
    return this.api
      .requests(studioId, state, { take })
      .pipe(tap((found) => this.isWhole.set(isWhole(found))));
  }, msg('Controlla la connessione e riprova.'));
  /** The next piece. */
  readonly more = new Sending();

  constructor(wanted: () => Wanted | null) {
    this.wanted = wanted;
    if (!comesBack()) this.lengths.clear();
    effect(() => {
      wanted();
      untracked(() => this.more.reset());
    });
    // After a failure it waits for whoever asks again: scrolling would do so without end.
    const goOn = () => !this.more.error() && this.isNearEnd() && this.goOn();
    this.scroll.scroll$.pipe(takeUntilDestroyed()).subscribe(goOn);
    // Last, so that `keepListPlace` has gone as far as it gets with what is there.
    afterRenderEffect({ read: () => this.reading.value() && untracked(goOn) });
  }

  goOn(): void {
    const [wanted, held] = [this.wanted(), this.reading.value()];
    if (!wanted || !held || this.isWhole()) return;
    const { studioId, state } = wanted;
    this.more.send(this.api.requests(studioId, state, { skip: held.length, take: PIECE }), {
      task: null,
      fallback: msg('Controlla la connessione e riprova.'),
      done: (found) => {
        this.isWhole.set(found.length < PIECE);
        this.lengths.set(nameOf(wanted), held.length + PIECE);
        this.reading.update((list) => {
          // What has come meanwhile has pushed the others on.
          const known = new Set(list.map(({ id }) => id));
          return [...list, ...found.filter(({ id }) => !known.has(id))];
        });
      },
    });
  }

  private isNearEnd(): boolean {
    const container = this.scroll.container();
    if (!container) return false;
    return container.scrollHeight - container.scrollTop - container.clientHeight < NEAR_END;
  }
}
