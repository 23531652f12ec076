import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type {
  Studio,
  StudioInvitation,
  StudioMembership,
  StudioPermissions,
  StudioPreferences,
  StudioPreferencesPatch,
  StudioProfilePatch,
} from '../../../../contract/studios.ts';
import { StudiosApi } from '../../core/api/studios-api.ts';
import { AuthService } from '../../core/session/auth.ts';
import { permissionsForRole } from '../../core/session/studio-permissions.ts';
import { pickFields } from '../../domain/changes.ts';

/** The pages of the studio that the user may open. */
export interface StudioDestinations {
  readonly requests: boolean;
  readonly agenda: boolean;
  readonly team: boolean;
  readonly stations: boolean;
  readonly guests: boolean;
  readonly banco: boolean;
  readonly consents: boolean;
  readonly profile: boolean;
  readonly settings: boolean;
}

export const NO_DESTINATIONS: StudioDestinations = {
  requests: false,
  agenda: false,
  team: false,
  stations: false,
  guests: false,
  banco: false,
  consents: false,
  profile: false,
  settings: false,
};

/** The user's studios, and the one that is open. Simultaneous calls for the same data share one request. */
@Injectable({ providedIn: 'root' })
export class StudioStore {
  private readonly api = inject(StudiosApi);
  private readonly auth = inject(AuthService);

  private readonly membershipList = signal<StudioMembership[] | null>(null);
  private readonly invitationList = signal<StudioInvitation[]>([]);
  private readonly record = signal<Studio | null>(null);
  private readonly active = signal<string | null>(null);
  private loading: Promise<StudioMembership[]> | null = null;
  private opening: { readonly id: string; readonly result: Promise<Studio> } | null = null;

  /** Null until loaded. */
  readonly memberships = this.membershipList.asReadonly();
  /** Invitations that haven't been accepted yet. To accept one, the user opens the link in its email. */
  readonly invitations = this.invitationList.asReadonly();
  /** The open studio. While another one is loading, this is still the previous one. */
  readonly studio = this.record.asReadonly();
  readonly activeId = this.active.asReadonly();

  readonly membership = computed(() => this.memberships()?.find(({ id }) => id === this.activeId()) ?? null);
  readonly role = computed(() => this.studio()?.role ?? this.membership()?.role ?? null);
  readonly permissions = computed<StudioPermissions | null>(
    () =>
      this.studio()?.permissions ??
      this.membership()?.permissions ??
      permissionsForRole(this.role() ?? undefined) ??
      null,
  );
  readonly preferences = computed<StudioPreferences | null>(() => this.studio()?.preferences ?? null);
  readonly destinations = computed<StudioDestinations>(() => {
    const may = this.permissions();
    if (!may) return NO_DESTINATIONS;
    const preferences = this.preferences();
    const isOwner = this.role() === 'OWNER';
    return {
      requests: may.requests,
      agenda: may.calendar,
      team: may.team,
      stations: may.stations && (isOwner || preferences?.stationsEnabled === true),
      guests: may.guests && (isOwner || preferences?.guestManagement !== false),
      banco: may.banco,
      consents: may.consents,
      profile: may.profile,
      settings: may.settings,
    };
  });

  constructor() {
    this.auth.events.subscribe(() => this.clear());
    // If the user's role changes, `auth.studios` is updated first. Reload the open studio then.
    effect(() => {
      const memberships = this.auth.studios();
      untracked(() => {
        const role = memberships?.find(({ id }) => id === this.studio()?.id)?.role;
        if (role && role !== this.role()) this.refreshQuietly();
      });
    });
  }

  can(permission: keyof StudioPermissions): boolean {
    return this.permissions()?.[permission] === true;
  }

  loadMemberships(force = false): Promise<StudioMembership[]> {
    const loaded = untracked(this.memberships);
    if (!force && loaded) return Promise.resolve(loaded);
    if (!force && this.loading) return this.loading;
    const load = this.readMemberships(() => this.loading === load);
    this.loading = load;
    return load;
  }

