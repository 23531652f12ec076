import { Component, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { defer, firstValueFrom, of } from 'rxjs';
import type { ArtistProfile, ArtistProfilePatch, WorkMode } from '../../../../../contract/artist-work.ts';
import {
  CITY_MAX,
  INSTAGRAM_INPUT_MAX,
  MAX_EMAIL_LENGTH,
  MAX_NAME_LENGTH,
} from '../../../../../contract/limits.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { MediaApi } from '../../../core/pictures/media-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { STORAGE_KEYS, StorageService } from '../../../core/device/storage.ts';
import { unknownCityText } from '../../../domain/catalog/city-hint.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import {
  EMPTY_STYLE_RANKS,
  ranksFromProfile,
  styleNamesOfRanks,
} from '../../../domain/catalog/style-ranks.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { ChoiceCard } from '../../../ui/choice-card.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StyleCyclePicker } from '../../../ui/style-cycle-picker.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { syncedFormState } from '../../../ui/form-state.ts';
import { WizardFrame } from '../../../ui/wizard-frame.ts';
import { ARTIST_ONBOARDING_STEPS, nextWizardStep, wizardStepAt } from '../../../ui/wizard-steps.ts';
import {
  CONTACTS_STEP,
  initialArtName,
  PHOTO_STEP,
  resumeStep,
  summaryMetaLine,
  type WizardAnswers,
  wizardIssue,
  wizardPayload,
  WORK_MODE_CARDS,
} from './wizard-rules.ts';

/** One illustration for each step, shown where there is room. */
const DRAWINGS = [
  'studio-vetrina',
  'mermaid-rose',
  'panther-arm',
  'flash-lighthouse-fineline',
  'sleeve-red-black',
];

const NOT_SAVED = msg(
  'Non siamo riusciti a salvare. Controlla la connessione e riprova: quello che hai scritto resta qui.',
);

/**
 * Onboarding wizard for artists. Each step is saved at once. The first one turns a client's account into an
 * artist's.
 */
