import { Component } from '@angular/core';
import { ArtistGallery } from './artist-gallery.ts';
import { AttentionGallery } from './attention-gallery.ts';
import { BookingGallery } from './booking-gallery.ts';
import { BriefGallery } from './brief-gallery.ts';
import { FitGallery } from './fit-gallery.ts';
import { FlashGallery } from './flash-gallery.ts';
import { ProfileGallery } from './profile-gallery.ts';
import { SettingsGallery } from './settings-gallery.ts';
import { StudioGallery } from './studio-gallery.ts';
import { StyleGallery } from './style-gallery.ts';
import { WizardGallery } from './wizard-gallery.ts';

/** Samples of widgets for domain types, such as artists, flash designs and settings. */
@Component({
  selector: 'ui-widget-samples',
  imports: [
    ArtistGallery,
    AttentionGallery,
    BookingGallery,
    BriefGallery,
    FitGallery,
    FlashGallery,
    ProfileGallery,
    SettingsGallery,
    StudioGallery,
    StyleGallery,
    WizardGallery,
  ],
  template: `
    <vl-artist-gallery />
    <vl-fit-gallery />
    <vl-attention-gallery />
    <vl-flash-gallery />
    <vl-profile-gallery />
    <vl-booking-gallery />
    <vl-brief-gallery />
    <vl-wizard-gallery />
    <vl-style-gallery />
    <vl-settings-gallery />
    <vl-studio-gallery />
  `,
})
export class WidgetSamples {}
