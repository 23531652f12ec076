import { Component, type WritableSignal, computed, inject, input, output } from '@angular/core';
import type { WantedPost } from '../../../../../contract/discovery.ts';
import {
  CITY_MAX,
  WANTED_MAX_SESSIONS,
  WANTED_NOTE_MAX,
  WANTED_TEXT_MAX,
  WANTED_TITLE_MAX,
} from '../../../../../contract/limits.ts';
import type { Named } from '../../../../../contract/shared.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { DEFAULT_TIME_ZONE, toDateKey } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { DeleteConfirmation } from '../../../ui/delete-confirmation.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Stepper } from '../../../ui/stepper.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { mergeStyleOptions, parseSizeCm } from '../../artist-work/work-fields.ts';
import { type FormChip, moodFamilies, placeChips, styleChips, toggled } from './wanted-choices.ts';
import {
  wantedBodyFromDraft,
  type WantedDraft,
  wantedFaults,
  wantedFootLine,
  wantedPatch,
} from './wanted-form.ts';

@Component({
  selector: 'vl-wanted-sheet',
  imports: [
    Button,
    Callout,
    Chip,
    ChipStrip,
    DeleteConfirmation,
    FieldLabel,
    Sheet,
    SheetTitle,
    Stepper,
    StickyBar,
    TextArea,
    TextInput,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './wanted-sheet.html',
  styleUrl: './wanted-sheet.css',
})
export class WantedSheet {
  /** Null for a new post. */
  readonly post = input.required<WantedPost | null>();
  /** Owned by the page, so that unsaved text survives closing and reopening the sheet. */
  readonly draft = input.required<WritableSignal<WantedDraft>>();
  /** Styles on the artist's profile. */
  readonly styles = input<readonly Named[]>([]);
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly city = input('');

  readonly saved = output<WantedPost>();
  /** Id of the deleted post. */
  readonly removed = output<string>();
  readonly closed = output();

  private readonly api = inject(ArtistApi);
  protected readonly saving = new Mutation();
  protected readonly removing = new Mutation();

  protected readonly d = computed(() => this.draft()());

  protected readonly placeChips = computed(() => placeChips(this.d().zoneSlugs));
  protected readonly placesAreFull = computed(() => this.placeChips().some(({ blocked }) => blocked));
  protected readonly styleChips = computed(() =>
    styleChips(mergeStyleOptions(this.styles(), this.post()?.styles ?? []), this.d().styleSlugs),
  );
  protected readonly moodFamilies = computed(() => moodFamilies(this.d().moodSlugs));
  protected readonly today = computed(() => toDateKey(this.tz(), Date.now()));
  protected readonly faults = computed(() => wantedFaults(this.d(), this.tz()));
  protected readonly foot = computed(() => wantedFootLine(this.d(), this.tz()));
  protected readonly body = computed(() =>
    wantedBodyFromDraft(this.d(), { zone: this.tz(), base: this.post() }),
  );
  /** How the board shows a size without a maximum. */
  protected readonly openSize = computed(() => `${parseSizeCm(this.d().sizeMin) ?? 30}+ cm`);

  protected readonly titleMax = WANTED_TITLE_MAX;
  protected readonly textMax = WANTED_TEXT_MAX;
  protected readonly noteMax = WANTED_NOTE_MAX;
  protected readonly cityMax = CITY_MAX;
  protected readonly mostSessions = WANTED_MAX_SESSIONS;
  protected readonly id = uniqueId('wanted');
  protected readonly footId = `${this.id}-foot`;

  protected readonly sessionsText = (sessions: number): string =>
    sessions === 1 ? translate('UNA SEDUTA') : translate('{n} SEDUTE', { n: sessions });

  protected patch(change: Partial<WantedDraft>): void {
    this.draft().update((draft) => ({ ...draft, ...change }));
  }

  protected tap(field: 'zoneSlugs' | 'styleSlugs' | 'moodSlugs', chip: FormChip): void {
    this.patch({ [field]: toggled(this.d()[field], chip) });
  }

  protected save(until: HTMLInputElement): void {
    const body = this.body();
    // The value of an incomplete date is empty, so the post would be saved without an end date.
    if (!body || !until.reportValidity()) return;
    const post = this.post();
    const request = post
      ? this.api.updateWanted(post.id, wantedPatch(post, body, this.tz()))
      : this.api.createWanted(body);
    this.saving.send(request, {
      task: post ? msg('salvare il Wanted') : msg('mettere il Wanted in bacheca'),
      fallback: post
        ? msg('Non ho salvato le modifiche. Riprova.')
        : msg('Il Wanted non è andato in bacheca. Riprova.'),
      done: (answer) => this.saved.emit(answer),
    });
  }

  protected remove(): void {
    const post = this.post();
    if (!post) return;
    this.removing.send(this.api.deleteWanted(post.id), {
      task: msg('eliminare il Wanted'),
      fallback: msg('Non ho eliminato l’annuncio: è ancora in bacheca. Riprova.'),
      done: () => this.removed.emit(post.id),
    });
  }

  protected close(): void {
    if (!this.saving.busy() && !this.removing.busy()) this.closed.emit();
  }
}
