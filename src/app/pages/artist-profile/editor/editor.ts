import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { ArtistProfile } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { Reading } from '../../../core/reading.ts';
import {
  EMPTY_STYLE_RANKS,
  ranksFromProfile,
  ranksToPayload,
  type StyleRanks,
} from '../../../domain/style-ranks.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Failure } from '../../../ui/failure.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StyleCyclePicker } from '../../../ui/style-cycle-picker.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import {
  availabilitySummary,
  missingFieldsLine,
  publishedBannerTitle,
  publishedVisibilitySub,
  urlWithoutScheme,
} from '../profile-texts.ts';
import { ProfileContactsBlock } from './contacts-block.ts';
import { SavedChoice } from './saved-choice.ts';
import { ProfileWhoBlock } from './who-block.ts';

/** What each part of the page sends, and so takes from the answer: another part's may be older. */
const PARTS = {
  published: ['published'],
  who: [
    'logoUrl',
    'coverUrl',
    'displayName',
    'city',
    'studioName',
    'bio',
    'lookingForText',
    'languages',
    'slug',
    'publicUrl',
  ],
  contacts: ['socials', 'showPublicEmail'],
  styles: ['stylesMain', 'stylesSecondary'],
} as const satisfies Record<string, readonly (keyof ArtistProfile)[]>;

@Component({
  selector: 'vl-page-artist-modifica',
  imports: [
    Button,
    Callout,
    Card,
    Failure,
    LoadingRow,
    ProfileContactsBlock,
    ProfileWhoBlock,
    RouterLink,
    StyleCyclePicker,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './editor.html',
  styleUrl: './editor.css',
  host: { class: 'vl-page' },
})
export class ArtistEditPage {
  private readonly api = inject(ArtistApi);
  private readonly back = inject(BackNavigationService);

  protected readonly profile = new Reading(
    () => this.api.profile(),
    msg('Controlla la connessione e riprova.'),
  );
  protected readonly published = new SavedChoice({
    stored: () => this.profile.value()?.published ?? false,
    save: (published: boolean) => this.api.updateProfile({ published }),
    saved: (answer) => this.adopt('published', answer),
    fallback: (published) =>
      published
        ? msg('Il profilo non è stato pubblicato. Riprova.')
        : msg('Il profilo è ancora visibile. Riprova.'),
  });
  protected readonly styles = new SavedChoice({
    stored: () => {
      const profile = this.profile.value();
      return profile ? ranksFromProfile(profile) : EMPTY_STYLE_RANKS;
    },
    save: (ranks: StyleRanks) => this.api.updateProfile(ranksToPayload(ranks)),
    saved: (answer) => this.adopt('styles', answer),
    fallback: () => msg('Non ho salvato gli stili. Riprova.'),
  });

  protected readonly bannerTitle = computed(() => publishedBannerTitle(this.published.value()));
  protected readonly visibleSub = computed(() => publishedVisibilitySub(this.published.value()));
  protected readonly hostOf = urlWithoutScheme;
  protected readonly missingLine = missingFieldsLine;
  protected readonly availability = availabilitySummary;

  protected origin() {
    return this.back.from();
  }

  protected adopt(part: keyof typeof PARTS, answer: ArtistProfile): void {
    const fields = Object.fromEntries(PARTS[part].map((key) => [key, answer[key]]));
    this.profile.update((profile) => ({ ...profile, ...fields, missing: answer.missing }));
  }
}
