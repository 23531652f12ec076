import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { type Observable, catchError, of, switchMap } from 'rxjs';
import type { StudioRequest } from '../../../../../contract/studio-requests.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { briefRows } from '../../../domain/brief/brief-rows.ts';
import { leftDepositText } from '../../../domain/requests/proposal-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Aside } from '../../../ui/aside.ts';
import { BriefpienoSheet } from '../../../ui/briefpieno-sheet.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { PhotoGrid } from '../../../ui/photo-grid.ts';
import { PhotoViewerSheet } from '../../../ui/photo-viewer-sheet.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { requestQuotes } from '../../artist-requests/request-details.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { AssignSheet } from './assign-sheet.ts';
import { StudioRequestCardView } from './request-card.ts';
import {
  contactNoteText,
  formerAssigneeText,
  requestReferences,
  studioContactRows,
  studioRequestActions,
  studioRequestEvents,
} from './request-details.ts';
import { studioRequestCard } from './request-texts.ts';

/** A request at the studio's desk, with its brief, its history and the assigned artist. */
@Component({
  selector: 'vl-page-studio-richiesta',
  imports: [
    Aside,
    AssignSheet,
    BriefpienoSheet,
    Button,
    Callout,
    DividedList,
    DividedRow,
    EmptyState,
    ListGroup,
    ListRow,
    LoadingRow,
    PhotoGrid,
    PhotoViewerSheet,
    RouterLink,
    SectionTitle,
    StickyBar,
    StudioLoadError,
    StudioRequestCardView,
    Tr,
    UndoBar,
  ],
  templateUrl: './request.html',
  styleUrl: './request.css',
  host: { class: 'vl-page' },
})
export class StudioRequestPage {
  readonly id = input.required<string>();
  readonly requestId = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly auth = inject(AuthService);
  private readonly context = studioPageContext(this.id);
  private readonly store = this.context.store;
  private readonly permissions = computed(() => this.context.studio()?.permissions ?? null);
  private readonly ownOnly = computed(() => this.permissions()?.ownOnly === true);

  protected readonly request = new ServerResource(() => this.api.request(this.id(), this.requestId()));
  protected readonly detail = this.request.value;
  protected readonly missingText = computed(() =>
    this.ownOnly()
      ? translate('Questa richiesta non è più assegnata a te, oppure non c’è più.')
      : translate('Questa richiesta non c’è più.'),
  );
  /** View model of the request. */
  protected readonly shown = computed(() => {
    const request = this.detail();
    if (!request) return null;
    const [now, zone] = [Date.now(), this.context.tz()];
    const { conceptText, notes } = request.brief;
    return {
      card: { ...studioRequestCard(request, now, zone, this.ownOnly()), cta: '' },
      references: requestReferences(request),
      quotes: requestQuotes({ conceptText, notes }),
      briefRows: briefRows(request.brief),
      contacts: studioContactRows(request),
      contactNote: contactNoteText(request),
      leftDeposits: (request.leftDeposits ?? []).map(leftDepositText),
      events: studioRequestEvents(request, now, zone),
      former: formerAssigneeText(request),
    };
  });
  protected readonly pictures = computed(() =>
    (this.shown()?.references ?? []).map(({ url, alt }) => ({ src: url, alt })),
  );
  protected readonly pictureUrls = computed(() => this.pictures().map(({ src }) => src));
  protected readonly actions = computed(() => {
    const request = this.detail();
    if (!request || !this.permissions()) return null;
    const myMemberId = this.context.studio()?.memberId ?? null;
    const viewer = { ownOnly: this.ownOnly(), myMemberId, isArtist: this.auth.isArtist() };
    return studioRequestActions(request, viewer);
  });

  protected readonly isBriefOpen = signal(false);
  /** The request as it was when the sheet opened. The sheet itself shows what has changed since. */
  protected readonly assigning = signal<StudioRequest | null>(null);
  protected readonly viewer = signal<number | null>(null);
  protected readonly viewed = computed(() => this.shown()?.references[this.viewer() ?? 0]);
  protected readonly sending = new Mutation<'archive' | 'reopen'>();
  protected readonly undo = new UndoBarState<{ readonly label: string }>();

  constructor() {
    new InPageHistory();
    pollWhileVisible(() => this.request.refresh());
  }

  protected openAssign(): void {
    this.sending.clearError();
    this.assigning.set(this.detail());
  }

  protected onAssigned(): void {
    this.assigning.set(null);
    this.undo.take();
    this.request.refresh();
    this.store.refreshQuietly();
  }

  protected archive(): void {
    this.send(
      'archive',
      this.api.archiveRequest(this.id(), this.requestId(), { from: this.detail()?.assignee?.id ?? null }),
      msg('Non siamo riusciti ad archiviarla. Controlla la connessione e riprova.'),
      () => this.undo.show({ label: translate('Richiesta archiviata') }),
    );
  }

  protected reopen(): void {
    const isUndo = this.undo.take() !== null;
    this.send(
      'reopen',
      this.api.reopenRequest(this.id(), this.requestId()),
      isUndo
        ? msg('Non siamo riusciti ad annullare. La trovi in Chiuse: riaprila da qui.')
        : msg('Non siamo riusciti a riaprirla. Controlla la connessione e riprova.'),
    );
  }

  /** Runs an action and reloads the request. The buttons stay disabled until the page shows the result. */
  private send(
    what: 'archive' | 'reopen',
    action: Observable<unknown>,
    fallback: string,
    after?: () => void,
  ): void {
    const reading = this.api.request(this.id(), this.requestId()).pipe(catchError(() => of(null)));
    this.sending.send(action.pipe(switchMap(() => reading)), {
      what,
      task: what === 'archive' ? msg('archiviare la richiesta') : msg('riaprire la richiesta'),
      fallback,
      stored: () => this.store.refreshQuietly(),
      done: (request) => {
        if (request) this.request.set(request);
        else this.request.refresh();
        after?.();
      },
    });
  }
}
