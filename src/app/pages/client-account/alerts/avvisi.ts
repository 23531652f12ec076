import { Component, computed, effect, inject, input, linkedSignal, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { PushService } from '../../../core/native/push.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { UndoHistory } from '../../../core/navigation/undo-history.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Failure } from '../../../ui/failure.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Seg } from '../../../ui/seg.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Toggle } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { OriginService } from '../../client-discovery/origin.ts';
import { AlertEvents } from './alert-events.ts';
import { type AlertLink, AlertRules } from './alert-rules.ts';
import { AvvisiNewSheet } from './new-sheet.ts';
import { AvvisiRuleSheet } from './rule-sheet.ts';
import { ruleStatusLine, ruleTitle } from './rule-texts.ts';

type Tab = 'regole' | 'eventi';

/** What the client wants to be told of, and what has happened. The link of a mail opens the rules of its address. */
@Component({
  selector: 'vl-page-client-avvisi',
  imports: [
    AlertEvents,
    AvvisiNewSheet,
    AvvisiRuleSheet,
    Button,
    EmptyState,
    Failure,
    ListGroup,
    ListRow,
    LoadingRow,
    RouterLink,
    Seg,
    Sentence,
    Toggle,
    Tr,
    UndoBar,
  ],
  templateUrl: './avvisi.html',
  styleUrl: './avvisi.css',
  host: { class: 'vl-page' },
})
export class AvvisiPage {
  readonly vista = input<string>();
  readonly email = input<string>();
  readonly t = input<string>();

  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly origin = inject(OriginService);
  private readonly push = inject(PushService);
  private readonly router = inject(Router);

  /** The link was cut off in the mail. Its reader needs none: the account opens the rules too. */
  private readonly isCut = signal(false);
  /** What the address of a mail's link carries. It opens also the rules that its reader made without the account. */
  protected readonly key = computed<AlertLink | null>(() => {
    const email = this.email()?.trim();
    const t = this.t()?.trim();
    return email && t && !this.isCut() ? { email, t } : null;
  });
  /** Null for somebody who is signed in with that very address. */
  protected readonly link = computed(() => {
    const key = this.key();
    const own = this.auth.user()?.email.trim().toLowerCase();
    return key?.email.toLowerCase() === own ? null : key;
  });
  protected readonly linkNote = computed(() => {
    const me = this.auth.user()?.email;
    return me
      ? translate('Gli avvisi di {email}: sei dentro come {me}.', { me })
      : translate('Gli avvisi di {email}.');
  });
  /** Alerts that were asked for without the account don't show before this address has shown to be its owner's. */
  protected readonly unproven = computed(() => {
    const user = this.auth.user();
    return !this.key() && user?.emailProven === false ? user.email : null;
  });
  protected readonly signIn = { ritorno: '/app/avvisi' };

  protected readonly tab = computed<Tab>(() => (this.vista() === 'eventi' ? 'eventi' : 'regole'));
  protected readonly tabs = computed(() => [
    { value: 'regole' as const, label: translate('Le mie regole') },
    { value: 'eventi' as const, label: translate('È successo') },
  ]);
  /** From its first visit on, the second tab keeps what it has read. */
  protected readonly hasEvents = linkedSignal<boolean, boolean>({
    source: () => this.tab() === 'eventi',
    computation: (isShown, previous) => isShown || (previous?.value ?? false),
  });

  protected readonly rules = new AlertRules(this.key);
  protected readonly ruleRows = computed(() =>
    this.rules.shown().map((rule) => ({ rule, title: ruleTitle(rule), sub: ruleStatusLine(rule) })),
  );
  /** By its id: the rule itself may change. */
  private readonly openRule = signal<string | null>(null);
  protected readonly sheetRule = computed(
    () => this.rules.shown().find(({ id }) => id === this.openRule()) ?? null,
  );

  protected readonly newOpen = signal(false);
  /** Where the client looked last, else where the client is. */
  protected readonly newCity = computed(() => {
    const last = this.rules.shown().findLast(({ city }) => city?.trim());
    return (last?.city ?? this.origin.located() ?? '').trim();
  });

  constructor() {
    new UndoHistory();
    effect(() => {
      if (this.rules.list.state() === 'missing' && !this.link()) this.isCut.set(true);
    });
  }

  protected setTab(tab: Tab | null): void {
    if (!tab || tab === this.tab()) return;
    void this.router.navigate([], {
      queryParams: { vista: tab === 'eventi' ? tab : null },
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }

  protected open(rule: AlertRule | null): void {
    this.openRule.set(rule?.id ?? null);
  }

  protected remove(rule: AlertRule): void {
    this.open(null);
    this.rules.remove(rule);
  }

  protected openArtist(slug: string): void {
    this.open(null);
    void this.router.navigate(['/artisti', slug], { queryParams: this.back.from() });
  }

  protected created(rule: AlertRule): void {
    this.newOpen.set(false);
    this.rules.add(rule);
    void this.push.enable();
  }
}
