import { Component, computed, inject, input, output } from '@angular/core';
import { GUEST_LIMITS } from '../../../../../contract/limits.ts';
import type { Station, StudioGuest } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { formatDateRange } from '../../../domain/dates/date-ranges.ts';
import type { DateKey } from '../../../domain/dates/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { DeleteConfirmation } from '../../../ui/delete-confirmation.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Stepper } from '../../../ui/stepper.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import {
  type GuestForm,
  type GuestProblem,
  guestBody,
  guestDateMins,
  guestForm,
  guestPatch,
  guestProblems,
  toggleGuestWork,
} from './guest-form.ts';
import { GUEST_WORK_OPTIONS, guestRemovalNote, guestSlotsLabel } from './guest-texts.ts';

type Field = GuestProblem['field'];

/** Sheet for planning, changing or cancelling a guest's stay. */
@Component({
  selector: 'vl-add-guest-sheet',
  imports: [
    Button,
    Callout,
    Chip,
    ChipStrip,
    DeleteConfirmation,
    FieldLabel,
    SectionTitle,
    Sheet,
    SheetTitle,
    Stepper,
    StickyBar,
    TextInput,
    Tr,
  ],
  templateUrl: './guest-sheet.html',
  styleUrl: './guest-sheet.css',
})
export class AddGuestSheet {
  readonly studioId = input.required<string>();
  readonly timezone = input.required<string>();
  readonly today = input.required<DateKey>();
  /** The stations that a guest can have. */
  readonly stations = input.required<readonly Pick<Station, 'id' | 'name'>[]>();
  /** Null when adding a new stay. */
  readonly guest = input.required<StudioGuest | null>();
  readonly added = output<StudioGuest>();
  readonly updated = output<StudioGuest>();
  readonly removed = output<string>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  protected readonly saving = new Mutation();
  protected readonly removing = new Mutation();

  protected readonly form = formState(() => guestForm(this.guest(), this.timezone()));
  /** The fields whose errors are shown. Others are added when they lose focus. */
  private readonly left = formState<readonly Field[]>(() => (this.guest() ? ['name', 'to'] : ['to']));
  private readonly allProblems = computed(() => guestProblems(this.form(), !!this.guest()));
  protected readonly problems = computed<Partial<Record<Field, string>>>(() =>
    Object.fromEntries(
      this.allProblems()
        .filter(({ field }) => this.left().includes(field))
        .map(({ field, message }) => [field, message]),
    ),
  );
  private readonly isBusy = computed(() => this.saving.busy() || this.removing.busy());
  protected readonly canSave = computed(() => {
    const [form, guest] = [this.form(), this.guest()];
    if (this.isBusy() || this.allProblems().length || !form.from || !form.to) return false;
    return !guest || Object.keys(guestPatch(form, guest, this.timezone())).length > 0;
  });
  protected readonly firstDays = computed(() =>
    guestDateMins(this.form(), this.today(), this.guest(), this.timezone()),
  );

  /** New dates for a stay that the guest has accepted with other dates. */
  protected readonly askedDays = computed(() => {
    const { accepted, asked } = this.guest() ?? {};
    return accepted !== false && asked
      ? formatDateRange(asked.startsAt, asked.endsAt, this.timezone())
      : null;
  });

  protected readonly id = uniqueId('guest');
  protected readonly limits = GUEST_LIMITS;
  protected readonly workOptions = GUEST_WORK_OPTIONS;
  protected readonly toggleWork = toggleGuestWork;
  protected readonly slotsLabel = guestSlotsLabel;
  protected readonly removalNote = guestRemovalNote;

  protected close(): void {
    if (!this.isBusy()) this.closed.emit();
  }

  protected change(change: Partial<GuestForm>): void {
    this.form.update((form) => ({ ...form, ...change }));
  }

  protected leave(field: Field): void {
    this.left.update((fields) => [...fields, field]);
  }

  protected save(event: Event): void {
    event.preventDefault();
    if (!this.canSave()) return;
    const guest = this.guest();
    const [form, zone] = [this.form(), this.timezone()];
    const request = guest
      ? this.api.updateGuest(this.studioId(), guest.id, guestPatch(form, guest, zone))
      : this.api.addGuest(this.studioId(), guestBody(form, zone, null));
    this.removing.clearError();
    this.saving.send(request, {
      task: msg('salvare il guest {name}'),
      values: { name: form.name.trim() },
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      done: (saved) => (guest ? this.updated : this.added).emit(saved),
    });
  }

  /** Keeps the dates that the guest has accepted, and saves all other changes. */
  protected keepDays(guest: StudioGuest): void {
    const { id, name, startsAt, endsAt } = guest;
    const zone = this.timezone();
    const { from, to } = guestForm(guest, zone);
    const patch = { ...guestPatch({ ...this.form(), from, to }, guest, zone), startsAt, endsAt };
    this.saving.send(this.api.updateGuest(this.studioId(), id, patch), {
      task: msg('salvare il guest {name}'),
      values: { name },
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      done: (saved) => this.updated.emit(saved),
    });
  }

  protected remove({ id, name }: StudioGuest): void {
    this.saving.clearError();
    this.removing.send(this.api.removeGuest(this.studioId(), id).pipe(ignoreNotFound()), {
      task: msg('cancellare il guest {name}'),
      values: { name },
      fallback: msg('Non siamo riusciti a cancellarlo. Controlla la connessione e riprova.'),
      done: () => this.removed.emit(id),
    });
  }
}
