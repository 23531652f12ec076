import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { Project } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { errorText, httpStatus } from '../../../core/http.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { BriefStore } from '../brief-store.ts';
import { HeldBack } from '../../../core/held-back.ts';
import { openWizard } from '../open-wizard.ts';
import { SAVE_OFFLINE_TEXT } from '../wizard-texts.ts';
import { ProjectCardView } from './project-card.ts';
import {
  draftDeletedText,
  draftDeleteErrorText,
  type ProjectCard,
  projectCards,
  withoutDeleted,
} from './project-cards.ts';

type ProjectsState = 'loading' | 'error' | 'ready';

interface CardError {
  readonly token: string;
  readonly text: string;
  readonly retry?: () => void;
}

/** The client's projects: those that were sent, with the artists' replies, and the drafts. */
@Component({
  selector: 'vl-page-client-progetti',
  imports: [Button, Callout, EmptyState, Failure, LoadingRow, ProjectCardView, Tr, UndoBar],
  templateUrl: './progetti.html',
  styleUrl: './progetti.css',
  host: { class: 'vl-page' },
})
export class ProgettiPage {
  private readonly store = inject(BriefStore);
  private readonly api = inject(ProjectsApi);
  private readonly router = inject(Router);
  protected readonly back = inject(BackNavigationService);
  protected readonly deletion = new HeldBack();

  protected readonly state = signal<ProjectsState>('loading');
  private readonly items = signal<readonly Project[]>([]);
  /** Drafts that are being deleted, or will be. */
  private readonly hidden = signal<ReadonlySet<string>>(new Set());
  protected readonly cards = computed(() => withoutDeleted(projectCards(this.items()), this.hidden()));

  private readonly opening = signal<string | null>(null);
  private readonly copying = signal<string | null>(null);
  protected readonly busy = computed(() => this.opening() ?? this.copying());
  protected readonly cardError = signal<CardError | null>(null);
  protected readonly startError = signal('');
  private isStarting = false;

  constructor() {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.state.set('loading');
    try {
      await this.store.restore();
      await this.store.flush();
      await Promise.all([this.readProjects(), this.store.claimForAccount()]);
      this.state.set('ready');
    } catch {
      this.state.set('error');
    }
  }

  protected async resume({ token }: ProjectCard): Promise<void> {
    if (this.busy() !== null) return;
    this.opening.set(token);
    this.cardError.set(null);
    try {
      const project = await this.store.openDraft(token);
      if (project.status === 'DRAFT') await openWizard(this.store, this.router, project);
      else await this.load();
    } catch {
      const text = translate('Non siamo riusciti ad aprire la bozza. Riprova tra un momento.');
      this.cardError.set({ token, text });
    } finally {
      this.opening.set(null);
    }
  }

  /** A new draft with the answers of a project that was sent. */
  protected async duplicate({ token }: Pick<ProjectCard, 'token'>): Promise<void> {
    if (this.busy() !== null) return;
    this.copying.set(token);
    this.cardError.set(null);
    try {
      await openWizard(this.store, this.router, await this.store.duplicate(token));
    } catch (error) {
      const fallback = translate('Non siamo riusciti a creare la copia. Controlla la connessione e riprova.');
      const retry = () => void this.duplicate({ token });
      this.cardError.set({ token, text: errorText(error, fallback), retry });
    } finally {
      this.copying.set(null);
    }
  }

  protected remove({ token, title }: ProjectCard): void {
    if (this.opening() === token) return;
    this.deletion.hold({
      label: draftDeletedText(title),
      send: () => void this.deleteNow(token),
      sendOnUnload: () => this.store.deleteDraftOnUnload(token),
      undo: () => this.hide(token, false),
    });
    this.cardError.set(null);
    this.hide(token);
  }

  protected async startNew(): Promise<void> {
    if (this.isStarting) return;
    this.isStarting = true;
    this.startError.set('');
    try {
      await this.store.startNew();
      await this.router.navigateByUrl('/app/progetti/brief');
    } catch {
      this.startError.set(translate(SAVE_OFFLINE_TEXT));
    } finally {
      this.isStarting = false;
    }
  }

  private async deleteNow(token: string): Promise<void> {
    this.hide(token);
    try {
      await this.store.deleteDraft(token);
      this.items.update((items) => items.filter(({ publicToken }) => publicToken !== token));
    } catch (error) {
      const status = httpStatus(error);
      const wasSent = status === 400;
      const retry = () => {
        this.cardError.set(null);
        void this.deleteNow(token);
      };
      this.cardError.set({ token, text: draftDeleteErrorText(status), ...(!wasSent && { retry }) });
      if (wasSent) await this.readProjects().catch(() => undefined);
    } finally {
      this.hide(token, false);
    }
  }

  private async readProjects(): Promise<void> {
    this.items.set(await firstValueFrom(this.api.myProjects(this.store.knownTokens())));
  }

  private hide(token: string, isHidden = true): void {
    const hidden = new Set(this.hidden());
    if (isHidden) hidden.add(token);
    else hidden.delete(token);
    this.hidden.set(hidden);
  }
}
