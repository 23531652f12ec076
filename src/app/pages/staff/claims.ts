import { Component, computed, effect, inject, input, linkedSignal, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type Observable, forkJoin, map } from 'rxjs';
import type { ProfileClaim, UnclaimedProfile } from '../../../../contract/admin.ts';
import { REJECTION_NOTE_MAX } from '../../../../contract/limits.ts';
import { AdminApi } from '../../core/api/admin-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { httpStatus, isNoResponseError } from '../../core/http/http.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
import { joinParts } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Chip } from '../../ui/chip.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { Tr } from '../../ui/tr.ts';
import { AdminClaimCard } from './claims/claim-card.ts';
import {
  CLAIM_TABS,
  type ClaimCard,
  type ClaimTab,
  afterApproval,
  approveExplainer,
  claimCard,
  claimTab,
  claimsForTab,
  siblingClaims,
} from './claims/claim-cards.ts';
import { AdminRejectSheet } from './claims/reject-sheet.ts';
import { StaffGate } from './staff-gate.ts';
import { StaffResource } from './staff-resource.ts';
import { withOneClaimLess } from './unclaimed/unclaimed-rows.ts';
import { UnclaimedPages } from './unclaimed/unclaimed-pages.ts';

/** Claims decided while a tab is open. They stay in its list until another tab is opened. */
interface Decided {
  readonly kept: ReadonlySet<string>;
  readonly done: ReadonlyMap<string, string>;
}

const NOTHING_DECIDED: Decided = { kept: new Set(), done: new Map() };

/** Staff page for deciding who owns an artist's page. */
@Component({
  selector: 'vl-page-admin-rivendicazioni',
  imports: [AdminClaimCard, AdminRejectSheet, Chip, ChipStrip, EmptyState, StaffGate, Tr, UnclaimedPages],
  templateUrl: './claims.html',
  styleUrl: './staff.css',
  host: { class: 'vl-page' },
})
export class AdminClaimsPage {
  readonly stato = input<string>();

  private readonly api = inject(AdminApi);
  private readonly router = inject(Router);
  protected readonly back = inject(BackNavigationService);

  private readonly all = signal<readonly ProfileClaim[]>([]);
  protected readonly resource = new StaffResource(
    () => this.readClaims(),
    (claims) => this.all.set(claims),
  );
  protected readonly unclaimed = new ServerResource<UnclaimedProfile[]>(() =>
    this.resource.state() === 'ready' ? this.api.unclaimed() : null,
  );

  protected readonly tabs = CLAIM_TABS;
  protected readonly tab = computed(() => claimTab(this.stato()));
  private readonly decided = linkedSignal({ source: this.tab, computation: () => NOTHING_DECIDED });
  protected readonly armedId = linkedSignal<ClaimTab, string | null>({
    source: this.tab,
    computation: () => null,
  });
  /** Id of the claim that the last error is about. */
  private readonly failedId = linkedSignal<ClaimTab, string | null>({
    source: this.tab,
    computation: () => null,
  });
  protected readonly approving = new Mutation<string>();

  protected readonly isRejecting = signal(false);
  /**
   * The claim whose sheet was opened last. Kept after closing, so that the typed reason is still there when
   * the sheet is reopened.
   */
  protected readonly toReject = signal<ProfileClaim | null>(null);
  protected readonly reason = signal('');
  protected readonly rejecting = new Mutation(this.isRejecting);

  protected readonly cards = computed(() => {
    const now = Date.now();
    return claimsForTab(this.all(), this.tab().status, this.decided().kept).map((claim) =>
      claimCard(claim, now),
    );
  });

  constructor() {
    new InPageHistory();
    const seo = inject(SeoService);
    effect(() =>
      seo.apply({
        title: `${translate('Rivendicazioni')} — Vellora`,
        description: translate(
          'Chi rivendica un profilo e le pagine non rivendicate, per chi gestisce Vellora.',
        ),
        path: '/admin/rivendicazioni',
        noIndex: true,
      }),
    );
  }

  protected label({ status, label }: ClaimTab): string {
    const count = this.all().filter((claim) => claim.status === status).length;
    return joinParts(translate(label), count ? String(count) : '');
  }

