import { Component, computed, inject, input, output, signal } from '@angular/core';
import { toObservable, toSignal } from '@angular/core/rxjs-interop';
import { debounceTime, distinctUntilChanged, map } from 'rxjs';
import type { DirectoryArtist } from '../../../../../contract/directory.ts';
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { CITY_MAX } from '../../../../../contract/limits.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { PublicApi } from '../../../core/api/public-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { formState } from '../../../ui/form-state.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { OriginService } from '../../client-discovery/origin.ts';
import {
  ALERT_KINDS,
  ALERT_RADII,
  type AlertForm,
  alertRequestFromForm,
  emptyAlertForm,
  styleChoices,
} from './alert-form.ts';

const SEARCH_PAUSE_MS = 250;
const LEAST_LETTERS = 2;
const MOST_ARTISTS = 6;

const CITY_FIELDS = {
  STYLE_RADAR: {
    label: msg('Da dove'),
    placeholder: msg('La tua città'),
    hint: msg('La distanza si misura da qui.'),
  },
  GUEST_SPOT_CITY: {
    label: msg('Città'),
    placeholder: msg('Città'),
    hint: msg('Ti scrivo quando un tatuatore annuncia un guest spot qui.'),
  },
  ARTIST_BOOKS: null,
};

/** Creates an alert for a style near a city, for an artist's books or for guest spots in a city. */
@Component({
  selector: 'vl-avvisi-new-sheet',
  imports: [
    Button,
    Chip,
    ChipStrip,
    LoadingRow,
    OptionList,
    OptionRow,
    Sentence,
    Sheet,
    SheetTitle,
    TextInput,
    Tr,
  ],
  templateUrl: './new-sheet.html',
  styleUrl: './new-sheet.css',
})
export class AvvisiNewSheet {
  /** Initial value of the city field. */
  readonly city = input.required<string>();
  readonly created = output<AlertRule>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly directory = inject(PublicApi);
  protected readonly cities = inject(OriginService).cities;
  protected readonly cityListId = uniqueId('cities');
  protected readonly longestCity = CITY_MAX;

  protected readonly kinds = ALERT_KINDS;
  protected readonly radii = ALERT_RADII;
  protected readonly draft = formState<AlertForm>(() => emptyAlertForm(this.city()));
  protected readonly request = computed(() => alertRequestFromForm(this.draft()));
  protected readonly sending = new Mutation();

  /** Null for an artist's books, which don't depend on a city. */
  protected readonly cityField = computed(() => CITY_FIELDS[this.draft().kind]);

  protected readonly styleQ = signal('');
  protected readonly allStyles = signal(false);
  protected readonly styles = computed(() =>
    styleChoices(this.styleQ(), this.allStyles(), this.draft().styleSlug),
  );
  protected readonly allStylesLabel = computed(() => {
    const all = styleChoices('', true, null).length;
    return this.styleQ().trim() || this.allStyles() ? '' : translate('Tutti gli stili ({n})', { n: all });
  });

  protected readonly artistQ = signal('');
  protected readonly artistPicked = signal<DirectoryArtist | null>(null);
  protected readonly isSearch = computed(() => this.artistQ().trim().length >= LEAST_LETTERS);
  /** The debounced search text. */
  private readonly searched = toSignal(
    toObservable(this.artistQ).pipe(
      map((text) => text.trim()),
      debounceTime(SEARCH_PAUSE_MS),
      distinctUntilChanged(),
    ),
    { initialValue: '' },
  );
  protected readonly artists = new ServerResource(() => {
    const q = this.searched();
    if (q.length < LEAST_LETTERS) return null;
    return this.directory
      .directory({ q, availability: 'on_platform', pageSize: MOST_ARTISTS })
      .pipe(map(({ items }) => items.filter(({ claimed }) => claimed)));
  }, msg('La ricerca non è partita. Controlla la connessione e riprova.'));

  protected set(change: Partial<AlertForm>): void {
    this.draft.update((draft) => ({ ...draft, ...change }));
    this.sending.clearError();
  }

  protected pickStyle(slug: string): void {
    this.set({ styleSlug: slug === this.draft().styleSlug ? null : slug });
  }

  protected pickArtist(artist: DirectoryArtist): void {
    this.artistPicked.set(artist);
    this.set({ artistSlug: artist.slug });
  }

  protected whereOf({ city, studioName }: DirectoryArtist): string {
    return joinParts(city, studioName);
  }

  protected close(): void {
    if (!this.sending.busy()) this.closed.emit();
  }

  protected create(): void {
    const request = this.request();
    if (!request) return;
    this.sending.send(this.api.createAlert(request), {
      task: msg('creare l’avviso'),
      fallback: msg('L’avviso non è stato creato. Controlla la connessione e riprova.'),
      done: (rule) => this.created.emit(rule),
    });
  }
}
