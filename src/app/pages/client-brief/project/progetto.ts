import {
  Component,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
} from '@angular/core';
import { ActivatedRoute, Router, RouterLink } from '@angular/router';
import { tap } from 'rxjs';
import type { LeftDeposit, ProjectDetail, Reply } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { DeferredMutation } from '../../../core/server-state/deferred-mutation.ts';
import { errorCode } from '../../../core/http/http.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { lineupRowFromNext } from '../../../domain/artists/artist-rows.ts';
import { flashWithdrawnText } from '../../../domain/requests/flash-request-texts.ts';
import { heldDepositLines, paymentPage } from '../../../domain/requests/proposal-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Aside } from '../../../ui/aside.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { Well } from '../../../ui/well.ts';
import { BriefStore } from '../brief-store.ts';
import { openWizard } from '../open-wizard.ts';
import { ProjectClaim } from '../project-claim.ts';
import {
  isChangePending,
  isOver,
  needsOthers,
  REPLY_CLOSED_HINT,
  shownState,
  studioText,
  withdrawUndoLabel,
} from '../reply-texts.ts';
import { SentAddress } from '../sent-address.ts';
import { DepositNotPaidButton } from './deposit-not-paid-button.ts';
import { PaymentWindow } from './payment-window.ts';
import { type ProposalStep, PropostaSheet } from './proposta-sheet.ts';
import { ReplyCard } from './reply-card.ts';
import {
  canWithdraw,
  contactedText,
  hasDate,
  replaceReply,
  replyBreakdown,
  sortReplies,
  suggestionHost,
} from './reply-states.ts';
import { SentBrief } from './sent-brief.ts';

const RETRACT = {
  task: msg('ritirare la richiesta a {name}'),
  fallback: msg('Non siamo riusciti a ritirare la richiesta a {name}. Riprova.'),
};
const WITHDRAW = {
  task: msg('rinunciare alla proposta di {name}'),
  fallback: msg('Non siamo riusciti a rinunciare alla proposta di {name}. Riprova.'),
};

/** A sent project with the artists' replies, and what the client can do about them. */
@Component({
  selector: 'vl-page-client-progetto',
  imports: [
    Aside,
    Button,
    Callout,
    Card,
    DepositNotPaidButton,
    EmptyState,
    LoadingRow,
    PropostaSheet,
    ReplyCard,
    RouterLink,
    SectionTitle,
    SentAddress,
    SentBrief,
    Tr,
    UndoBar,
    Well,
  ],
  templateUrl: './progetto.html',
  styleUrl: './progetto.css',
  host: { class: 'vl-page' },
})
export class ProgettoPage {
  readonly token = input.required<string>();

