import { Component, computed, ElementRef, inject, input, signal, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { Studio } from '../../../../../contract/studios.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { formatWeekdaySet } from '../../../domain/dates/calendar-names.ts';
import { studioPreviewProfile } from '../../../domain/artists/profile-preview.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { ProfilePreviewCard } from '../../../ui/profile-preview-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { StudioContactsSheet } from './contacts-sheet.ts';
import { Gallery } from './gallery.ts';
import { StudioHoursSheet } from './hours-sheet.ts';
import { StudioIdentitySheet } from './identity-sheet.ts';
import { StudioPhotosSheet } from './photos-sheet.ts';

type StudioProfileSheet = 'identity' | 'photos' | 'hours' | 'contacts';

interface ProfileSectionRow {
  readonly id: StudioProfileSheet;
  readonly label: string;
  readonly value: string;
}

function profileSectionRows({ name, photoCount, openingDays, contactsCount }: Studio): ProfileSectionRow[] {
  const hours = formatWeekdaySet(openingDays) || translate('Non indicati');
  return [
    { id: 'identity', label: translate('Nome e indirizzo'), value: name },
    { id: 'photos', label: translate('Foto'), value: String(photoCount) },
    { id: 'hours', label: translate('Orari di apertura'), value: hours },
    { id: 'contacts', label: translate('Contatti'), value: String(contactsCount) },
  ];
}

/** The studio's public profile, with the sheets for editing it. */
@Component({
  selector: 'vl-page-studio-profilo',
  imports: [
    Button,
    Callout,
    ListGroup,
    ListRow,
    LoadingRow,
    ProfilePreviewCard,
    RouterLink,
    StudioContactsSheet,
    StudioHoursSheet,
    StudioIdentitySheet,
    StudioLoadError,
    StudioPhotosSheet,
    Tr,
  ],
  templateUrl: './profile.html',
  host: { class: 'vl-page' },
})
export class StudioProfilePage {
  readonly id = input.required<string>();

  protected readonly back = inject(BackNavigationService);
  protected readonly context = studioPageContext(this.id, { refresh: true });
  protected readonly studio = this.context.studio;
  protected readonly canEdit = computed(() => this.studio()?.permissions.profile === true);
  protected readonly preview = studioPreviewProfile;
  protected readonly rows = profileSectionRows;
  protected readonly publishing = new Mutation();
  private readonly pageLink = viewChild<unknown, ElementRef<HTMLElement>>('pageLink', { read: ElementRef });

  protected readonly sheet = signal<StudioProfileSheet | null>(null);
  /** Belongs to the page, so that uploads continue when the sheet is closed. */
  protected readonly gallery = new Gallery({
    open: () => this.sheet() === 'photos',
    studioId: this.id,
    changed: () => this.onPhotosChanged(),
  });
  /** True if the number of photos has to be reloaded once their sheet is closed. */
  private photosChanged = false;

  constructor() {
    new InPageHistory();
  }

  protected publish(): void {
    this.publishing.send(this.context.store.saveProfile({ published: true }), {
      task: msg('pubblicare la pagina dello studio'),
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      // The button disappears with its callout, so move the focus to the link to the public page.
      done: () => this.pageLink()?.nativeElement.focus({ preventScroll: true }),
    });
  }

  protected open(sheet: StudioProfileSheet): void {
    this.gallery.clearErrors();
    this.sheet.set(sheet);
  }

  protected close(): void {
    this.sheet.set(null);
    if (this.photosChanged) this.refresh();
  }

  private onPhotosChanged(): void {
    this.photosChanged = true;
    if (this.sheet() !== 'photos') this.refresh();
  }

  /** Reloads the studio in the background. If that fails, the rows stay as they are. */
  private refresh(): void {
    this.photosChanged = false;
    this.context.store.refreshQuietly();
  }
}
