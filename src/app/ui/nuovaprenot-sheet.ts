import {
  Component,
  ElementRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';
import {
  type BookingClash,
  type BusyInterval,
  type CalendarNow,
  bookingClash,
  canBookDraft,
} from '../domain/bookings/booking-clashes.ts';
import type { BookingDraft } from '../domain/bookings/booking-draft.ts';
import type { BookingFormOptions } from '../domain/bookings/booking-options.ts';
import type { ClientLinkView } from '../domain/bookings/known-clients.ts';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { NpForm } from './np-form.ts';
import { Sheet, SheetTitle } from './sheet.ts';
import { StickyBar } from './sticky-bar.ts';
import { Tr } from './tr.ts';

/** Sheet for a new calendar entry. The parent saves the draft. */
@Component({
  selector: 'vl-nuovaprenot-sheet',
  imports: [Button, Callout, NpForm, Sheet, SheetTitle, StickyBar, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Nuova prenotazione' | tr }}</vl-sheet-title>
      @if (lead(); as text) {
        <p class="vl-p-help">{{ text }}</p>
      }
      <vl-np-form
        [(draft)]="draft"
        [options]="options()"
        [clients]="clients()"
        [clash]="clash()"
        [linkable]="linkable()"
        [namePlaceholder]="namePlaceholder()"
      />
      <ng-content />
      @if (error(); as text) {
        <vl-callout alert [heading]="errorTitle() ?? ('Prenotazione non salvata' | tr)">
          {{ text | tr }}
        </vl-callout>
      }
      <vl-sticky-bar variant="sheet">
        <button
          type="button"
          vl-button
          block
          [disabled]="!canBook() || saving()"
          [attr.aria-busy]="saving() || null"
          (click)="submit()"
        >
          {{ ctaLabel() ?? ('Prenota' | tr) }}
        </button>
      </vl-sticky-bar>
    </vl-sheet>
  `,
  styles: `
    @layer vl-widget {
      .vl-p-help {
        margin-bottom: 12px;
      }
      vl-callout {
        margin-top: 18px;
      }
      /* Keeps the bar from covering the end of the form, which the user still has to read. */
      vl-sticky-bar {
        margin-top: 0;
      }
    }
  `,
})
export class NuovaprenotSheet {
  readonly draft = model.required<BookingDraft>();
  readonly options = input.required<BookingFormOptions>();
  /** Busy times loaded so far. The server may know of others. */
  readonly busy = input<readonly BusyInterval[]>([]);
  /** Conflict that the server has reported. */
  readonly conflict = input<BookingClash | null>(null);
  readonly clients = input<readonly ClientLinkView[]>([]);
  readonly linkable = input(false, { transform: booleanAttribute });
  /** If set, times in the past can't be booked. */
  readonly now = input<CalendarNow | null>(null);
  readonly lead = input<string | null>(null);
  readonly namePlaceholder = input<string>();
  readonly ctaLabel = input<string>();
  readonly saving = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly errorTitle = input<string>();
  readonly book = output<BookingDraft>();
  readonly closed = output();

  /**
   * The last draft sent, with the busy times known then. If there was no response, the entry may have been saved, and
   * must not conflict with itself on a retry.
   */
  private readonly sent = signal<{ draft: BookingDraft; busy: readonly BusyInterval[] } | null>(null);

  protected readonly clash = computed(() => {
    const [draft, sent] = [this.draft(), this.sent()];
    const busy = draft === sent?.draft ? sent.busy : this.busy();
    return bookingClash(draft, busy, this.conflict(), this.now());
  });
  protected readonly canBook = computed(() => canBookDraft(this.draft(), this.clash()));

  private readonly form = viewChild.required(NpForm);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    // The conflict is shown at the end of the form, where the button may cover it.
    afterRenderEffect(() => {
      if (this.clash()) this.host.querySelector('.clash')?.scrollIntoView({ block: 'nearest' });
    });
  }

  protected submit(): void {
    if (!this.canBook() || this.saving() || !this.form().reportDay()) return;
    this.sent.set({ draft: this.draft(), busy: this.busy() });
    this.book.emit(this.draft());
  }
}
