import { Component, DOCUMENT, afterNextRender, inject, signal } from '@angular/core';
import { Logo } from '../../ui/logo.ts';
import { ButtonSamples } from './button-samples.ts';
import { ChoiceSamples } from './choice-samples.ts';
import { ChromeSamples, type SampleSheet } from './chrome-samples.ts';
import { FeedbackSamples } from './feedback-samples.ts';
import { FieldSamples } from './field-samples.ts';
import { LayoutSamples } from './layout-samples.ts';
import { MediaSamples } from './media-samples.ts';
import { SheetSamples } from './sheet-samples.ts';
import { SiteSamples } from './site-samples.ts';
import { SurfaceSamples } from './surface-samples.ts';
import { TextSamples } from './text-samples.ts';
import { WidgetSamples } from './widget-samples.ts';

/** URL fragments that open the gallery with one of its sheets. */
const SHEET_LINKS: Readonly<Record<string, SampleSheet>> = {
  '#sheet-lista': 'lista',
  '#sheet-proposta': 'proposta',
};

/**
 * Shows all widgets in their variants and states at the width of a phone, and layouts at the width of the
 * page.
 */
@Component({
  selector: 'ui-gallery',
  imports: [
    ButtonSamples,
    ChoiceSamples,
    ChromeSamples,
    FeedbackSamples,
    FieldSamples,
    LayoutSamples,
    Logo,
    MediaSamples,
    SheetSamples,
    SiteSamples,
    SurfaceSamples,
    TextSamples,
    WidgetSamples,
  ],
  templateUrl: './ui-gallery.html',
  styleUrl: './ui-gallery.css',
})
export class UiGallery {
  protected readonly sheet = signal<SampleSheet | null>(null);
  protected readonly date = signal(0);
  protected readonly check = signal(true);

  constructor() {
    const { location } = inject(DOCUMENT);
    afterNextRender(() => this.sheet.set(SHEET_LINKS[location.hash] ?? null));
  }
}