  private readonly api = inject(ProjectsApi);
  private readonly back = inject(BackNavigationService);
  private readonly brief = inject(BriefStore);
  private readonly claim = inject(ProjectClaim);
  private readonly payment = inject(PaymentWindow);
  private readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);
  private readonly injector = inject(Injector);
  private readonly globalErrors = inject(GlobalErrors);
  /** Query parameters with which the next page links back here. */
  protected readonly origin = this.back.from;

  /** Null if the project no longer exists. */
  protected readonly detail = new ServerResource<ProjectDetail | null>(
    () =>
      this.api.project(this.token()).pipe(
        tap(({ project }) => {
          if (project.status === 'DRAFT') this.openDraft();
          else void this.claim.noteOpened(project);
        }),
        ignoreNotFound(),
      ),
    msg('Non siamo riusciti a caricare il progetto. Controlla la connessione e riprova.'),
  );
  /** Opens the project in the wizard if it turns out to be a draft. */
  protected readonly draft = new Mutation();
  private readonly suggested = new ServerResource(() =>
    this.suggestHost() ? this.api.suggestions(this.token(), 3) : null,
  );

  protected readonly withdrawal = new DeferredMutation();
  private readonly refusal = signal<(() => string) | null>(null);
  /** Why a withdrawal failed. */
  protected readonly pageError = computed(() => this.refusal()?.() ?? null);

  /** Id of the reply whose proposal the date sheet shows. */
  private readonly proposalFor = signal<string | null>(null);
  protected readonly choosing = signal(false);
  protected readonly propStep = signal<ProposalStep>('date');
  protected readonly dateChoice = signal<string | null>(null);
  protected readonly answer = new Mutation<'accept' | 'change'>(this.choosing);
  /**
   * Removes the message about a choice that wasn't saved. Called when the client looks at the dates again.
   */
  private takeBackOutdated?: () => void;

  protected readonly replies = computed(() =>
    sortReplies(
      (this.detail.value()?.replies ?? []).map((reply) =>
        this.withdrawal.has(reply.submissionId) ? { ...reply, state: 'WITHDRAWN' } : reply,
      ),
    ),
  );
  protected readonly contacted = computed(() => {
    const project = this.detail.value()?.project;
    return contactedText(this.replies().length, project && studioText(project));
  });
  /** Whether a date or a deposit has been agreed with any artist. */
  protected readonly settled = computed(
    () =>
      this.replies().some(({ state, held, lost }) => hasDate(state) || held || lost) ||
      Boolean(this.detail.value()?.leftDeposits?.length),
  );
  /** Whether no artist can respond any more. */
  protected readonly over = computed(() => {
    const project = this.detail.value()?.project;
    return project !== undefined && isOver(project, this.replies());
  });
  protected readonly needsOthers = computed(() => {
    const project = this.detail.value()?.project;
    return project !== undefined && needsOthers(project, this.replies());
  });
  protected readonly overText = REPLY_CLOSED_HINT;
  protected readonly leftLines = (left: LeftDeposit) => heldDepositLines(left, left.artist.displayName, true);
  protected readonly searching = new Mutation();
  protected readonly breakdown = computed(() =>
    replyBreakdown(this.replies().map((reply) => shownState(reply))),
  );
  /**
   * Id of the reply under which other artists are suggested. Null while a studio may still assign the project to
   * another of its own artists.
   */
  protected readonly suggestHost = computed(() =>
    this.detail.value()?.project.targetStudio && !this.over()
      ? null
      : suggestionHost(this.detail.value()?.replies ?? []),
  );
  protected readonly suggestions = computed(() =>
    (this.suggested.value() ?? []).map((artist) => lineupRowFromNext(artist)),
  );
  protected readonly proposalReply = computed(
    () =>
      this.replies().find(
        ({ submissionId, state }) => submissionId === this.proposalFor() && state === 'PROPOSAL',
      ) ?? null,
  );
  /** The flash design that the project is for. */
  protected readonly flash = computed(() => {
    const source = this.detail.value()?.project.source;
    return source?.kind === 'FLASH' ? source : null;
  });

  constructor() {
    new InPageHistory();
    pollWhileVisible(() => this.detail.refresh());
    // Scroll to the reply that the client has tapped in the list of projects.
    const { fragment } = inject(ActivatedRoute).snapshot;
    const arrival = effect(() => {
      if (!this.detail.value()) return;
      arrival.destroy();
      if (fragment) this.reveal(fragment, false);
    });
    // The client may have decided on another device, or the artist may have changed the proposal.
    effect(() => {
      if (this.choosing() && !this.proposalReply()) this.choosing.set(false);
    });
    effect(() => {
      const held = this.withdrawal.pending()?.id;
      const isTooLate = (this.detail.value()?.replies ?? []).some(
        ({ submissionId, state }) => submissionId === held && !canWithdraw(state),
      );
      // Send the withdrawal now. The server refuses it, and its reason is then shown at once instead of after
      // the undo period.
      if (isTooLate) untracked(() => this.withdrawal.flush());
    });
  }

  protected openDraft(): void {
    this.draft.send(this.brief.openDraft(this.token()), {
      task: null,
      fallback: msg('Non siamo riusciti ad aprire la bozza. Controlla la connessione e riprova.'),
      done: (draft) => void openWizard(this.brief, this.router, draft, { replaceUrl: true }),
    });
  }

  /** Copies the brief and opens it to any artist. */
  protected searchOthers(): void {
    if (this.searching.busy()) return;
    const copy = this.brief
      .duplicate(this.token())
      .then(() => this.brief.start({ mode: 'discovery' }))
      .then(() => ({ missing: [...this.brief.missing()] }));
    this.searching.send(copy, {
      task: msg('creare la copia del progetto'),
      fallback: msg('Non siamo riusciti a creare la copia. Controlla la connessione e riprova.'),
      done: (draft) => void openWizard(this.brief, this.router, draft),
    });
  }

  protected goProjects(): void {
    void this.back.jump('/app/progetti');
  }

  protected goAgenda(): void {
    void this.back.jump('/app/appuntamenti');
  }

  protected onAnswered(reply: Reply): void {
    this.replace(reply);
    this.openThread(reply);
  }

  /** If the sheet is opened again for the same artist, it keeps its step and the selected date. */
  protected openProposal({ submissionId }: Reply): void {
    if (this.proposalFor() !== submissionId) {
      this.proposalFor.set(submissionId);
      this.forgetChoice();
    }
    this.answer.clearError();
    this.takeBackOutdated?.();
    this.choosing.set(true);
  }

  /** Clears the error, because it was about another date. */
  protected chooseDate(slotId: string | null): void {
    this.dateChoice.set(slotId);
    this.answer.clearError();
  }

  protected accept(slotId: string): void {
    const reply = this.proposalReply();
    if (!reply || this.answer.busy()) return;
    const knownPage = paymentPage(reply.proposal?.deposit);
    const window = knownPage ? this.payment.prepare() : null;
    const slot = reply.proposal?.slots.find(({ id }) => id === slotId);
    const accepted = this.api
      .acceptDate(this.token(), reply.artist.slug, { slotId, city: slot?.place?.city })
      .pipe(tap({ error: () => window?.close() }));
    this.answer.send(accepted, {
      what: 'accept',
      task: msg('confermare la data con {name}'),
      values: { name: reply.artist.displayName },
      fallback: msg('Non siamo riusciti a confermare la data. Riprova.'),
      stored: ({ reply, appointment: { deposit } }) => {
        // The client may have paid for another date since this page was loaded.
        const isToPay = deposit?.state === 'DUE' && !reply.held;
        const page = isToPay ? (paymentPage(deposit) ?? knownPage) : null;
        if (page) this.payment.show(page, window);
        else window?.close();
      },
      done: (answer) => {
        this.replace(answer.reply);
        this.choosing.set(false);
        this.forgetChoice();
        this.reveal(answer.reply.submissionId);
      },
      failed: (error) => {
        if (!errorCode(error)) return;
        this.forgetChoice();
        this.detail.refresh();
        this.closeIfOutdated(error);
      },
    });
  }

  protected requestChange(): void {
    const reply = this.proposalReply();
    if (!reply || this.answer.busy()) return;
    if (isChangePending(reply)) {
      this.openThread(reply, { modifica: '1' });
      return;
    }
    this.answer.send(this.api.requestChange(this.token(), reply.artist.slug), {
      what: 'change',
      task: msg('chiedere la modifica a {name}'),
      values: { name: reply.artist.displayName },
      fallback: msg('Non siamo riusciti a chiedere la modifica. Riprova.'),
      done: (changed) => {
        this.replace(changed);
        this.choosing.set(false);
        this.openThread(changed, { modifica: '1' });
      },
      failed: (error) => this.closeIfOutdated(error),
    });
  }

  /** Closes the sheet if the proposal has changed meanwhile, and shows the reason outside of it. */
  private closeIfOutdated(error: unknown): void {
    if (errorCode(error) !== 'STATE_CHANGED' || !this.choosing()) return;
    this.choosing.set(false);
    this.takeBackOutdated = this.globalErrors.show(() =>
      translate('La tua scelta non è stata registrata: nel frattempo la proposta è cambiata.'),
    );
  }

  protected withdraw(reply: Reply, label?: string): void {
    if (this.answer.busy()) return;
    const { submissionId, artist } = reply;
    this.choosing.set(false);
    this.refusal.set(null);
    const name = artist.displayName;
    this.withdrawal.hold({
      id: submissionId,
      label: label ?? withdrawUndoLabel(reply),
      request: () =>
        this.api.withdraw(this.token(), artist.slug).pipe(tap((withdrawn) => this.replace(withdrawn))),
      ...(reply.state === 'WAITING' ? RETRACT : WITHDRAW),
      values: { name },
      failed: (reason) => {
        this.refusal.set(reason);
        this.detail.refresh();
      },
    });
    this.detail.refresh();
  }

  /** For a flash design, the undo bar names the design instead of the artist. */
  protected withdrawRequest(reply: Reply): void {
    const flash = this.flash();
    this.withdraw(reply, flash ? flashWithdrawnText(flash.title) : undefined);
  }

  private replace(reply: Reply): void {
    this.detail.update((detail) => detail && { ...detail, replies: replaceReply(detail.replies, reply) });
  }

  /** Scrolls to a reply, because it may have moved up in the list. */
  private reveal(submissionId: string, smooth = true): void {
    afterNextRender(() => this.scroll.scrollToId(submissionId, smooth), { injector: this.injector });
  }

  private forgetChoice(): void {
    this.propStep.set('date');
    this.dateChoice.set(null);
  }

  protected openThread({ artist }: Reply, query = {}): void {
    const queryParams = { ...this.origin(), ...query };
    void this.router.navigate(['/app/progetti', this.token(), artist.slug], { queryParams });
  }
}
