import {
  Component,
  type ElementRef,
  type OnInit,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { defer } from 'rxjs';
import { ADDRESS_MAX, MAX_NAME_LENGTH, MIN_NAME_LENGTH } from '../../../../../contract/limits.ts';
import type { TeamMember } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { ROLE_LABELS } from '../../../domain/studios/studio-options.ts';
import { studioRequestsLine } from '../../../domain/studios/studio-texts.ts';
import { msg } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { studioSettingToggles } from '../../../ui/studio-toggles.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { type ToggleChange, ToggleListCard } from '../../../ui/toggle-list-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { WizardFrame } from '../../../ui/wizard-frame.ts';
import { STUDIO_CREATION_STEPS, nextWizardStep, wizardStepAt } from '../../../ui/wizard-steps.ts';
import { InviteSheet } from '../invite-sheet.ts';
import { DEFAULT_INVITE_ROLE } from '../inviting.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPath } from '../page-context.ts';
import { StudioStore } from '../studio-store.ts';

const DRAWINGS = ['studio-vetrina', 'sleeve-red-black', 'studio-tavolo', 'studio-sofa'];

/**
 * Wizard for creating a studio. The studio is created after the first step. From then on, the URL contains the
 * current step, so that the user can resume the wizard.
 */
@Component({
  selector: 'vl-page-studio-nuovo',
  imports: [
    Avatar,
    Button,
    Callout,
    Card,
    InviteSheet,
    ListGroup,
    ListRow,
    LoadingRow,
    RouterLink,
    StudioLoadError,
    TextInput,
    ToggleListCard,
    Tr,
    WizardFrame,
  ],
  templateUrl: './creation.html',
  styleUrl: './creation.css',
  host: { class: 'vl-page' },
})
export class StudioCreatePage implements OnInit {
  /** Query parameters: the studio that was already created, and the current step. */
  readonly studio = input<string>();
  readonly passo = input<string>();

  private readonly api = inject(StudiosApi);
  private readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);
  private readonly store = inject(StudioStore);
  protected readonly maxName = MAX_NAME_LENGTH;
  protected readonly maxAddress = ADDRESS_MAX;
  private readonly nameField = viewChild<ElementRef<HTMLInputElement>>('nameField');
  private readonly addressField = viewChild<ElementRef<HTMLInputElement>>('addressField');

  protected readonly step = signal(0);
  protected readonly view = computed(() => wizardStepAt(STUDIO_CREATION_STEPS, this.step()));
  protected readonly drawing = computed(() => `/img/${DRAWINGS[this.step()]}.webp`);
  protected readonly studioId = signal<string | null>(null);
  private readonly current = computed(() => {
    const studio = this.store.studio();
    return studio?.id === this.studioId() ? studio : null;
  });

  protected readonly name = signal('');
  protected readonly address = signal('');
  /** The field that the error is about. */
  protected readonly invalid = signal<'name' | 'address' | null>(null);
  protected readonly sending = new Mutation();
  protected readonly errorTitle = signal('');

  protected readonly team = new ServerResource<TeamMember[]>(() => {
    const id = this.studioId();
    return id && this.step() === 1 ? this.api.team(id) : null;
  });
  protected readonly inviteOpen = signal(false);
  /** Kept when the sheet is closed. */
  protected readonly inviteName = signal('');
  protected readonly inviteEmail = signal('');
  protected readonly inviteRole = signal(DEFAULT_INVITE_ROLE);

  private readonly prefValues = linkedSignal(() => this.current()?.preferences ?? null);
  protected readonly prefs = computed(() => studioSettingToggles(this.prefValues()));

  protected readonly isHidden = computed(() => this.current()?.published === false);
  protected readonly summary = computed(() => {
    const studio = this.current();
    return {
      name: studio?.name ?? this.name().trim(),
      address: (studio?.address || studio?.city || this.address()).trim(),
      requests: studio
        ? studioRequestsLine(studio.counts.artists, studio.preferences.acceptsStudioRequests)
        : '',
    };
  });

  constructor() {
    new InPageHistory();
  }

  ngOnInit(): void {
    const id = this.studio();
    if (!id) return;
    const last = STUDIO_CREATION_STEPS.length - 1;
    const step = Math.min(last, Math.max(1, Math.trunc(Number(this.passo())) || 1));
    this.store.open(id).then(
      ({ name, address }) => {
        this.studioId.set(id);
        this.name.set(name);
        this.address.set(address ?? '');
        this.enter(step);
      },
      // If the studio can't be loaded, the wizard starts from the beginning.
      () => undefined,
    );
  }

  protected next(): void {
    if (this.sending.busy()) return;
    switch (this.step()) {
      case 0:
        return this.create();
      case 1:
        return this.goTo(2);
      case 2:
        return this.savePrefs();
      default: {
        const id = this.studioId();
        if (id) void this.back.jump(studioPath(id), { replaceUrl: true });
      }
    }
  }

  protected skip(): void {
    this.goTo(nextWizardStep(STUDIO_CREATION_STEPS.length, this.step()));
  }

  protected typeName(name: string): void {
    this.name.set(name);
    if (this.invalid() === 'name' && name.trim().length >= MIN_NAME_LENGTH) this.clearError();
  }

  protected typeAddress(address: string): void {
    this.address.set(address);
    if (this.invalid() === 'address') this.clearError();
  }

  protected flip({ id, value }: ToggleChange): void {
    const shown = Object.fromEntries(this.prefs().map((toggle) => [toggle.id, toggle.on]));
    this.prefValues.set({ ...shown, [id]: value } as ReturnType<typeof this.prefValues>);
  }

  /** Label of a member's role. Owners and managers who tattoo are shown as artists. */
  protected roleOf({ role, booksStatus, artistSlug }: TeamMember): string {
    const tattoos = booksStatus !== null || artistSlug !== null;
    return tattoos && role !== 'GUEST' && role !== 'RECEPTION' ? ROLE_LABELS.ARTIST : ROLE_LABELS[role];
  }

  protected readonly onInvited = (member: TeamMember): void => {
    this.inviteName.set('');
    this.inviteEmail.set('');
    this.inviteRole.set(DEFAULT_INVITE_ROLE);
    this.team.set([...(this.team.value() ?? []).filter(({ id }) => id !== member.id), member]);
  };

  private clearError(): void {
    this.invalid.set(null);
    this.sending.clearError();
  }

  private create(): void {
    const name = this.name().trim();
    this.invalid.set(null);
    if (name.length < MIN_NAME_LENGTH) {
      this.errorTitle.set(msg('Manca il nome dello studio'));
      this.sending.setError(msg('Scrivilo qui sopra: è quello che leggono i clienti.'));
      this.blame('name');
      return;
    }
    this.errorTitle.set(msg('Lo studio non è stato creato'));
    const created = defer(() => this.store.create(name, this.address().trim() || null));
    this.sending.send(created, {
      task: msg('creare lo studio'),
      fallback: msg('Lo studio non è stato creato. Controlla la connessione e riprova.'),
      done: ({ id }) => {
        this.studioId.set(id);
        this.goTo(1);
      },
      failed: (error) => {
        if (errorCode(error) === 'ADDRESS_CITY_UNKNOWN') this.blame('address');
      },
    });
  }

  private blame(field: 'name' | 'address'): void {
    this.invalid.set(field);
    (field === 'name' ? this.nameField() : this.addressField())?.nativeElement.focus();
  }

  private savePrefs(): void {
    const switches = Object.fromEntries(this.prefs().map(({ id, on }) => [id, on]));
    this.errorTitle.set(msg('Non è stato salvato'));
    this.sending.send(this.store.savePreferences(switches), {
      task: msg('salvare le impostazioni dello studio'),
      fallback: msg('Gli interruttori non sono stati salvati. Riprova, oppure salta per ora.'),
      done: () => this.goTo(3),
    });
  }

  private goTo(step: number): void {
    this.enter(step);
    void this.router.navigate([], {
      queryParams: { studio: this.studioId(), passo: step },
      replaceUrl: true,
    });
  }

  private enter(step: number): void {
    this.step.set(step);
    this.sending.clearError();
    // The summary can show the known data while the studio is being refreshed.
    if (step === 3) this.store.refreshQuietly();
    this.scroll.resetScroll();
  }
}
