import { computed, inject, signal } from '@angular/core';
import { tap } from 'rxjs';
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { httpStatus } from '../../../core/http/http.ts';
import { DeferredMutation } from '../../../core/server-state/deferred-mutation.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ruleTitle, withActive } from './rule-texts.ts';

/**
 * Parameters of a link in an alert email. They determine whose alerts are shown, even if another user is
 * signed in.
 */
export interface AlertLink {
  readonly email: string;
  readonly t: string;
}

interface RuleError {
  readonly text: () => string;
  /** Absent if retrying wouldn't help. */
  readonly retry?: () => void;
}

/**
 * The alerts of the signed-in client, or of the email address in an emailed link.
 * Create it in an injection context.
 */
export class AlertRules {
  private readonly api = inject(DiscoverApi);
  private readonly link: () => AlertLink | null;

  readonly list: ServerResource<AlertRule[]>;
  readonly deletion = new DeferredMutation();
  readonly error = signal<RuleError | null>(null);
  private readonly switches = new OptimisticUpdates<AlertRule>();

  readonly shown = computed(() =>
    (this.list.value() ?? [])
      .filter(({ id }) => !this.deletion.has(id))
      .map((rule) => this.switches.of(rule.id) ?? rule),
  );

  constructor(link: () => AlertLink | null) {
    this.link = link;
    this.list = new ServerResource(() => this.api.alerts({ ...link() }));
  }

  setActive({ id }: AlertRule, active: boolean): void {
    const rule = this.shown().find((other) => other.id === id);
    if (!rule || rule.active === active) return;
    this.error.set(null);
    const fallback = active
      ? msg('L’avviso non si è riattivato. Riprova.')
      : msg('L’avviso non è andato in pausa. Riprova.');
    const request = this.api.setAlertActive(id, active, { ...this.link() }).pipe(ignoreNotFound());
    this.switches.send(id, withActive(rule, active, Date.now()), request, {
      // The alert may have been deleted on another device.
      stored: (stored) => (stored ? this.put(stored) : this.drop(id)),
      task: active ? msg('riattivare l’avviso «{title}»') : msg('mettere in pausa l’avviso «{title}»'),
      values: { title: ruleTitle(rule) },
      fallback,
      failed: (error, text) => {
        const retry = () => this.setActive(rule, active);
        this.error.set({ text, ...(httpStatus(error) !== 400 && { retry }) });
      },
    });
  }

  remove(rule: AlertRule): void {
    const { id } = rule;
    const link = { ...this.link() };
    this.deletion.hold({
      id,
      label:
        rule.kind === 'WAITLIST'
          ? translate('Non sei più nella lista di {name}', { name: rule.artist?.displayName ?? '' })
          : translate('Avviso eliminato: {title}', { title: ruleTitle(rule) }),
      request: () =>
        this.api.deleteAlert(id, link).pipe(
          ignoreNotFound(),
          tap(() => this.drop(id)),
        ),
      task: msg('eliminare l’avviso «{title}»'),
      values: { title: ruleTitle(rule) },
      fallback: msg('L’avviso non si è eliminato: è ancora qui. Riprova.'),
      failed: (text) => this.error.set({ text, retry: () => this.remove(rule) }),
    });
    this.error.set(null);
    // Reload the list now, because that also renews the session. The deletion may be sent while the page
    // closes, when there is no time to renew it.
    this.list.refresh();
  }

  /** Adds a new alert, or one that existed before and has been turned on again. */
  add(rule: AlertRule): void {
    if (this.deletion.pending()?.id === rule.id) this.deletion.undo();
    if (this.list.value()) this.put(rule);
    else this.list.load();
  }

  private drop(id: string): void {
    this.list.update((rules) => rules.filter((other) => other.id !== id));
  }

  private put(rule: AlertRule): void {
    this.list.update((rules) =>
      rules.some(({ id }) => id === rule.id)
        ? rules.map((other) => (other.id === rule.id ? rule : other))
        : [...rules, rule],
    );
  }
}