  protected pick({ stato }: ClaimTab): void {
    if (stato === this.tab().stato) return;
    void this.router.navigate(['/admin/rivendicazioni'], { queryParams: { stato }, replaceUrl: true });
  }

  protected explainer(card: ClaimCard): string {
    return approveExplainer(card, siblingClaims(this.all(), card.id).length);
  }

  protected errorOf({ id }: ClaimCard): string | null {
    return this.failedId() === id ? this.approving.error() : null;
  }

  protected doneText({ id }: ClaimCard): string | null {
    return this.decided().done.get(id) ?? null;
  }

  protected arm(id: string | null): void {
    this.failedId.set(null);
    this.armedId.set(id);
  }

  protected approve({ id, email, slug }: ClaimCard): void {
    this.failedId.set(null);
    this.approving.send(this.api.approveClaim(id), {
      what: id,
      task: msg('approvare la richiesta'),
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: () => {
        const siblings = siblingClaims(this.all(), id).map((claim) => claim.id);
        this.all.update((all) => afterApproval(all, id, new Date().toISOString()));
        const text = translate('Approvata. Abbiamo scritto a {email} per scegliere la password.', { email });
        this.keep([id, ...siblings], text);
        this.armedId.set(null);
        this.unclaimed.update((pages) => pages.filter((page) => page.slug !== slug));
      },
      failed: (error) => {
        this.failedId.set(id);
        if (mayBeDecided(error)) {
          this.armedId.set(null);
          this.refreshClaims(id);
        }
      },
    });
  }

  protected openReject(id: string): void {
    this.arm(null);
    if (this.toReject()?.id !== id) {
      this.reason.set('');
      this.rejecting.clearError();
    }
    this.toReject.set(this.all().find((claim) => claim.id === id) ?? null);
    this.isRejecting.set(true);
  }

  protected reject({ id }: ProfileClaim): void {
    const note = this.reason().trim().slice(0, REJECTION_NOTE_MAX) || null;
    this.rejecting.send(this.api.rejectClaim(id, note ? { note } : {}), {
      task: msg('rifiutare la richiesta'),
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: () => this.onRejected(id, note),
      failed: (error) => {
        if (mayBeDecided(error)) this.refreshClaims(id);
      },
    });
  }

  private onRejected(id: string, note: string | null): void {
    if (this.toReject()?.id === id) this.isRejecting.set(false);
    const claim = this.all().find((other) => other.id === id);
    if (!claim) return;
    const rejected = {
      ...claim,
      status: 'REJECTED',
      reviewedAt: new Date().toISOString(),
      reviewNote: note,
    } as const;
    this.all.update((all) => all.map((other) => (other === claim ? rejected : other)));
    this.keep([id], translate('Rifiutata. Abbiamo scritto a {email}.', { email: claim.email }));
    this.unclaimed.update((pages) => withOneClaimLess(pages, claim.unclaimed.slug));
  }

  /** Reloads the claims after one was decided or deleted elsewhere, and keeps that one in the list. */
  private refreshClaims(id: string): void {
    this.keep([id]);
    this.readClaims().subscribe({ next: (claims) => this.all.set(claims), error: () => undefined });
  }

  /**
   * Loads the claims of all tabs. A claim that is decided in the meantime can be in two lists. The later list
   * has its new status.
   */
  private readClaims(): Observable<ProfileClaim[]> {
    return forkJoin(CLAIM_TABS.map(({ status }) => this.api.claims({ status }))).pipe(
      map((lists) => [...new Map(lists.flat().map((claim) => [claim.id, claim])).values()]),
    );
  }

  /** Keeps these claims in the list. `text` is shown on the first one. */
  private keep(ids: readonly string[], text?: string): void {
    this.decided.update(({ kept, done }) => ({
      kept: new Set([...kept, ...ids]),
      done: text ? new Map(done).set(ids[0], text) : done,
    }));
  }
}

/** Whether the claim may have been decided, elsewhere or by a request whose response was lost. */
const mayBeDecided = (error: unknown) =>
  isNoResponseError(error) || [404, 409].includes(httpStatus(error) ?? 0);
