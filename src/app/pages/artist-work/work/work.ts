import {
  Component,
  type ElementRef,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import type { PortfolioItem } from '../../../../../contract/artist-work.ts';
import type { Flash } from '../../../../../contract/discovery.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { PlatformService } from '../../../core/device/platform.ts';
import { ResponseCache } from '../../../core/server-state/response-cache.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { chunkRows, VirtualRows } from '../../../core/lists/virtual-rows.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { ownFlashCardModel } from '../../../domain/artists/flash-cards.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import { photoText } from '../../../domain/pictures/photo-text.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FlashRow } from '../../../ui/flash-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Photo } from '../../../ui/photo.ts';
import { Seg } from '../../../ui/seg.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TileAdd } from '../../../ui/tile-add.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { UploadTile } from '../../../ui/upload-tile.ts';
import { LavoriFlashDetailSheet } from '../flash/flash-detail-sheet.ts';
import { FlashWall } from '../flash/flash-wall.ts';
import { EMPTY_NEW_FLASH_FORM } from '../flash/new-flash.ts';
import { LavoriFlashSheet, NewFlashDraft } from '../flash/new-flash-sheet.ts';
import { LavoriPhotoSheet } from '../photo/photo-sheet.ts';
import { mergeStyleOptions } from '../work-fields.ts';
import { DevicePhotos } from './device-photos.ts';
import { Portfolio } from './portfolio.ts';

type WorkTab = 'portfolio' | 'flash';

/** The last open tab, remembered while the app runs. */
let lastWorkTab: WorkTab = 'portfolio';

/** How many photos can be chosen at once in the phone's gallery. */
const MAX_PHOTOS_PER_PICK = 10;

/** Page for managing the artist's portfolio photos and flash designs. */
@Component({
  selector: 'vl-page-artist-lavori',
  imports: [
    Button,
    Callout,
    EmptyState,
    ErrorState,
    FlashRow,
    LavoriFlashDetailSheet,
    LavoriFlashSheet,
    LavoriPhotoSheet,
    LoadingRow,
    Photo,
    Seg,
    StickyBar,
    TileAdd,
    Tr,
    UndoBar,
    UploadTile,
    VirtualRows,
  ],
  templateUrl: './work.html',
  styleUrl: './work.css',
  host: { class: 'vl-page' },
})
export class ArtistWorkPage {
  readonly vista = input<string>();

  private readonly api = inject(ArtistApi);
  private readonly device = inject(DevicePhotos);
  private readonly platform = inject(PlatformService);
  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');

  protected readonly tab = signal(lastWorkTab);
  protected readonly workTabs = computed(() => [
    { value: 'portfolio' as const, label: translate('Portfolio') },
    { value: 'flash' as const, label: translate('Flash') },
  ]);

  protected readonly work = new ServerResource(
    () => this.api.work(),
    msg('Controlla la connessione e riprova.'),
    inject(ResponseCache).of('work'),
  );
  /** Optional: if the profile can't be loaded, the sheets offer no styles. */
  private readonly profile = new ServerResource(
    () => this.api.profile(),
    msg('Controlla la connessione e riprova.'),
    inject(ResponseCache).of('profile'),
  );
  protected readonly tz = computed(() => this.profile.value()?.timezone || DEFAULT_TIME_ZONE);
  protected readonly styles = computed(() => {
    const profile = this.profile.value();
    return profile ? mergeStyleOptions(profile.stylesMain, profile.stylesSecondary) : [];
  });

  protected readonly newFlashOpen = signal(false);
  protected readonly newFlash = new NewFlashDraft(this.newFlashOpen);
  protected readonly portfolio = new Portfolio(
    this.work,
    () => this.tab() === 'portfolio' && !this.newFlashOpen(),
  );
  protected readonly wall = new FlashWall(this.work);
  protected readonly groups = computed(() =>
    chunkRows(this.wall.designs().map((design) => this.rowOf(design))),
  );
  protected readonly archivedRows = computed(() =>
    this.wall.archived.value()?.map((design) => this.rowOf(design)),
  );

  protected readonly isNative = this.platform.isNative;
  protected readonly isTouch = this.platform.isTouchPrimary;
  protected readonly accept = ACCEPTED_IMAGE_TYPES;

  constructor() {
    new InPageHistory();
    effect(() => {
      const wanted = this.vista()?.trim().toLowerCase();
      if (wanted === 'portfolio' || wanted === 'flash') untracked(() => this.setTab(wanted));
    });
  }

  protected setTab(tab: WorkTab | null): void {
    if (!tab) return;
    lastWorkTab = tab;
    this.tab.set(tab);
  }

  protected async addPhotos(): Promise<void> {
    if (this.isNative()) this.portfolio.uploads.add(await this.device.cameraPhoto());
    else this.chooser().nativeElement.click();
  }

  protected async fromGallery(): Promise<void> {
    this.portfolio.uploads.add(await this.device.galleryPhotos(MAX_PHOTOS_PER_PICK));
  }

  protected onFiles(): void {
    const chooser = this.chooser().nativeElement;
    this.portfolio.uploads.add([...(chooser.files ?? [])]);
    // Allow the same file to be chosen again.
    chooser.value = '';
  }

  protected hang(design: Flash): void {
    this.wall.hang(design);
    this.newFlash.form.set(EMPTY_NEW_FLASH_FORM);
    this.newFlashOpen.set(false);
  }

  protected spoken(item: PortfolioItem): string {
    const photo = photoText(translate('Foto del portfolio'), item);
    return item.healed ? translate('{photo}, guarito', { photo }) : translate('{photo}, fresco', { photo });
  }

  private rowOf(design: ReturnType<FlashWall['designs']>[number]) {
    return { design, card: ownFlashCardModel(design, Date.now(), this.tz()) };
  }
}
