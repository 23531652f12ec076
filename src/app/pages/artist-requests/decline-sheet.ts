import {
  Component,
  type OnInit,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { type Observable, catchError, map, of } from 'rxjs';
import { PASS_NOTE_MAX } from '../../../../contract/limits.ts';
import type { ArtistRequest, Colleague, FailedRequests } from '../../../../contract/requests.ts';
import type { DeclineReason, ShortClient } from '../../../../contract/shared.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { errorCode } from '../../core/http/http.ts';
import { type DraftKey, DraftStorage, savedDraft } from '../../core/unsent/draft-storage.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { QUICK_DECLINE_REASONS } from '../../domain/requests/request-answers.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Card } from '../../ui/card.ts';
import { Chip } from '../../ui/chip.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { OptionList, OptionRow } from '../../ui/option-list.ts';
import { SendButton } from '../../ui/send-button.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';
import { StickyBar } from '../../ui/sticky-bar.ts';
import { TextArea } from '../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../ui/toggle.ts';
import { Tr } from '../../ui/tr.ts';
import { ArtistRequestsStore } from './artist-requests-store.ts';
import { without } from './bulk-actions.ts';
import { DEFAULT_DECLINE_REASON, declineCtaLabel, passLeadText, passNote } from './decline-texts.ts';
import { answerErrorText } from './request-status.ts';

/** The fields of a request that the sheet needs. */
export type AskedRequest = Pick<ArtistRequest, 'id' | 'state'> & { readonly client: ShortClient };

export interface DeclineOutcome {
  readonly kind: 'declined' | 'passed';
  readonly ids: readonly string[];
  /** Requests that weren't declined, because they had changed in the meantime. */
  readonly left: readonly AskedRequest[];
  readonly reason: DeclineReason;
  readonly note: string | null;
  /** Name of the colleague who got the request. */
  readonly passedTo: string | null;
}

const allWent = (): FailedRequests => ({ left: [] });

/** Declines one or more requests, or passes a single one to a colleague in the studio. */
@Component({
  selector: 'vl-decline-sheet',
  imports: [
    Card,
    Chip,
    ChipStrip,
    OptionList,
    OptionRow,
    SendButton,
    Sheet,
    SheetTitle,
    StickyBar,
    TextArea,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './decline-sheet.html',
  styleUrl: './decline-sheet.css',
})
export class DeclineSheet implements OnInit {
  readonly requests = input.required<readonly AskedRequest[]>();
  /** Whether the request can be passed to a colleague instead. */
  readonly passable = input(true, { transform: booleanAttribute });
  readonly done = output<DeclineOutcome>();
  readonly closed = output();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly drafts = inject(DraftStorage);

  /** The requests as they were when the sheet opened. The page below may have reloaded them since. */
  private readonly asked = computed(() => untracked(this.requests));
  private readonly ids = computed(() => this.asked().map(({ id }) => id));

  protected readonly reasons = QUICK_DECLINE_REASONS;
  protected readonly maxNote = PASS_NOTE_MAX;
  protected readonly reason = signal<DeclineReason>(DEFAULT_DECLINE_REASON);
  private readonly draftKey = (): DraftKey => `decline/${this.ids().join()}`;
  protected readonly note = savedDraft(this.draftKey, () => '');
  protected readonly suggest = signal(true);
  protected readonly passOn = signal(false);
  protected readonly passTo = signal<string | null>(null);
  protected readonly colleagues = signal<readonly Colleague[]>([]);
  protected readonly sending = new Mutation();
  private readonly hasMoved = signal(false);
  /** The current state of the request, loaded if the server says that it has changed. */
  private readonly moved = new ServerResource(() =>
    this.hasMoved() ? this.api.request(this.ids()[0]) : null,
  );
  protected readonly error = computed(() => {
    const [request, error] = [this.moved.value(), this.sending.error()];
    return request ? answerErrorText(request, error) : error;
  });
  /** Heading of the error. Empty if the request has already been declined, withdrawn or passed on. */
  protected readonly failure = computed(() =>
    this.moved.value()?.decline ? '' : this.sending.heading(translate('Non è partita')),
  );

  private readonly single = computed(() => this.ids().length === 1);
  protected readonly showPass = computed(
    () => this.single() && this.passable() && this.colleagues().length > 0,
  );
  private readonly chosen = computed(
    () => this.colleagues().find(({ artistId }) => artistId === this.passTo()) ?? null,
  );
  private readonly passing = computed(() => this.showPass() && this.passOn());
  protected readonly cta = computed(() => declineCtaLabel(this.passing(), this.chosen()?.name));
  protected readonly passNoteText = computed(() => passLeadText(this.chosen()?.name));

  ngOnInit(): void {
    if (!this.single() || !this.passable()) return;
    // If the colleagues can't be loaded, the request can still be declined.
    const colleagues = this.api.colleagues(this.ids()[0]).pipe(catchError(() => of({ items: [] })));
    colleagues.subscribe(({ items }) => this.colleagues.set(items));
  }

  protected close(): void {
    if (!this.sending.busy()) this.closed.emit();
  }

  protected submit(): void {
    const ids = this.ids();
    if (!ids.length) return;
    const reason = this.reason();
    const note = (reason === 'OTHER' && this.note().trim()) || null;
    const colleague = this.passing() ? this.chosen() : null;
    const call = colleague ? this.pass(ids[0], colleague) : this.decline(reason, note);
    const kind = colleague ? 'passed' : 'declined';
    this.sending.send(call, {
      task: colleague
        ? msg('passare la richiesta a {name}')
        : ids.length > 1
          ? msg('declinare le richieste')
          : msg('declinare la richiesta'),
      values: { name: colleague?.name ?? '' },
      fallback: colleague
        ? msg('Non siamo riusciti a passarla. Controlla la connessione e riprova.')
        : msg('Non siamo riusciti a declinarla. Controlla la connessione e riprova.'),
      failed: (error) => this.hasMoved.set(this.single() && errorCode(error) === 'STATE_CHANGED'),
      stored: ({ left }) => {
        this.drafts.forget(this.draftKey());
        this.store.moved(without(ids, left), 'declinate');
      },
      done: (answer) => {
        const left = this.asked().filter(({ id }) => answer.left.includes(id));
        const passedTo = colleague?.name ?? null;
        this.done.emit({ kind, ids: without(ids, answer.left), left, reason, note, passedTo });
      },
    });
  }

  private pass(id: string, { artistId }: Colleague): Observable<FailedRequests> {
    const note = passNote(this.reason(), this.note());
    return this.api.passRequest(id, { toArtistId: artistId, ...(note && { note }) }).pipe(map(allWent));
  }

  private decline(reason: DeclineReason, note: string | null): Observable<FailedRequests> {
    const body = { reason, ...(note && { note }), suggestAlternatives: this.suggest() };
    const [request, ...more] = this.asked();
    if (!more.length)
      return this.api.declineRequest(request.id, { ...body, from: request.state }).pipe(map(allWent));
    const from = Object.fromEntries(this.asked().map(({ id, state }) => [id, state]));
    return this.api.declineRequests({ submissionIds: this.ids(), ...body, from });
  }
}
