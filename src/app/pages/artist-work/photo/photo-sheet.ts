import {
  Component,
  DOCUMENT,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  signal,
} from '@angular/core';
import type { PortfolioItem } from '../../../../../contract/artist-work.ts';
import type { Named } from '../../../../../contract/shared.ts';
import { styleLabel, zoneLabel } from '../../../domain/brief/stored-names.ts';
import { zoneBySlug } from '../../../domain/catalog/body-map.ts';
import { photoText } from '../../../domain/pictures/photo-text.ts';
import { translate } from '../../../domain/translate.ts';
import { Callout } from '../../../ui/callout.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { DeleteConfirmation } from '../../../ui/delete-confirmation.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { Photo } from '../../../ui/photo.ts';
import { Seg } from '../../../ui/seg.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { mergeStyleOptions, toggleSlug } from '../work-fields.ts';
import { type PhotoChange, parsePortfolioDetail, typedChange, type TypedFact } from './photo-change.ts';
import { SHORTEST_SEARCH, zoneSearch } from './zone-search.ts';

/** Sheet for the details of a portfolio photo. Emits every change at once. */
@Component({
  selector: 'vl-lavori-photo-sheet',
  imports: [
    Callout,
    Chip,
    ChipStrip,
    DeleteConfirmation,
    FieldLabel,
    Photo,
    PhotoFrame,
    Seg,
    Sheet,
    SheetTitle,
    TextInput,
    Tr,
  ],
  templateUrl: './photo-sheet.html',
  styleUrls: ['../work-sheet.css', './photo-sheet.css'],
})
export class LavoriPhotoSheet {
  readonly item = input.required<PortfolioItem>();
  /** Styles on the artist's profile. */
  readonly styles = input<readonly Named[]>([]);
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);

  readonly changed = output<PhotoChange>();
  readonly remove = output();
  readonly closed = output();

  private readonly document = inject(DOCUMENT);
  protected readonly zoneQuery = signal('');
  /** The texts as typed. Saving doesn't reformat them. */
  protected readonly details = formState<Record<TypedFact, string>>(() => ({
    sizeCm: textOf(this.item().sizeCm),
    hours: textOf(this.item().hours),
  }));

  protected readonly shown = computed(() => photoText(translate('Foto del portfolio'), this.item()));
  protected readonly states = computed(() => [
    { value: false, label: translate('Fresco') },
    { value: true, label: translate('Guarito') },
  ]);
  protected readonly styleOptions = computed(() =>
    mergeStyleOptions(this.styles(), toList(this.item().style)),
  );
  protected readonly styleLabel = styleLabel;
  protected readonly zoneLabel = zoneLabel;
  protected readonly hits = computed(() => zoneSearch(this.zoneQuery(), this.item().zone?.slug));
  protected readonly findsNothing = computed(
    () => this.zoneQuery().trim().length >= SHORTEST_SEARCH && !this.hits().length,
  );
  protected readonly isSizeWrong = computed(
    () => parsePortfolioDetail('sizeCm', this.details().sizeCm) === undefined,
  );
  protected readonly areHoursWrong = computed(
    () => parsePortfolioDetail('hours', this.details().hours) === undefined,
  );

  protected readonly fieldId = uniqueId('photo');

  protected setHealed(healed: boolean | null): void {
    if (healed === null || healed === this.item().healed) return;
    this.changed.emit({ fact: 'healed', patch: { healed }, shown: { healed } });
  }

  protected tapStyle(tapped: Named): void {
    const styleSlug = toggleSlug(this.item().style?.slug ?? null, tapped.slug);
    this.changed.emit({ fact: 'style', patch: { styleSlug }, shown: { style: styleSlug ? tapped : null } });
  }

  protected setZone(slug: string | null): void {
    this.zoneQuery.set('');
    const zone = zoneBySlug(slug ?? '');
    const shown = zone ? { slug: zone.slug, name: zone.name, regionId: zone.regionId } : null;
    this.changed.emit({ fact: 'zone', patch: { zoneSlug: slug }, shown: { zone: shown } });
  }

  protected type(fact: TypedFact, text: string): void {
    this.details.update((details) => ({ ...details, [fact]: text }));
  }

  protected commit(fact: TypedFact): void {
    const change = typedChange(this.item(), fact, this.details()[fact]);
    if (change) this.changed.emit(change);
  }

  protected close(): void {
    // Blur the field first. An input that is removed from the page emits no blur event, so its text wouldn't
    // be saved.
    (this.document.activeElement as HTMLElement | null)?.blur();
    this.closed.emit();
  }
}

const toList = <T>(value: T | null): T[] => (value ? [value] : []);
const textOf = (value: number | null) => String(value ?? '');
