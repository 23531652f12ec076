import { Component, computed, inject, input, output, signal } from '@angular/core';
import { fromEvent, merge, take, tap } from 'rxjs';
import type { Consent } from '../../../../../contract/consents.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { retryBackoff } from '../../../core/server-state/polling.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { formatShortName } from '../../../domain/short-texts.ts';
import { CONSENT_QUESTION_KEYS } from '../../../domain/studios/consent-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Checkbox } from '../../../ui/checkbox.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioStore } from '../studio-store.ts';
import type { FormList } from './form-list.ts';
import { CONSENT_QUESTION_TEXTS, consentSummaryLine } from './form-texts.ts';
import { FormOpener } from './form-opener.ts';

const FAILED = {
  print: msg('Modulo non stampato'),
  send: msg('Questionario non inviato'),
  minor: msg('Non salvato'),
};

/** Shows the questions of a consent form, and prints it for the client to sign. */
@Component({
  selector: 'vl-firma-sheet',
  imports: [Button, Callout, Card, Checkbox, Sheet, SheetTitle, Toggle, ToggleRow, Tr],
  templateUrl: './firma-sheet.html',
  styleUrl: './firma-sheet.css',
})
export class FirmaSheet {
  readonly studioId = input.required<string>();
  readonly zone = input.required<string>();
  readonly form = input.required<Consent>();
  /** The list that contains the form. It is updated after every change, even if the sheet has been closed. */
  readonly forms = input.required<FormList>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  private readonly store = inject(StudioStore);
  private readonly formOpener = inject(FormOpener);

  private readonly id = computed(() => this.form().id);
  private readonly name = computed(() => formatShortName(this.form().client));
  protected readonly line = computed(() => consentSummaryLine(this.form(), Date.now(), this.zone()));
  private readonly detail = new ServerResource<Consent>(() => {
    const id = this.id();
    const take = ({ canSend, isMinor, state, printedAt }: Consent) =>
      this.forms().patchRow(id, { canSend, isMinor, state, printedAt });
    return this.api.consent(this.studioId(), id).pipe(tap(take));
  });
  protected readonly questions = computed(() => {
    const asked = this.detail.value()?.questions;
    return asked?.length ? asked : CONSENT_QUESTION_KEYS;
  });
  protected readonly texts = CONSENT_QUESTION_TEXTS;

  protected readonly sending = new Mutation<'print' | 'send'>();
  private readonly minors = new OptimisticUpdates<boolean>();
  private readonly wish = computed(() => this.minors.of(this.id()));
  protected readonly minor = computed(() => this.wish() ?? this.form().isMinor);
  /** True while the setting for minors is being saved. The printed form depends on it. */
  protected readonly minorBusy = computed(() => this.wish() !== undefined);
  private readonly tried = signal<keyof typeof FAILED>('print');
  protected readonly error = computed(() => this.sending.error() ?? this.minors.error());
  protected readonly errorTitle = computed(() => {
    const title = translate(FAILED[this.tried()]);
    return (this.sending.error() ? this.sending : this.minors).heading(title);
  });

  protected print(): void {
    if (this.sending.busy()) return;
    this.try('print');
    const { id, printedAt } = this.form();
    const at = [this.studioId(), id] as const;
    const address = this.api.consentPrintUrl(...at, true);
    const printed = this.formOpener.print(
      address,
      this.api.consentPrintHtml(...at),
      this.api.consentPrintLink(...at),
    );
    this.sending.send(printed, {
      what: 'print',
      task: msg('aprire il consenso di {name}'),
      values: { name: this.name() },
      fallback: msg('Non riusciamo ad aprire il modulo. Controlla la connessione e riprova.'),
      stored: (isThere) => {
        const forms = this.forms();
        if (isThere) forms.patchRow(id, { printedAt: printedAt ?? new Date().toISOString() });
        // We can't tell whether the new tab has loaded the form. Reload the list after a while, and when this
        // window gets the focus back.
        else
          merge(retryBackoff(0), fromEvent(window, 'focus').pipe(take(1))).subscribe(() =>
            forms.resource.refresh(),
          );
      },
      done: () => this.closed.emit(),
    });
  }

  protected send(): void {
    this.try('send');
    const id = this.id();
    this.sending.send(this.api.sendConsent(this.studioId(), id), {
      what: 'send',
      task: msg('mandare il consenso a {name}'),
      values: { name: this.name() },
      fallback: msg('Non siamo riusciti a mandarlo. Controlla la connessione e riprova.'),
      stored: ({ sentAt }) => {
        this.forms().patchRow(id, { state: 'SENT', sentAt });
        this.store.refreshQuietly();
      },
      done: () => this.closed.emit(),
    });
  }

  protected setMinor(isMinor: boolean): void {
    this.try('minor');
    const id = this.id();
    this.minors.send(id, isMinor, this.api.updateConsent(this.studioId(), id, { isMinor }), {
      stored: (stored) => this.forms().patchRow(id, stored),
      task: msg('salvare il consenso di {name}'),
      values: { name: this.name() },
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
    });
  }

  private try(what: keyof typeof FAILED): void {
    this.sending.clearError();
    this.minors.clearError();
    this.tried.set(what);
  }
}
