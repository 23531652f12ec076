import { Component, computed, inject, input, signal } from '@angular/core';
import { from, map, type Observable } from 'rxjs';
import type { Consent, ConsentTab } from '../../../../../contract/consents.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { LoadMore } from '../../../core/lists/paged-list.ts';
import { chunkRows, VirtualRows } from '../../../core/lists/virtual-rows.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { formatShortName } from '../../../domain/short-texts.ts';
import { msg } from '../../../domain/translate.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { ConsentCard } from './consent-card.ts';
import { FirmaSheet } from './firma-sheet.ts';
import { FormList } from './form-list.ts';
import { CONSENT_EMPTY_TEXTS, CONSENT_TABS, consentRow, type ConsentAction } from './form-texts.ts';
import { FormOpener } from './form-opener.ts';

const TASKS = {
  send: msg('mandare il consenso a {name}'),
  fill: msg('aprire il consenso di {name}'),
  signed: msg('segnare come firmato il consenso di {name}'),
};

/**
 * The consent forms of the studio's appointments. Clients read them at home or in the studio, and sign them on
 * paper.
 */
@Component({
  selector: 'vl-page-studio-consensi',
  imports: [
    Chip,
    ChipStrip,
    ConsentCard,
    EmptyState,
    FirmaSheet,
    LoadMore,
    LoadingRow,
    StudioLoadError,
    Tr,
    VirtualRows,
  ],
  templateUrl: './consents.html',
  host: { class: 'vl-page' },
})
export class StudioConsentsPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly formOpener = inject(FormOpener);
  private readonly context = studioPageContext(this.id);

  protected readonly zone = this.context.tz;
  protected readonly forms = new FormList(this.id);
  protected readonly resource = this.forms.resource;
  protected readonly tab = this.forms.tab.asReadonly();
  protected readonly tabs = CONSENT_TABS;
  protected readonly emptyText = computed(() => CONSENT_EMPTY_TEXTS[this.tab()]);
  protected readonly failure = computed(() =>
    this.resource.state() === 'missing'
      ? msg('I consensi non sono attivi per questo studio.')
      : this.resource.error(),
  );
  /** Grouped for virtual scrolling, because the archive of a busy studio has thousands of forms. */
  protected readonly groups = computed(() => {
    const [forms, now, zone] = [this.resource.value(), Date.now(), this.zone()];
    return forms && chunkRows(forms.map((form) => ({ form, card: consentRow(form, now, zone) })));
  });

  protected readonly openedId = signal<string | null>(null);
  protected readonly opened = computed(() => this.forms.find(this.openedId()));

  /** The card action in progress, identified by the id of the form. */
  protected readonly acting = new Mutation<string>();
  private readonly acted = signal('');

  constructor() {
    new InPageHistory();
    pollWhileVisible(() => this.resource.refresh());
  }

  protected pick(tab: ConsentTab): void {
    if (tab === this.tab()) return;
    this.acting.clearError();
    this.openedId.set(null);
    this.forms.tab.set(tab);
  }

  protected errorOf({ id }: Consent): string | null {
    return this.acted() === id ? this.acting.error() : null;
  }

  protected act(form: Consent, action: ConsentAction): void {
    if (this.acting.busy()) return;
    this.acting.clearError();
    if (action === 'print' || action === 'view') {
      this.openedId.set(form.id);
      return;
    }
    this.acted.set(form.id);
    this.acting.send(this.move(form, action), {
      what: form.id,
      task: TASKS[action],
      values: { name: formatShortName(form.client) },
      fallback: msg('Non è andata. Controlla la connessione e riprova.'),
      stored: (changes) => {
        this.forms.patchRow(form.id, changes);
        this.context.store.refreshQuietly();
      },
    });
  }

  private move({ id, state }: Consent, action: 'send' | 'fill' | 'signed'): Observable<Partial<Consent>> {
    const at = [this.id(), id] as const;
    switch (action) {
      case 'send':
        return this.api.sendConsent(...at).pipe(map(({ sentAt }) => ({ state: 'SENT', sentAt })));
      case 'fill':
        return from(this.formOpener.follow(this.api.consentFillLink(...at))).pipe(
          map(() => (state === 'TO_SEND' ? { state: 'SENT', sentAt: new Date().toISOString() } : {})),
        );
      case 'signed':
        return this.api.markConsentSigned(...at);
    }
  }
}