@Component({
  selector: 'vl-page-artist-benvenuto',
  imports: [
    Avatar,
    Button,
    Card,
    ChoiceCard,
    ErrorState,
    ImagePicker,
    LoadingRow,
    StyleCyclePicker,
    TextInput,
    Tr,
    WizardFrame,
  ],
  templateUrl: './welcome.html',
  styleUrl: './welcome.css',
  host: { class: 'vl-page' },
})
export class ArtistWelcomePage {
  private readonly accounts = inject(AccountApi);
  private readonly api = inject(ArtistApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly media = inject(MediaApi);
  private readonly scroll = inject(ScrollService);
  private readonly storage = inject(StorageService);

  /** The profile as it was when the page opened. Null for a client's account. */
  protected readonly start = new ServerResource<ArtistProfile | null>(() =>
    untracked(this.auth.isArtist) ? this.api.profile() : of(null),
  );
  protected readonly profile = linkedSignal(() => this.start.value());

  private readonly isReady = computed(() => this.start.state() === 'ready');
  /** Depends only on `isReady`, so that reloading the profile doesn't change the step. */
  protected readonly step = linkedSignal({
    source: this.isReady,
    computation: () => resumeStep(untracked(this.start.value)?.wizardStep, this.findPassed()),
  });
  protected readonly view = computed(() => wizardStepAt(ARTIST_ONBOARDING_STEPS, this.step()));
  protected readonly drawing = computed(() => `/img/${DRAWINGS[this.step()]}.webp`);
  protected readonly answers = syncedFormState<WizardAnswers>(() => {
    const profile = this.start.value();
    return {
      name: initialArtName(profile?.displayName ?? null, untracked(this.auth.user)?.name ?? null),
      city: profile?.city ?? '',
      ranks: profile ? ranksFromProfile(profile) : EMPTY_STYLE_RANKS,
      instagram: profile?.socials.instagram ?? '',
      email: profile?.socials.publicEmail ?? '',
    };
  });
  protected readonly cityHint = computed(() => unknownCityText(this.answers().city));
  protected readonly query = signal('');

  protected readonly saving = new Mutation();
  protected readonly photo = new Mutation();
  private readonly issue = signal<string | null>(null);
  protected readonly error = computed(() => {
    const issue = this.issue();
    if (issue) return translate(issue);
    // If the photo upload fails after the user has moved on, show the error only on the photo step.
    return this.saving.error() ?? (this.step() === PHOTO_STEP ? this.photo.error() : null);
  });
  protected readonly errorTitle = computed(() =>
    this.issue()
      ? translate('Manca qualcosa')
      : (this.saving.error() ? this.saving : this.photo).heading(translate('Non è stato salvato')),
  );

  /** The summary shows the saved profile, because the server may have corrected the name of the city. */
  protected readonly summaryName = computed(() => this.profile()?.displayName ?? '');
  protected readonly summaryMeta = computed(() => summaryMetaLine(this.profile()));
  protected readonly summaryStyles = computed(() => styleNamesOfRanks(this.answers().ranks).join(' · '));

  protected readonly modes = WORK_MODE_CARDS;
  protected readonly accept = ACCEPTED_IMAGE_TYPES;
  protected readonly nameMax = MAX_NAME_LENGTH;
  protected readonly cityMax = CITY_MAX;
  protected readonly instagramMax = INSTAGRAM_INPUT_MAX;
  protected readonly emailMax = MAX_EMAIL_LENGTH;

  constructor() {
    // The phone's back button returns to the previous step. The back arrow on the page leaves the wizard.
    effect((onCleanup) => {
      if (this.step() === 0 || this.saving.busy()) return;
      const stepBack = () => {
        this.goTo(this.step() - 1);
        return true;
      };
      onCleanup(this.back.register(stepBack, { chevron: false }));
    });
  }

  protected answer(change: Partial<WizardAnswers>): void {
    this.answers.update((answers) => ({ ...answers, ...change }));
    this.issue.set(null);
  }

  protected chooseMode(workMode: WorkMode): void {
    this.save({ workMode }, () => this.goTo(1));
  }

  protected next(): void {
    const step = this.step();
    const profile = this.profile();
    const name = profile?.displayName ?? this.auth.user()?.name ?? null;
    const issue = wizardIssue(step, this.answers(), { name, profile });
    this.issue.set(issue);
    if (issue) return;
    if (this.view().isLast) return this.finish({ published: true });
    if (step === 0) return this.goTo(1);
    this.save(wizardPayload(step, this.answers()), () => this.pass(step));
  }

  protected skip(): void {
    if (this.view().isLast) this.finish({ published: false });
    else this.pass(this.step());
  }

  protected stepBackTo(step: number): void {
    if (!this.saving.busy() && step >= 0 && step < this.step()) this.goTo(step);
  }

  protected finish({ published, path = '/artista' }: { published: boolean; path?: string }): void {
    this.save({ published, onboarded: true }, () => void this.leaveFor(path));
  }

  protected storePhoto(file: File | null): void {
    const request = defer(async () => {
      await this.ensureArtist();
      const logoUrl = file && (await firstValueFrom(this.media.upload(file, 'logo'))).url;
      return firstValueFrom(this.api.updateProfile({ logoUrl }));
    });
    this.photo.send(request, {
      task: file ? msg('caricare la foto') : msg('togliere la foto'),
      fallback: file
        ? msg('Non siamo riusciti a caricare la foto. Riprova, oppure usa un’altra immagine.')
        : NOT_SAVED,
      done: ({ logoUrl }) => this.profile.update((profile) => profile && { ...profile, logoUrl }),
    });
  }

  private save(body: ArtistProfilePatch, done: () => void): void {
    this.issue.set(null);
    this.photo.clearError();
    const request = defer(async () => {
      await this.ensureArtist();
      return Object.keys(body).length ? firstValueFrom(this.api.updateProfile(body)) : this.profile();
    });
    this.saving.send(request, {
      task: msg('salvare il tuo profilo'),
      fallback: NOT_SAVED,
      done: (profile) => {
        this.profile.set(profile);
        done();
      },
    });
  }

  private async ensureArtist(): Promise<void> {
    if (this.auth.isArtist()) return;
    const displayName = this.answers().name.trim();
    try {
      await firstValueFrom(this.accounts.createArtistProfile(displayName ? { displayName } : {}));
    } catch (error) {
      if (errorCode(error) !== 'ALREADY_ARTIST') throw error;
    }
    await this.auth.refreshSession();
    this.profile.set(await firstValueFrom(this.api.profile()));
  }

  private pass(step: number): void {
    const user = this.auth.user();
    if (step === CONTACTS_STEP && user) this.storage.set(STORAGE_KEYS.wizardFindPassed, user.id);
    this.goTo(nextWizardStep(ARTIST_ONBOARDING_STEPS.length, step));
  }

  private findPassed(): boolean {
    const id = untracked(this.auth.user)?.id;
    return id !== undefined && this.storage.get(STORAGE_KEYS.wizardFindPassed) === id;
  }

  private goTo(step: number): void {
    this.issue.set(null);
    this.saving.clearError();
    this.step.set(step);
    this.scroll.resetScroll();
  }

  /** Replaces the URL, so that Back doesn't return to the wizard. */
  private async leaveFor(path: string): Promise<void> {
    await this.auth.refreshSession();
    await this.back.jump(path, { replaceUrl: true });
  }
}
