import {
  Component,
  DestroyRef,
  Injector,
  type OnInit,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
} from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { ProjectDetail, Reply, SuggestedArtist } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { errorCode, errorText, httpStatus } from '../../../core/http.ts';
import { ScrollService } from '../../../core/scroll.ts';
import { UndoHistory } from '../../../core/undo-history.ts';
import { lineupRowFromNext } from '../../../domain/artist-rows.ts';
import { flashWithdrawnText } from '../../../domain/flash-request-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { Aside } from '../../../ui/aside.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { Well } from '../../../ui/well.ts';
import { BriefStore } from '../brief-store.ts';
import { HeldBack } from '../../../core/held-back.ts';
import { openWizard } from '../open-wizard.ts';
import { paymentPage } from '../../../domain/proposal-texts.ts';
import { isChangePending, withdrawUndoLabel } from '../reply-texts.ts';
import { PaymentWindow } from './payment-window.ts';
import { type ProposalStep, PropostaSheet } from './proposta-sheet.ts';
import { ReplyCard } from './reply-card.ts';
import { contactedText, replaceReply, replyBreakdown, sortReplies, suggestionHost } from './reply-states.ts';
import { SentBrief } from './sent-brief.ts';

/** What each artist answered to a project, and what the client says to that. */
@Component({
  selector: 'vl-project-replies',
  imports: [
    Aside,
    Button,
    Callout,
    EmptyState,
    LoadingRow,
    PropostaSheet,
    ReplyCard,
    SectionTitle,
    SentBrief,
    Tr,
    UndoBar,
    Well,
  ],
  templateUrl: './project-replies.html',
  styleUrl: './project-replies.css',
  host: { class: 'vl-page' },
})
export class ProjectReplies implements OnInit {
  readonly token = input.required<string>();

