import { Component, ErrorHandler, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { StudioMembership } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { isNoResponseError, lazyErrorText } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { joinParts, joinWithAnd } from '../../../domain/short-texts.ts';
import { studioRoleLabel } from '../../../domain/studios/studio-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { RowCard } from '../../../ui/row-card.ts';
import { StudioAvatar } from '../../../ui/studio-avatar.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPath } from '../page-context.ts';
import { StudioStore } from '../studio-store.ts';

/** Lets the user choose one of their studios. If there is only one, redirects to it. */
@Component({
  selector: 'vl-page-studio-scelta',
  imports: [Button, Callout, LoadingRow, RouterLink, RowCard, StudioAvatar, StudioLoadError, Tr],
  templateUrl: './picker.html',
  styleUrl: './picker.css',
  host: { class: 'vl-page' },
})
export class StudioPickerPage {
  /** The token from an invitation email. */
  readonly invito = input<string>();
  /** If set, the list is shown even if there is only one studio. */
  readonly scegli = input<string>();

  private readonly api = inject(StudiosApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly errors = inject(ErrorHandler);
  private readonly store = inject(StudioStore);

  protected readonly isArtist = this.auth.isArtist;
  private hasTried = false;
  private readonly refusal = signal<(() => string) | null>(null);
  protected readonly inviteError = computed(() => this.refusal()?.() ?? null);

  /** Null while redirecting to a studio. */
  private readonly memberships = new ServerResource(() => this.load(this.invito(), this.scegli()));
  protected readonly failed = computed(() => this.memberships.error() !== null);
  protected readonly studios = computed(() => this.memberships.value()?.map(studioChoice) ?? null);
  protected readonly pending = computed(() => {
    const names = this.store.invitations().map(({ studioName }) => studioName);
    if (!names.length) return null;
    const who = joinWithAnd(names);
    return names.length === 1
      ? translate('{who} ti ha invitato nel team', { who })
      : translate('{who} ti hanno invitato nel team', { who });
  });

  protected retry(): void {
    this.memberships.load();
  }

  protected open(studioId: string, replaceUrl = false): void {
    void this.back.jump(studioPath(studioId), { replaceUrl });
  }

  private async load(token?: string, keepsList?: string): Promise<StudioMembership[] | null> {
    if (token && !this.hasTried) {
      this.hasTried = true;
      if (await this.accept(token)) return null;
    }
    const studios = await this.store.loadMemberships(true);
    if (studios.length !== 1 || keepsList || this.refusal()) return studios;
    this.open(studios[0].id, true);
    return null;
  }

  private async accept(token: string): Promise<boolean> {
    try {
      const { studioId } = await firstValueFrom(this.api.acceptInvitation(token));
      await this.store.reloadMemberships();
      this.open(studioId, true);
      return true;
    } catch (error) {
      // There was no response, so the invitation may have been accepted. Allow another attempt to find out.
      if (isNoResponseError(error)) {
        this.hasTried = false;
        throw error;
      }
      const fallback = msg('Non siamo riusciti ad aprire l’invito. Riprova dal link dell’email.');
      this.refusal.set(lazyErrorText(error, fallback, this.errors));
      return false;
    }
  }
}

const studioChoice = ({ id, name, role, myStay, city, coverUrl, logoUrl }: StudioMembership) => ({
  id,
  name,
  sub: joinParts(studioRoleLabel(role, myStay), city),
  photo: coverUrl ?? logoUrl,
});
