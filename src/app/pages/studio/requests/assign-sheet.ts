import { Component, computed, inject, input, linkedSignal, output } from '@angular/core';
import { of, switchMap, tap } from 'rxjs';
import type { StudioRequest } from '../../../../../contract/studio-requests.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { errorCode, errorText } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FitReasons } from '../../../ui/fit-reasons.ts';
import { formState } from '../../../ui/form-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { OptionList } from '../../../ui/option-list.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { StudioStore } from '../studio-store.ts';
import {
  type AssignCandidateView,
  assignCandidateView,
  defaultCandidateId,
  sortAssignCandidates,
} from './candidates.ts';

@Component({
  selector: 'vl-studio-assign-sheet',
  imports: [
    BadgeLabel,
    Button,
    Callout,
    Card,
    EmptyState,
    ErrorState,
    FitReasons,
    LoadingRow,
    OptionList,
    Sheet,
    SheetTitle,
    StickyBar,
    StudioLoadError,
    Tr,
  ],
  templateUrl: './assign-sheet.html',
  styleUrl: './assign-sheet.css',
})
export class AssignSheet {
  readonly studioId = input.required<string>();
  readonly request = input.required<StudioRequest>();
  readonly assigned = output<StudioRequest>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  private readonly store = inject(StudioStore);
  /** Whether to sort the members by fit and preselect the best one. Otherwise they are listed by name. */
  private readonly suggests = computed(() => this.store.preferences()?.autoSuggestArtist !== false);
  protected readonly detail = new ServerResource(() => this.api.request(this.studioId(), this.request().id));
  protected readonly failed = computed(() => this.detail.error() !== null);
  protected readonly candidates = computed(() => {
    const candidates = this.detail.value()?.candidates;
    if (!candidates) return null;
    return this.suggests() ? sortAssignCandidates(candidates) : candidates.map(assignCandidateView);
  });
  /** Id of the selected member. Kept when the candidates are reloaded. */
  protected readonly choice = linkedSignal<readonly AssignCandidateView[] | null, string | null>({
    source: this.candidates,
    computation: (candidates, before) => {
      const chosen = before?.value ?? null;
      if (candidates?.some(({ memberId }) => memberId === chosen)) return chosen;
      return candidates && this.suggests() ? defaultCandidateId(candidates, this.known()) : null;
    },
  });
  protected readonly chosenName = computed(
    () => this.candidates()?.find(({ memberId }) => memberId === this.choice())?.name ?? null,
  );
  protected readonly sending = new Mutation();
  /**
   * The request as the user knows it. If a colleague has changed it since, the sheet says so before the user
   * decides.
   */
  private readonly known = formState<StudioRequest>(() => this.request());
  protected readonly news = computed(() => {
    const [known, now] = [this.known(), this.detail.value()];
    if (!now || (now.state === known.state && now.assignee?.id === known.assignee?.id)) return null;
    if (now.state === 'ARCHIVED') return translate('Nel frattempo è stata chiusa.');
    const name = now.assignee?.name;
    return name
      ? translate('Nel frattempo è stata assegnata a {name}.', { name })
      : translate('Nel frattempo è tornata tra quelle da assegnare.');
  });

  protected retry(): void {
    this.detail.load();
  }

  protected close(): void {
    if (!this.sending.busy()) this.closed.emit();
  }

  protected assign(): void {
    const [request, memberId] = [this.detail.value(), this.choice()];
    if (!request || !memberId) return;
    const at = [this.studioId(), request.id] as const;
    // Reopen a closed request first. If only the assignment fails, a retry doesn't reopen it again.
    const open =
      request.state === 'ARCHIVED' ? this.api.reopenRequest(...at).pipe(tap(this.onReopened)) : of(request);
    // With `from`, the server refuses the assignment if a colleague was faster.
    const assign = ({ assignee }: StudioRequest) =>
      this.api.assignRequest(...at, { memberId, from: assignee?.id ?? null });
    this.sending.send(open.pipe(switchMap(assign)), {
      task: msg('assegnare la richiesta di {name}'),
      values: { name: request.clientName },
      fallback: msg('Controlla la connessione e riprova: la scelta resta qui.'),
      failed: (error) =>
        errorCode(error) === 'STATE_CHANGED' ? () => this.news() ?? errorText(error) : undefined,
      done: (updated) => this.assigned.emit(updated),
    });
  }

  private readonly onReopened = (reopened: StudioRequest): void => {
    this.known.set(reopened);
    this.detail.update((detail) => ({ ...detail, ...reopened }));
  };
}
