import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { styleSlugLabel } from '../../../domain/brief/brief-labels.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChoiceCard } from '../../../ui/choice-card.ts';
import { Divider } from '../../../ui/divider.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { StyleChip } from '../../../ui/style-chip.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { briefStyleGroups, moodFamilyGroups, stylesCountText, stylesFull } from '../style-groups.ts';

/** Lets the client choose up to three styles, by family or by name, and moods to go with them. */
@Component({
  selector: 'vl-style-picker',
  imports: [
    Button,
    Card,
    Chip,
    ChipStrip,
    ChoiceCard,
    Divider,
    EmptyState,
    SectionTitle,
    StyleChip,
    TextInput,
    Tr,
  ],
  templateUrl: './style-picker.html',
  styleUrl: './style-picker.css',
})
export class StylePicker {
  readonly selected = input<readonly string[]>([]);
  readonly unsure = input(false);
  readonly moods = input<readonly string[]>([]);
  readonly galleria = output();
  readonly info = output<string>();
  readonly toggleUnsure = output();
  readonly toggleStyle = output<string>();
  readonly toggleMood = output<string>();

  private readonly injector = inject(Injector);
  private readonly scroll = inject(ScrollService);
  private readonly moodsHead = viewChild.required<ElementRef<HTMLElement>>('moodsHead');

  protected readonly query = signal('');
  private readonly famOpen = signal<Readonly<Record<string, boolean>>>({});

  protected readonly families = computed(() =>
    briefStyleGroups(this.query(), this.selected(), this.famOpen()),
  );
  protected readonly moodFamilies = computed(() => moodFamilyGroups(this.moods()));
  protected readonly picks = computed(() =>
    this.selected().map((slug) => ({ slug, label: styleSlugLabel(slug) })),
  );
  protected readonly countLabel = computed(() => stylesCountText(this.selected().length));
  protected readonly full = computed(() => stylesFull(this.selected()));

  /**
   * Toggles a style without moving the list under the finger. The card above the list changes its height with
   * the chosen styles, so this scrolls by the difference.
   */
  protected toggleListed(slug: string): void {
    const top = () => this.moodsHead().nativeElement.getBoundingClientRect().top;
    const before = top();
    this.toggleStyle.emit(slug);
    afterNextRender(() => this.scroll.container()?.scrollBy(0, top() - before), { injector: this.injector });
  }

  protected toggleFamily(id: string): void {
    this.famOpen.update((open) => ({ ...open, [id]: !open[id] }));
  }
}
