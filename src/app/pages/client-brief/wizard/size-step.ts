import { Component, computed, inject, model, output } from '@angular/core';
import type { SizeScope } from '../../../../../contract/projects.ts';
import { Button } from '../../../ui/button.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChoiceCard } from '../../../ui/choice-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { Well } from '../../../ui/well.ts';
import { type BodyMapState, type QuickZone, openMapRegion, quickZones } from '../body-map-view.ts';
import { effectiveScope } from '../../../domain/brief/brief-sizes.ts';
import { BriefStore } from '../brief-store.ts';
import { SizeCard } from './size-card.ts';

/** Asks for the size of the tattoo, as a whole or for each zone. */
@Component({
  selector: 'vl-size-step',
  imports: [Button, Chip, ChipStrip, ChoiceCard, SizeCard, Tr, Well],
  templateUrl: './size-step.html',
  styleUrl: './size-step.css',
})
export class SizeStep {
  /** State of the body map. If no zone has been chosen, its view determines which zones are offered here. */
  readonly map = model.required<BodyMapState>();
  /** The zone whose card is expanded, if each zone has its own size. */
  readonly openZone = model<string | null>(null);
  readonly toMap = output();

  private readonly store = inject(BriefStore);
  protected readonly questionId = uniqueId('question');

  protected readonly zoneCount = computed(() => this.store.answers().zoneSlugs.length);
  protected readonly scope = computed(() => effectiveScope(this.store.answers()));
  protected readonly quickZones = computed(() => quickZones(this.map().view));
  protected readonly rows = computed(() => this.store.sizeRows(this.openZone()));

  protected pickQuick({ slug, view, regionId }: QuickZone): void {
    this.store.pickQuickZone(slug);
    this.map.update((map) => openMapRegion({ ...map, view }, regionId));
  }

  protected setScope(scope: SizeScope): void {
    this.store.setScope(scope);
    if (scope === 'SEPARATE') this.openZone.set(this.store.answers().zoneSlugs[0]);
  }

  protected setSize(zone: string | null, cm: number): void {
    if (zone === null) this.store.setSize(cm);
    else this.store.setZoneSize(zone, cm);
  }
}
