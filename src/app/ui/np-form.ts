import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  model,
  signal,
  viewChild,
} from '@angular/core';
import { MAX_NAME_LENGTH } from '../../../contract/limits.ts';
import { type BookingClash, OVERLAP_BODY, OVERLAP_TITLE } from '../domain/bookings/booking-clashes.ts';
import { BOOKING_DRAFT_STATES, type BookingDraft } from '../domain/bookings/booking-draft.ts';
import { type BookingFormOptions, pickedDay } from '../domain/bookings/booking-options.ts';
import type { ClientLinkView } from '../domain/bookings/known-clients.ts';
import { translate } from '../domain/translate.ts';
import { Callout } from './callout.ts';
import { Card } from './card.ts';
import { Chip } from './chip.ts';
import { ChipChoice } from './chip-choice.ts';
import { ChipStrip } from './chip-strip.ts';
import { OptionButton, Options } from './option-buttons.ts';
import { SectionTitle } from './section-title.ts';
import { TextInput } from './text-input.ts';
import { Tr } from './tr.ts';

/** If there are more durations than this, they are put on a single line that scrolls. */
const FEW_LENGTHS = 6;
const LONGEST_PRESS = 250; // milliseconds

/** Form for a new calendar entry. All rules come from `options` and `clash`. */
@Component({
  selector: 'vl-np-form',
  imports: [Callout, Card, Chip, ChipChoice, ChipStrip, OptionButton, Options, SectionTitle, TextInput, Tr],
  templateUrl: './np-form.html',
  styleUrls: ['./chip-choice.css', './np-form.css'],
})
export class NpForm {
  readonly draft = model.required<BookingDraft>();
  readonly options = input.required<BookingFormOptions>();
  /** Known clients whose name matches the typed one. */
  readonly clients = input<readonly ClientLinkView[]>([]);
  readonly clash = input<BookingClash | null>(null);
  readonly namePlaceholder = input<string>();
  /** Whether pressing a client's card links the entry to that client. */
  readonly linkable = input(false, { transform: booleanAttribute });

  private readonly injector = inject(Injector);
  private readonly dateField = viewChild<ElementRef<HTMLInputElement>>('dateField');
  protected readonly dateShown = signal(false);

  protected readonly states = BOOKING_DRAFT_STATES;
  protected readonly longestName = MAX_NAME_LENGTH;
  protected readonly manyLengths = computed(() => this.options().durations.length > FEW_LENGTHS);
  protected readonly nameLabel = computed(() => {
    switch (this.draft().kind) {
      case 'bloccato':
        return translate('Motivo del blocco (facoltativo)');
      case 'disponibile':
        return translate('Nota per chi lo vede (facoltativa)');
      default:
        return this.namePlaceholder() ?? translate('Nome del cliente');
    }
  });
  protected readonly clashTitle = computed(() => translate(this.clash()?.title ?? OVERLAP_TITLE));
  protected readonly clashBody = computed(() => {
    const { detail = null, body = OVERLAP_BODY } = this.clash() ?? {};
    return [detail, translate(body)].filter(Boolean).join(' ');
  });

  /** Returns false and shows the browser's message if the date field contains a date that can't be picked. */
  reportDay(): boolean {
    return this.dateField()?.nativeElement.reportValidity() ?? true;
  }

  protected patch(change: Partial<BookingDraft>): void {
    this.draft.update((draft) => ({ ...draft, ...change }));
  }

  protected openDates(): void {
    this.dateShown.set(true);
    afterNextRender(() => openPicker(this.dateField()?.nativeElement), { injector: this.injector });
  }

  protected chooseDay(day: string): void {
    this.dateShown.set(false);
    this.patch({ day });
  }

  /**
   * The date changes with every typed digit. A date that can't be picked stays in the field until the user
   * corrects it, and isn't saved in the draft.
   */
  protected pickDay({ value }: HTMLInputElement): void {
    const { picker } = this.options();
    const day = picker && pickedDay(value, picker);
    if (day) this.patch({ day });
  }

  protected leaveDay(field: HTMLInputElement): void {
    // Wait, because hiding the field moves the content below it, which the user may be pressing at this
    // moment.
    setTimeout(() => {
      // The field is still active if the whole window lost the focus, or if the date chip has focused it again.
      const isLeft = field.ownerDocument.activeElement !== field;
      if (isLeft && field.validity.valid) this.dateShown.set(false);
    }, LONGEST_PRESS);
  }

  protected toggleClient({ linked, key }: ClientLinkView): void {
    this.patch({ clientKey: linked ? null : key });
  }
}

/** Not every platform supports this. iPhones silently ignore it, so users have to tap the field itself. */
function openPicker(field: HTMLInputElement | undefined): void {
  field?.focus();
  try {
    field?.showPicker();
  } catch {
    // Users can still type the date.
  }
}
