import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { defer } from 'rxjs';
import type { ArtistProfile } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import {
  EMPTY_STYLE_RANKS,
  ranksFromProfile,
  ranksToPayload,
  type StyleRanks,
} from '../../../domain/catalog/style-ranks.ts';
import { changedFields, pickFields } from '../../../domain/changes.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { ErrorState } from '../../../ui/error-state.ts';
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
import { whoForm } from './profile-forms.ts';
import { ProfileWhoBlock } from './who-block.ts';

/**
 * Fields that each part of the page takes from the response when it saves. The other fields may be outdated,
 * because another part may have sent newer values.
 */
const PARTS = {
  published: ({ published }) => ({ published }),
  who: (answer) => {
    const { slug, publicUrl } = answer;
    return { ...pickFields(answer, Object.keys(whoForm(answer))), slug, publicUrl };
  },
  contacts: ({ socials, showPublicEmail }) => ({ socials, showPublicEmail }),
  styles: ({ stylesMain, stylesSecondary }) => ({ stylesMain, stylesSecondary }),
} satisfies Record<string, (answer: ArtistProfile) => Partial<ArtistProfile>>;

const PUBLISHED = 'published';
const STYLES = 'styles';

@Component({
  selector: 'vl-page-artist-modifica',
  imports: [
    Button,
    Callout,
    Card,
    ErrorState,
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
  protected readonly back = inject(BackNavigationService);

  protected readonly profile = new ServerResource(() => this.api.profile());
  protected readonly publishing = new OptimisticUpdates<boolean>();
  protected readonly published = computed(
    () => this.publishing.of(PUBLISHED) ?? this.profile.value()?.published ?? false,
  );
  protected readonly ranking = new OptimisticUpdates<StyleRanks>();
  protected readonly ranks = computed(() => {
    const profile = this.profile.value();
    return this.ranking.of(STYLES) ?? (profile ? ranksFromProfile(profile) : EMPTY_STYLE_RANKS);
  });
  /** Style ranks that the server last accepted. The next change is sent as the difference from them. */
  private takenRanks = EMPTY_STYLE_RANKS;

  protected readonly bannerTitle = computed(() => publishedBannerTitle(this.published()));
  protected readonly visibleSub = computed(() => publishedVisibilitySub(this.published()));
  protected readonly hostOf = urlWithoutScheme;
  protected readonly missingLine = missingFieldsLine;
  protected readonly availability = availabilitySummary;

  protected publish(published: boolean): void {
    this.publishing.send(PUBLISHED, published, this.api.updateProfile({ published }), {
      stored: (answer) => this.adopt('published', answer),
      task: published ? msg('pubblicare il tuo profilo') : msg('nascondere il tuo profilo'),
      fallback: published
        ? msg('Il profilo non è stato pubblicato. Riprova.')
        : msg('Il profilo è ancora visibile. Riprova.'),
    });
  }

  protected rank(ranks: StyleRanks): void {
    if (!this.ranking.of(STYLES)) this.takenRanks = this.ranks();
    const save = defer(() =>
      this.api.updateProfile(changedFields(ranksToPayload(this.takenRanks), ranksToPayload(ranks))),
    );
    this.ranking.send(STYLES, ranks, save, {
      stored: (answer) => {
        this.takenRanks = ranks;
        this.adopt('styles', answer);
      },
      task: msg('salvare i tuoi stili'),
      fallback: msg('Non ho salvato gli stili. Riprova.'),
    });
  }

  protected adopt(part: keyof typeof PARTS, answer: ArtistProfile): void {
    const { missing } = answer;
    this.profile.update((profile) => ({ ...profile, ...PARTS[part](answer), missing }));
  }
}
