import { Component, computed, effect, inject, input, linkedSignal, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { PushService } from '../../../core/native/push.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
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

/**
 * Lists the client's alerts and the events that have triggered them. An emailed link opens the alerts of its
 * email address without signing in.
 */
@Component({
  selector: 'vl-page-client-avvisi',
  imports: [
    AlertEvents,
    AvvisiNewSheet,
    AvvisiRuleSheet,
    Button,
    EmptyState,
    ErrorState,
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

  /**
   * True if an emailed link to the signed-in user's own alerts is broken. The session is then enough to load
   * them.
   */
  private readonly isCut = signal(false);
  /**
   * Credentials from an emailed link. The link is used even if the user is signed in with the same email
   * address, because it also opens alerts that were created without the account.
   */
  protected readonly key = computed<AlertLink | null>(() => {
    const email = this.email()?.trim();
    const t = this.t()?.trim();
    return email && t && !this.isCut() ? { email, t } : null;
  });
  /** Like `key`, but null if the user is signed in with the same email address. */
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
  /**
   * The user's email address if it is unverified. Alerts that were created with it, but without the account,
   * aren't listed until it is verified.
   */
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
  /**
   * True once the events tab has been opened. From then on the tab stays rendered, so that it keeps its
   * loaded events.
   */
  protected readonly hasEvents = linkedSignal<boolean, boolean>({
    source: () => this.tab() === 'eventi',
    computation: (isShown, previous) => isShown || (previous?.value ?? false),
  });

  protected readonly rules = new AlertRules(this.key);
  protected readonly ruleRows = computed(() =>
    this.rules.shown().map((rule) => ({ rule, title: ruleTitle(rule), sub: ruleStatusLine(rule) })),
  );
  /** Id of the alert whose sheet is open. The alert itself may change in the meantime. */
  private readonly openRule = signal<string | null>(null);
  protected readonly sheetRule = computed(
    () => this.rules.shown().find(({ id }) => id === this.openRule()) ?? null,
  );

  protected readonly newOpen = signal(false);
  /** City to prefill in a new alert: that of the last alert, or else the client's own. */
  protected readonly newCity = computed(() => {
    const last = this.rules.shown().findLast(({ city }) => city?.trim());
    return (last?.city ?? this.origin.located() ?? '').trim();
  });

  constructor() {
    new InPageHistory();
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
