import {
  afterNextRender,
  Component,
  computed,
  DOCUMENT,
  inject,
  Injector,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import type { WantedPatch } from '../../../../../contract/artist-work.ts';
import type { WantedPost } from '../../../../../contract/discovery.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ArtistLineWidget } from '../../../ui/artist-line.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import { TileAdd } from '../../../ui/tile-add.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { mergeStyleOptions } from '../../artist-work/work-fields.ts';
import { wantedCard } from './wanted-card.ts';
import { wantedDraftFromPost } from './wanted-form.ts';
import { WantedSheet } from './wanted-sheet.ts';

type BoardState = Pick<WantedPatch, 'status' | 'expiresAt'>;

@Component({
  selector: 'vl-page-artist-wanted',
  imports: [
    ArtistLineWidget,
    BadgeLabel,
    Button,
    Callout,
    Card,
    EmptyState,
    ErrorState,
    LoadingRow,
    SectionTitle,
    TileAdd,
    Tr,
    UndoBar,
    WantedSheet,
  ],
  templateUrl: './wanted.html',
  styleUrl: './wanted.css',
  host: { class: 'vl-page' },
})
export class ArtistWantedPage {
  private readonly api = inject(ArtistApi);
  protected readonly back = inject(BackNavigationService);
  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);

  protected readonly list = new ServerResource(() => this.api.myWanted());
  /** Optional: if the profile can't be loaded, the sheet offers no styles and uses the default time zone. */
  private readonly profile = new ServerResource(() => this.api.profile());
  protected readonly tz = computed(() => this.profile.value()?.timezone || DEFAULT_TIME_ZONE);
  protected readonly city = computed(() => this.profile.value()?.city ?? '');
  protected readonly styles = computed(() => {
    const profile = this.profile.value();
    return profile ? mergeStyleOptions(profile.stylesMain, profile.stylesSecondary) : [];
  });

  private readonly states = new OptimisticUpdates<BoardState>();
  protected readonly error = this.states.error;
  protected readonly undo = new UndoBarState<WantedPost>();

  protected readonly groups = computed(() => {
    const cards = (this.list.value() ?? [])
      .map((post) => ({ ...post, ...this.states.of(post.id) }))
      .sort((one, other) => other.createdAt.localeCompare(one.createdAt))
      .map((post) => wantedCard(post, Date.now(), this.tz()));
    const [open, closed] = [true, false].map((isOpen) =>
      cards.filter(({ phase }) => (phase === 'open') === isOpen),
    );
    return [
      { title: msg('In bacheca'), cards: open },
      { title: msg('Chiusi'), cards: closed },
    ].filter((group) => group.cards.length);
  });

  protected readonly sheetOpen = signal(false);
  /** The post being edited; null for a new one. */
  protected readonly editing = signal<WantedPost | null>(null);
  private readonly newDraft = signal(wantedDraftFromPost(null, ''));
  private readonly changedDraft = linkedSignal(() => wantedDraftFromPost(this.editing(), untracked(this.tz)));
  /** Kept outside the sheet, so that unsaved text survives closing it. */
  protected readonly draft = computed(() => (this.editing() ? this.changedDraft : this.newDraft));

  constructor() {
    new InPageHistory();
  }

  protected isBusy({ id }: WantedPost): boolean {
    return this.states.of(id) !== undefined;
  }

  protected edit(post: WantedPost | null): void {
    this.editing.set(post);
    this.sheetOpen.set(true);
  }

  protected saved(post: WantedPost): void {
    this.list.update((posts) => [post, ...posts.filter(({ id }) => id !== post.id)]);
    if (!this.editing()) this.newDraft.set(wantedDraftFromPost(null, ''));
    this.sheetOpen.set(false);
  }

  protected removed(id: string): void {
    this.list.update((posts) => posts.filter((post) => post.id !== id));
    if (this.undo.current()?.id === id) this.undo.take();
    this.sheetOpen.set(false);
  }

  protected close(post: WantedPost): void {
    if (this.isBusy(post)) return;
    this.undo.show(post);
    this.change(post, { status: 'PAUSED' }, msg('Non ho chiuso «{title}»: {reason}'));
  }

  protected undoClose(): void {
    const post = this.undo.take();
    if (post) this.putBack(post, { status: 'OPEN' });
  }

  /** Reopens a post. If its last day has passed, it gets no end date. */
  protected reopen(post: WantedPost): void {
    if (this.isBusy(post)) return;
    const isOver = post.expiresAt !== null && Date.parse(post.expiresAt) < Date.now();
    this.putBack(post, { status: 'OPEN', ...(isOver && { expiresAt: null }) });
  }

  private putBack(post: WantedPost, state: BoardState): void {
    this.change(post, state, msg('Non ho rimesso «{title}» in bacheca: {reason}'));
    // The post moves to the other list, so move the focus with it.
    const follow = () =>
      this.document.getElementById(post.id)?.querySelector('button')?.focus({ preventScroll: true });
    afterNextRender(follow, { injector: this.injector });
  }

  private change({ id, title }: WantedPost, state: BoardState, failed: string): void {
    this.states.send(id, state, this.api.updateWanted(id, state), {
      stored: (answer) => this.list.update((posts) => posts.map((post) => (post.id === id ? answer : post))),
      task: msg('cambiare «{title}»'),
      values: { title },
      fallback: msg('riprova tra poco.'),
      failed: (_, reason) => {
        if (this.undo.current()?.id === id) this.undo.take();
        return () => translate(failed, { title, reason: reason() });
      },
    });
  }
}