  private async readMemberships(isCurrent: () => boolean): Promise<StudioMembership[]> {
    try {
      const { studios, invitations } = await firstValueFrom(this.api.mine());
      if (!isCurrent()) return (await this.loading) ?? this.memberships() ?? [];
      this.membershipList.set(studios);
      this.invitationList.set(invitations);
      return studios;
    } finally {
      if (isCurrent()) this.loading = null;
    }
  }

  /**
   * Reloads the user's studios, here and in `AuthService`. Call it after the user has joined or left a studio, or has
   * changed their own role.
   */
  reloadMemberships(): Promise<unknown> {
    return Promise.allSettled([this.loadMemberships(true), this.auth.loadStudios(true)]);
  }

  open(id: string, force = false): Promise<Studio> {
    this.active.set(id);
    const studio = untracked(this.studio);
    if (!force && studio?.id === id) return Promise.resolve(studio);
    if (!force && this.opening?.id === id) return this.opening.result;
    const result = this.readStudio(id, () => this.opening?.result === result);
    this.opening = { id, result };
    return result;
  }

  private async readStudio(id: string, isCurrent: () => boolean): Promise<Studio> {
    try {
      const studio = await firstValueFrom(this.api.studio(id));
      if (isCurrent() && this.activeId() === id) this.record.set(studio);
      return studio;
    } finally {
      if (isCurrent()) this.opening = null;
    }
  }

  refresh(): Promise<Studio | null> {
    const id = untracked(this.activeId);
    return id === null ? Promise.resolve(null) : this.open(id, true);
  }

  /** Reloads the open studio in the background. If that fails, the current data stays. */
  refreshQuietly(): void {
    this.refresh().catch(() => undefined);
  }

  /** Stores the studio from a response, and updates it in the list of studios. */
  set(studio: Studio): void {
    this.record.set(studio);
    this.active.set(studio.id);
    const { id, name, city, logoUrl, published, coverUrl } = studio;
    this.membershipList.update(
      (list) =>
        list?.map((membership) =>
          membership.id === id ? { ...membership, name, city, logoUrl, published, coverUrl } : membership,
        ) ?? null,
    );
  }

  async create(name: string, address: string | null): Promise<Studio> {
    const { studio } = await firstValueFrom(this.api.create({ name, address }));
    await this.loadMemberships(true);
    return this.open(studio.id, true);
  }

  async savePreferences(changes: StudioPreferencesPatch): Promise<Studio> {
    return this.take(await firstValueFrom(this.api.savePreferences(this.requireId(), changes)), changes);
  }

  async saveProfile(changes: StudioProfilePatch): Promise<Studio> {
    return this.take(await firstValueFrom(this.api.saveProfile(this.requireId(), changes)), changes);
  }

  /**
   * Takes only the fields in `sent` from the response to a save: several saves may be in flight, and their
   * responses can arrive in any order. Ignores the response if another studio was opened in the meantime.
   */
  take(answer: Studio, sent: StudioPreferencesPatch | StudioProfilePatch): Studio {
    if (this.activeId() !== answer.id) return answer;
    const fields = Object.keys(sent);
    const open = this.studio();
    const studio = open?.id === answer.id ? open : answer;
    this.set({
      ...studio,
      ...pickFields(answer, fields),
      contactsCount: answer.contactsCount,
      preferences: { ...studio.preferences, ...pickFields(answer.preferences, fields) },
    });
    // A response in flight may be older than this change.
    if (this.opening) this.refreshQuietly();
    return answer;
  }

  requireId(): string {
    const id = this.activeId() ?? this.studio()?.id;
    if (!id) throw new Error('No studio open');
    return id;
  }

  clear(): void {
    this.membershipList.set(null);
    this.invitationList.set([]);
    this.record.set(null);
    this.active.set(null);
    this.loading = null;
    this.opening = null;
  }
}
