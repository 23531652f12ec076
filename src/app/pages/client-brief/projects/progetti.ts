import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { defer, firstValueFrom } from 'rxjs';
import type { Project } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { DeferredMutation } from '../../../core/server-state/deferred-mutation.ts';
import { httpStatus } from '../../../core/http/http.ts';
import { renderIncrementally } from '../../../core/lists/incremental-rendering.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ResponseCache } from '../../../core/server-state/response-cache.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { GUEST_PROJECT_TEXT } from '../../../domain/brief/guest-project.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { BriefStore } from '../brief-store.ts';
import { openWizard } from '../open-wizard.ts';
import { SAVE_OFFLINE_TEXT } from '../wizard-texts.ts';
import { ProjectCardView } from './project-card.ts';
import {
  DRAFT_DELETE_FAILED_TEXT,
  DRAFT_WAS_SENT_TEXT,
  draftDeletedText,
  type ProjectCard,
  projectCards,
  withoutDeleted,
} from './project-cards.ts';

interface CardError {
  readonly token: string;
  readonly text: () => string;
  readonly retry?: () => void;
}

/** The client's projects: sent ones with the artists' replies, and drafts. */
@Component({
  selector: 'vl-page-client-progetti',
  imports: [Button, Callout, EmptyState, ErrorState, LoadingRow, ProjectCardView, Tr, UndoBar],
  templateUrl: './progetti.html',
  styleUrl: './progetti.css',
  host: { class: 'vl-page' },
})
export class ProgettiPage {
  private readonly store = inject(BriefStore);
  private readonly api = inject(ProjectsApi);
  private readonly router = inject(Router);
  protected readonly back = inject(BackNavigationService);
  protected readonly deletion = new DeferredMutation();

  protected readonly projects = new ServerResource(
    () => defer(() => this.read()),
    msg('Non siamo riusciti a caricare i tuoi progetti. Controlla la connessione e riprova.'),
    inject(ResponseCache).of('projects'),
  );
  protected readonly cards = computed(() =>
    withoutDeleted(projectCards(this.projects.value() ?? []), this.deletion),
  );

  protected readonly renderedCards = renderIncrementally(this.cards);

  /** Token of the draft that is being opened, or of the project that is being copied. */
  protected readonly taking = new Mutation<string>();
  protected readonly starting = new Mutation();
  protected readonly guestText = GUEST_PROJECT_TEXT;
  protected readonly cardError = signal<CardError | null>(null);

  constructor() {
    restoreScroll(this.renderedCards);
    pollWhileVisible(() => this.projects.refresh());
  }

  protected resume({ token }: ProjectCard): void {
    if (this.taking.busy()) return;
    this.cardError.set(null);
    this.taking.send(this.store.openDraft(token), {
      what: token,
      task: null,
      fallback: msg('Non siamo riusciti ad aprire la bozza. Riprova tra un momento.'),
      done: (project) => {
        if (project.status === 'DRAFT') void openWizard(this.store, this.router, project);
        else this.projects.load();
      },
      failed: () => this.cardError.set({ token, text: () => this.taking.error() ?? '' }),
    });
  }

  /** Creates a draft with the answers of a sent project. */
  protected duplicate({ token }: Pick<ProjectCard, 'token'>): void {
    if (this.taking.busy()) return;
    this.cardError.set(null);
    this.taking.send(this.store.duplicate(token), {
      what: token,
      task: msg('creare la copia del progetto'),
      fallback: msg('Non siamo riusciti a creare la copia. Controlla la connessione e riprova.'),
      done: (copy) => void openWizard(this.store, this.router, copy),
      failed: () => {
        const retry = () => this.duplicate({ token });
        this.cardError.set({ token, text: () => this.taking.error() ?? '', retry });
      },
    });
  }

  protected remove(card: ProjectCard): void {
    const { token, title } = card;
    if (this.taking.what() === token) return;
    this.deletion.hold({
      id: token,
      label: draftDeletedText(title),
      request: () => this.deleteNow(token),
      task: msg('eliminare la bozza «{title}»'),
      values: { title },
      fallback: DRAFT_DELETE_FAILED_TEXT,
      failed: (reason, error) => {
        const status = httpStatus(error);
        const wasSent = status === 400;
        const retry = () => {
          this.remove(card);
          this.deletion.flush();
        };
        const text = wasSent ? () => translate(DRAFT_WAS_SENT_TEXT) : reason;
        this.cardError.set({ token, text, ...(!wasSent && { retry }) });
        if (wasSent) this.projects.refresh();
      },
    });
    this.cardError.set(null);
    // Refresh now, because that also renews the session. If the page is closed before the deletion is sent,
    // there is no time left to renew it.
    this.projects.refresh();
  }

  protected startNew(): void {
    if (this.starting.busy()) return;
    this.starting.send(this.store.startNew(), {
      task: msg('iniziare un altro progetto'),
      fallback: SAVE_OFFLINE_TEXT,
      done: () => void this.router.navigateByUrl('/app/progetti/brief'),
      failed: () => () => translate(SAVE_OFFLINE_TEXT),
    });
  }

  private async read(): Promise<Project[]> {
    await this.store.restore();
    await this.store.flush();
    const asked = firstValueFrom(this.api.myProjects(this.store.knownTokens()));
    const [projects] = await Promise.all([asked, this.store.claimForAccount()]);
    return projects;
  }

  private async deleteNow(token: string): Promise<void> {
    await this.store.deleteDraft(token);
    this.projects.update((projects) => projects.filter(({ publicToken }) => publicToken !== token));
  }
}
