import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  model,
  output,
  viewChild,
} from '@angular/core';
import { scrollBehavior } from '../../../core/navigation/scroll.ts';
import { zoneSlugLabel } from '../../../domain/brief/brief-labels.ts';
import type { BodyRegion } from '../../../domain/catalog/body-map.ts';
import type { BodyViewId } from '../../../domain/catalog/body-regions.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { HAPTIC_TAP } from '../../../ui/haptic-tap.ts';
import { OptionButton } from '../../../ui/option-buttons.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Stage } from '../../../ui/stage.ts';
import { Tr } from '../../../ui/tr.ts';
import {
  type BodyMapState,
  closeMapRegion,
  openMapRegion,
  regionHotspots,
  setMapView,
  sideLabels,
  toggleAllZones,
  viewHint,
  viewTabs,
  zoneListPanel,
  zoneScopeNote,
} from '../body-map-view.ts';
import { BodyFigure } from './body-figure.ts';

/** A zone, and the region in whose list it was chosen. Some zones are listed in two regions. */
export interface ZonePick {
  readonly zone: string;
  readonly region: BodyRegion;
}

/** Shows the body from four sides. Tapping a region lists its zones, from which the client chooses. */
@Component({
  selector: 'vl-body-map',
  imports: [BodyFigure, Button, Card, Chip, ChipStrip, OptionButton, SectionTitle, Stage, Tr],
  templateUrl: './body-map.html',
  styleUrl: './body-map.css',
})
export class BodyMap {
  readonly zones = input<readonly string[]>([]);
  readonly state = model<BodyMapState>({ view: 'FRONT', mapRegion: null, allZones: false });
  readonly pick = output<ZonePick>();
  readonly remove = output<string>();
  readonly clear = output();

  private readonly hapticTap = inject(HAPTIC_TAP);
  private readonly injector = inject(Injector);
  private readonly stage = viewChild.required('stage', { read: ElementRef });
  private readonly zoneList = viewChild<ElementRef<HTMLElement>>('zoneList');
  private readonly listSwitch = viewChild.required('listSwitch', { read: ElementRef });

  protected readonly view = computed(() => this.state().view);
  protected readonly tabs = computed(() => viewTabs(this.view()));
  protected readonly sides = computed(() => sideLabels(this.view()));
  protected readonly hint = computed(() => viewHint(this.view()));
  protected readonly hits = computed(() => regionHotspots(this.view(), this.state().mapRegion, this.zones()));
  protected readonly panel = computed(() => {
    const { view, mapRegion, allZones } = this.state();
    return zoneListPanel(view, mapRegion, allZones, this.zones());
  });
  protected readonly picks = computed(() =>
    this.zones().map((slug) => ({ slug, label: zoneSlugLabel(slug) })),
  );
  protected readonly note = computed(() => zoneScopeNote(this.view(), this.zones()));

  protected setView(view: BodyViewId): void {
    this.state.update((state) => setMapView(state, view));
  }

  protected tap(region: BodyRegion): void {
    this.hapticTap();
    this.state.update((state) => openMapRegion(state, region.id));
    this.afterChange(() => this.reveal(this.zoneList()));
  }

  protected toggleAll(): void {
    this.state.update(toggleAllZones);
    this.afterChange(() => {
      this.reveal(this.state().allZones ? this.zoneList() : this.stage());
      this.focusListSwitch();
    });
  }

  protected onPick(zone: string, region: BodyRegion): void {
    this.state.update((state) => ({ ...state, mapRegion: region.id }));
    this.pick.emit({ zone, region });
  }

  protected onRemove(zone: string): void {
    this.remove.emit(zone);
    this.afterChange(() => {
      if (!this.picks().length) this.focusListSwitch();
    });
  }

  protected onClear(): void {
    this.state.update(closeMapRegion);
    this.clear.emit();
    this.afterChange(() => this.focusListSwitch());
  }

  private focusListSwitch(): void {
    this.listSwitch().nativeElement.focus({ preventScroll: true });
  }

  private afterChange(act: () => void): void {
    afterNextRender(act, { injector: this.injector });
  }

  /** Phones have no room for both the figure and the list, so scroll to the one that matters. */
  private reveal(part: ElementRef<HTMLElement> | undefined): void {
    part?.nativeElement.scrollIntoView({ block: 'nearest', behavior: scrollBehavior() });
  }
}
