import { ErrorHandler, type Signal, computed, inject, signal } from '@angular/core';
import { tap } from 'rxjs';
import type { Consent } from '../../../../../contract/consents.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { wordedFailure } from '../../../core/http.ts';
import { Reading } from '../../../core/reading.ts';
import { Sending } from '../../../core/sending.ts';
import { Wishes } from '../../../core/wishes.ts';
import { CONSENT_QUESTION_KEYS } from '../../../domain/consent-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { StudioStore } from '../studio-store.ts';
import type { FormList } from './form-list.ts';
import { FormWindows } from './form-windows.ts';

const FAILED = {
  print: msg('Modulo non stampato'),
  send: msg('Questionario non inviato'),
  minor: msg('Non salvato'),
};

/** One form of the list in its sheet, before it is printed. Created while its page is being created. */
export class FormReview {
  private readonly api = inject(StudiosApi);
  private readonly faults = inject(ErrorHandler);
  private readonly store = inject(StudioStore);
  private readonly windows = inject(FormWindows);
  private readonly studioId: Signal<string>;
  private readonly forms: FormList;

  private readonly sheetId = signal<string | null>(null);
  readonly form = computed(() => this.forms.find(this.sheetId()));
  private readonly detail: Reading<Consent>;
  readonly questions = computed(() => {
    const asked = this.detail.value()?.questions;
    return asked?.length ? asked : CONSENT_QUESTION_KEYS;
  });

  readonly sending = new Sending<'print' | 'send'>();
  private readonly minors = new Wishes<boolean>();
  readonly minor = computed(() => this.minors.of(this.sheetId() ?? '') ?? this.form()?.isMinor ?? false);
  /** The sheet of paper depends on it. */
  readonly minorBusy = computed(() => this.minors.of(this.sheetId() ?? '') !== undefined);
  private readonly minorFailure = signal<(() => string) | null>(null);
  private readonly tried = signal<keyof typeof FAILED>('print');
  readonly error = computed(() => this.sending.error() ?? this.minorFailure()?.() ?? null);
  readonly errorTitle = computed(() => translate(FAILED[this.tried()]));

  constructor(studioId: Signal<string>, forms: FormList) {
    this.studioId = studioId;
    this.forms = forms;
    this.detail = new Reading(() => {
      const id = this.sheetId();
      if (!id) return null;
      const take = ({ canSend, isMinor, state, printedAt }: Consent) =>
        forms.patchRow(id, { canSend, isMinor, state, printedAt });
      return this.api.consent(studioId(), id).pipe(tap(take));
    }, '');
  }

  open(id: string): void {
    this.forgive();
    this.sheetId.set(id);
  }

  close(): void {
    this.sheetId.set(null);
    this.sending.reset();
  }

  print(): void {
    const form = this.form();
    if (!form || this.sending.busy()) return;
    this.try('print');
    const at = [this.studioId(), form.id] as const;
    const address = this.api.consentPrintUrl(...at, true);
    this.sending.send(this.windows.print(address, this.api.consentPrintHtml(...at)), {
      what: 'print',
      fallback: msg('Non riusciamo ad aprire il modulo. Controlla la connessione e riprova.'),
      done: () => {
        this.forms.patchRow(form.id, { printedAt: form.printedAt ?? new Date().toISOString() });
        this.close();
      },
    });
  }

  send(): void {
    const form = this.form();
    if (!form) return;
    this.try('send');
    this.sending.send(this.api.sendConsent(this.studioId(), form.id), {
      what: 'send',
      fallback: msg('Non siamo riusciti a mandarlo. Controlla la connessione e riprova.'),
      stored: ({ sentAt }) => {
        this.forms.patchRow(form.id, { state: 'SENT', sentAt });
        this.store.refresh().catch(() => undefined);
      },
      done: () => this.close(),
    });
  }

  setMinor(isMinor: boolean): void {
    const form = this.form();
    if (!form) return;
    this.try('minor');
    this.minors.send(form.id, isMinor, this.api.updateConsent(this.studioId(), form.id, { isMinor }), {
      stored: (stored) => this.forms.patchRow(form.id, stored),
      failed: (error) => {
        const fallback = msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.');
        this.minorFailure.set(wordedFailure(error, fallback, this.faults));
      },
    });
  }

  private try(what: keyof typeof FAILED): void {
    this.forgive();
    this.tried.set(what);
  }

  private forgive(): void {
    this.sending.forgive();
    this.minorFailure.set(null);
  }
}
