import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { switchMap } from 'rxjs';
import type { TeamMemberDetail } from '../../../../../contract/studio-team.ts';
import type { StudioRole } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { ROLE_LABELS } from '../../../domain/studios/studio-options.ts';
import {
  canEditMember,
  canRemoveMember,
  isToAccept,
  roleChoices,
} from '../../../domain/studios/team-rules.ts';
import { msg } from '../../../domain/translate.ts';
import {
  type SplitForm,
  WORK_SPLIT_KINDS,
  shownSplitValue,
  splitBody,
  splitValueLabel,
} from '../../../domain/studios/work-splits.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { ROLE_DESCRIPTIONS } from '../inviting.ts';
import { studioPageContext } from '../page-context.ts';
import { memberFacts } from './member-facts.ts';
import { memberStyleLine } from './members.ts';
import { MemberRemoveSheet } from './remove-sheet.ts';

const SPLIT_KINDS = Object.keys(WORK_SPLIT_KINDS) as SplitForm['kind'][];

/** A member's role, their share of the earnings and other details. */
@Component({
  selector: 'vl-page-studio-membro',
  imports: [
    Avatar,
    Callout,
    Card,
    Chevron,
    Chip,
    ChipStrip,
    ErrorState,
    ListGroup,
    ListRow,
    LoadingRow,
    MemberRemoveSheet,
    RouterLink,
    SectionTitle,
    Tr,
  ],
  templateUrl: './member.html',
  styleUrl: './member.css',
  host: { class: 'vl-page' },
})
export class StudioMemberPage {
  readonly id = input.required<string>();
  readonly memberId = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly auth = inject(AuthService);
  protected readonly back = inject(BackNavigationService);
  private readonly context = studioPageContext(this.id);
  private readonly store = this.context.store;

  protected readonly record = new ServerResource<TeamMemberDetail>(
    () => this.api.member(this.id(), this.memberId()),
    msg('Non riusciamo a caricare la scheda. Controlla la connessione e riprova.'),
  );
  protected readonly member = this.record.value;
  protected readonly about = computed(() => {
    const member = this.member();
    return member && (memberStyleLine(member) || member.title?.trim());
  });
  protected readonly facts = computed(() => {
    const member = this.member();
    const hasStations = this.context.studio()?.preferences.stationsEnabled !== false;
    return member ? memberFacts(member, this.context.tz(), hasStations) : [];
  });

  private readonly viewer = computed(
    () => this.context.studio()?.role ?? this.auth.membership(this.id())?.role ?? null,
  );
  protected readonly roles = computed(() => {
    const member = this.member();
    return member ? roleChoices(this.viewer(), member) : [];
  });
  protected readonly mayEdit = computed(() => {
    const member = this.member();
    return member !== null && canEditMember(this.viewer(), member);
  });
  protected readonly mayRemove = computed(() => {
    const member = this.member();
    return member !== null && canRemoveMember(this.viewer(), member);
  });

  protected readonly roleLabels = ROLE_LABELS;
  protected readonly roleDescriptions = ROLE_DESCRIPTIONS;
  protected readonly saving = new Mutation<StudioRole>();
  /** Optimistic state: a new role is shown before the server has saved it. */
  protected readonly role = computed(() => {
    const wish = this.saving.what();
    return wish === null || wish === true ? (this.member()?.role ?? 'ARTIST') : wish;
  });

  protected readonly splitKinds = SPLIT_KINDS.map((kind) => ({ kind, ...WORK_SPLIT_KINDS[kind] }));
  protected readonly splits = new OptimisticUpdates<SplitForm>();
  private readonly form = computed<SplitForm>(
    () => this.splits.of(this.memberId()) ?? this.member()?.split ?? { kind: 'PERCENT', value: null },
  );
  protected readonly split = computed(() => {
    const { kind } = this.form();
    const value = shownSplitValue(this.form());
    const steps = WORK_SPLIT_KINDS[kind].steps.map((step) => ({
      value: step,
      label: splitValueLabel(kind, step),
    }));
    return { ...WORK_SPLIT_KINDS[kind], kind, value, steps, amount: splitValueLabel(kind, value) };
  });

  protected readonly isRemoving = signal(false);
  protected readonly removal = new Mutation(this.isRemoving);

  constructor() {
    new InPageHistory();
  }

  protected chooseRole(role: StudioRole): void {
    const member = this.member();
    if (!member || (role === this.role() && !member.askedRole)) return;
    // Selecting the current role withdraws a new role that the member hasn't accepted yet.
    const isAsked = member.status === 'ACTIVE' && isToAccept(member.role, role);
    this.saving.send(this.api.updateMember(this.id(), member.id, { role }), {
      what: role,
      task: msg('cambiare il ruolo di {name}'),
      values: { name: member.name },
      fallback: msg('Il ruolo non è cambiato. Controlla la connessione e riprova.'),
      stored: () => {
        this.store.refreshQuietly();
        // The user has changed their own role, and with it the pages that they may open.
        if (member.isSelf) void this.store.reloadMemberships();
      },
      done: () => {
        this.record.update((record) =>
          isAsked ? { ...record, askedRole: role } : { ...record, role, askedRole: null },
        );
        // A role that was taken away recently is restored without asking the member, so reload the record.
        if (isAsked) this.record.refresh();
      },
    });
  }

  /** Keeps the amount if the new kind of split offers it too. */
  protected chooseSplitKind(kind: SplitForm['kind']): void {
    if (kind !== this.form().kind) this.saveSplit({ kind, value: this.form().value });
  }

  protected chooseSplitValue(value: number): void {
    if (value !== this.form().value) this.saveSplit({ kind: this.form().kind, value });
  }

  private saveSplit(form: SplitForm): void {
    const memberId = this.memberId();
    if (!this.mayEdit()) return;
    this.splits.send(memberId, form, this.api.updateMember(this.id(), memberId, splitBody(form)), {
      stored: () => {
        const split = { kind: form.kind, value: form.value ?? shownSplitValue(form) };
        this.record.update((record) => ({ ...record, split }));
      },
      task: msg('salvare la percentuale di {name}'),
      values: { name: this.member()?.name ?? '' },
      fallback: msg('Non salvato. Controlla la connessione e riprova.'),
    });
  }

  protected openRemoval(): void {
    this.removal.clearError();
    this.isRemoving.set(true);
  }

  protected remove({ id, name, isSelf, isAlone }: TeamMemberDetail): void {
    const removed = this.api
      .removeMember(this.id(), id, isAlone ? { closes: true } : {})
      .pipe(ignoreNotFound());
    // A user who leaves is redirected to their other studios, so reload those first.
    this.removal.send(isSelf ? removed.pipe(switchMap(() => this.store.reloadMemberships())) : removed, {
      task: isSelf ? msg('farti uscire dallo studio') : msg('togliere {name} dal team'),
      values: { name },
      fallback: msg('Non siamo riusciti a rimuoverlo. Controlla la connessione e riprova.'),
      stored: () => {
        if (!isSelf) this.store.refreshQuietly();
      },
      done: () => {
        this.isRemoving.set(false);
        if (isSelf) void this.back.jump('/studio', { replaceUrl: true });
        else this.back.back();
      },
    });
  }
}
