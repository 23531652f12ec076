import { Component, signal } from '@angular/core';
import { studioSettingToggles } from '../../ui/studio-toggles.ts';
import { setToggleItem, type ToggleChange, ToggleListCard } from '../../ui/toggle-list-card.ts';

@Component({
  selector: 'vl-studio-gallery',
  imports: [ToggleListCard],
  template: `
    <h2>vl-toggle-list-card · wizard (s-nuovo step 3)</h2>
    <vl-toggle-list-card variant="wizard" [items]="items()" (toggle)="flip($event)" />

    <h2 class="second">vl-toggle-list-card · settings (s-impostazioni)</h2>
    <vl-toggle-list-card [items]="items()" (toggle)="flip($event)" />
  `,
  styleUrl: './widget-gallery.css',
})
export class StudioGallery {
  protected readonly items = signal(studioSettingToggles());

  protected flip({ id, value }: ToggleChange): void {
    this.items.update((items) => setToggleItem(items, id, value));
  }
}