  private readonly api = inject(ProjectsApi);
  private readonly back = inject(BackNavigationService);
  private readonly brief = inject(BriefStore);
  private readonly payment = inject(PaymentWindow);
  private readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);
  /** The query with which the next page leads back here. */
  protected readonly origin = computed(() => this.back.from());

  protected readonly status = signal<'loading' | 'ready' | 'error'>('loading');
  protected readonly loadError = signal('');
  /** The project can't be shown at all. */
  protected readonly loadFatal = signal(false);
  protected readonly data = signal<ProjectDetail | null>(null);
  private readonly suggested = signal<readonly SuggestedArtist[]>([]);

  /** Withdrawn by the client, while the server doesn't know it yet. */
  private readonly withdrawn = signal<readonly string[]>([]);
  protected readonly withdrawal = new HeldBack();
  protected readonly pageError = signal<string | null>(null);

  /** Whose proposal the date sheet shows. */
  private readonly proposalFor = signal<string | null>(null);
  protected readonly choosing = signal(false);
  protected readonly propStep = signal<ProposalStep>('date');
  protected readonly dateChoice = signal<string | null>(null);
  protected readonly busy = signal<'accept' | 'change' | null>(null);
  /** Belongs to the date that was chosen then. */
  protected readonly sheetError = linkedSignal<string | null, string | null>({
    source: this.dateChoice,
    computation: () => null,
  });

  protected readonly replies = computed(() =>
    sortReplies(
      (this.data()?.replies ?? []).map((reply) =>
        this.withdrawn().includes(reply.submissionId) ? { ...reply, state: 'WITHDRAWN' } : reply,
      ),
    ),
  );
  protected readonly contacted = computed(() =>
    contactedText(this.replies().length, this.data()?.project.targetStudio?.name),
  );
  protected readonly breakdown = computed(() => replyBreakdown(this.replies().map(({ state }) => state)));
  protected readonly suggestHost = computed(() => suggestionHost(this.data()?.replies ?? []));
  protected readonly suggestions = computed(() =>
    this.suggested().map((artist) => lineupRowFromNext(artist)),
  );
  protected readonly proposalReply = computed(
    () => this.replies().find(({ submissionId }) => submissionId === this.proposalFor()) ?? null,
  );
  /** The design that the project asks for. */
  protected readonly flash = computed(() => {
    const source = this.data()?.project.source;
    return source?.kind === 'FLASH' ? source : null;
  });

  constructor() {
    new UndoHistory();
  }

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    this.status.set('loading');
    try {
      const detail = await firstValueFrom(this.api.project(this.token()));
      if (detail.project.status === 'DRAFT') {
        await this.openDraft();
        return;
      }
      this.data.set(detail);
      this.status.set('ready');
      await this.loadSuggestions();
    } catch (error) {
      const status = httpStatus(error);
      if (status === 404) {
        this.showLoadError(translate('Questo progetto non esiste più.'), true);
        return;
      }
      const fallback = translate(
        'Non siamo riusciti a caricare il progetto. Controlla la connessione e riprova.',
      );
      this.showLoadError(errorText(error, fallback), status === 403);
    }
  }

  protected goProjects(): void {
    void this.back.jump('/app/progetti');
  }

  protected goAgenda(): void {
    void this.back.jump('/app/appuntamenti');
  }

  protected showAnswer(reply: Reply): void {
    this.replace(reply);
    this.openThread(reply);
  }

  /** Opened again for the same artist, the sheet is as the client left it. */
  protected openProposal({ submissionId }: Reply): void {
    if (this.proposalFor() !== submissionId) {
      this.proposalFor.set(submissionId);
      this.forgetChoice();
    }
    this.sheetError.set(null);
    this.choosing.set(true);
  }

  protected async accept(slotId: string): Promise<void> {
    const reply = this.proposalReply();
    if (!reply || this.busy()) return;
    const knownPage = paymentPage(reply.proposal?.deposit);
    const window = knownPage ? this.payment.prepare() : null;
    this.busy.set('accept');
    this.sheetError.set(null);
    try {
      const answer = await firstValueFrom(this.api.acceptDate(this.token(), reply.artist.slug, { slotId }));
      const page = paymentPage(answer.appointment.deposit) ?? knownPage;
      if (page) this.payment.show(page, window);
      this.replace(answer.reply);
      this.choosing.set(false);
      this.forgetChoice();
      this.reveal(answer.reply);
    } catch (error) {
      window?.close();
      if (errorCode(error) === 'SLOT_TAKEN') {
        this.forgetChoice();
        void this.refreshReplies();
      }
      this.sheetError.set(errorText(error, translate('Non siamo riusciti a confermare la data. Riprova.')));
    } finally {
      this.busy.set(null);
    }
  }

  protected async requestChange(): Promise<void> {
    const reply = this.proposalReply();
    if (!reply || this.busy()) return;
    if (isChangePending(reply)) {
      this.openThread(reply, { modifica: '1' });
      return;
    }
    this.busy.set('change');
    this.sheetError.set(null);
    try {
      const answer = await firstValueFrom(this.api.requestChange(this.token(), reply.artist.slug));
      this.replace(answer);
      this.choosing.set(false);
      this.openThread(answer, { modifica: '1' });
    } catch (error) {
      this.sheetError.set(errorText(error, translate('Non siamo riusciti a chiedere la modifica. Riprova.')));
    } finally {
      this.busy.set(null);
    }
  }

  protected withdraw(reply: Reply | null, label?: string): void {
    if (!reply || this.busy()) return;
    const { submissionId, artist } = reply;
    this.choosing.set(false);
    this.pageError.set(null);
    this.withdrawal.hold({
      label: label ?? withdrawUndoLabel(artist.displayName),
      undo: () => this.showWithdrawn(submissionId, false),
      send: () => void this.sendWithdrawal(reply),
      sendOnUnload: () => this.api.withdrawOnUnload(this.token(), artist.slug),
    });
    this.showWithdrawn(submissionId, true);
  }

  /** From its card, a request for a design is withdrawn by the design's name. */
  protected withdrawRequest(reply: Reply): void {
    const flash = this.flash();
    this.withdraw(reply, flash ? flashWithdrawnText(flash.title) : undefined);
  }

  private async sendWithdrawal({ submissionId, artist }: Reply): Promise<void> {
    try {
      this.replace(await firstValueFrom(this.api.withdraw(this.token(), artist.slug)));
    } catch (error) {
      const fallback = translate('Non siamo riusciti a rinunciare alla proposta di {name}. Riprova.', {
        name: artist.displayName,
      });
      this.pageError.set(errorText(error, fallback));
    } finally {
      this.showWithdrawn(submissionId, false);
    }
  }

  private showWithdrawn(submissionId: string, isWithdrawn: boolean): void {
    this.withdrawn.update((ids) => [
      ...ids.filter((id) => id !== submissionId),
      ...(isWithdrawn ? [submissionId] : []),
    ]);
  }

  private async openDraft(): Promise<void> {
    try {
      const draft = await this.brief.openDraft(this.token());
      if (!this.destroyRef.destroyed) await openWizard(this.brief, this.router, draft, { replaceUrl: true });
    } catch {
      this.showLoadError(
        translate('Non siamo riusciti ad aprire la bozza. Controlla la connessione e riprova.'),
      );
    }
  }

  private showLoadError(text: string, isFatal = false): void {
    this.loadError.set(text);
    this.loadFatal.set(isFatal);
    this.status.set('error');
  }

  private async loadSuggestions(): Promise<void> {
    if (!this.suggestHost()) return;
    this.suggested.set(await firstValueFrom(this.api.suggestions(this.token(), 3)).catch(() => []));
  }

  /** The page stays as it is when this fails. */
  private async refreshReplies(): Promise<void> {
    const detail = await firstValueFrom(this.api.project(this.token())).catch(() => null);
    if (detail) this.data.set(detail);
  }

  private replace(reply: Reply): void {
    this.data.update((data) => data && { ...data, replies: replaceReply(data.replies, reply) });
  }

  /** What is settled moves up in the list, out of sight of whoever read on below. */
  private reveal({ submissionId }: Reply): void {
    afterNextRender(() => this.scroll.scrollToId(submissionId, true), { injector: this.injector });
  }

  private forgetChoice(): void {
    this.propStep.set('date');
    this.dateChoice.set(null);
  }

  private openThread({ artist }: Reply, query = {}): void {
    if (this.destroyRef.destroyed) return;
    const queryParams = { ...this.origin(), ...query };
    void this.router.navigate(['/app/progetti', this.token(), artist.slug], { queryParams });
  }
}
