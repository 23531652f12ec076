import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import type { TeamMember } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { PersonRowWidget } from '../../../ui/person-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { InviteSheet } from '../invite-sheet.ts';
import { StudioLoadError } from '../load-error.ts';
import { teamRows } from './members.ts';

/** The studio's members, including invited ones who haven't accepted yet. */
@Component({
  selector: 'vl-page-studio-team',
  imports: [
    Avatar,
    BadgeLabel,
    Button,
    InviteSheet,
    LoadingRow,
    PersonRowWidget,
    RouterLink,
    StudioLoadError,
    Tr,
  ],
  templateUrl: './team.html',
  styleUrl: './team.css',
  host: { class: 'vl-page' },
})
export class StudioTeamPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  protected readonly back = inject(BackNavigationService);
  protected readonly team = new ServerResource<TeamMember[]>(
    () => this.api.team(this.id()),
    msg('Non riusciamo a caricare il team. Controlla la connessione e riprova.'),
  );
  protected readonly rows = computed(() => {
    const members = this.team.value();
    return members && teamRows(members);
  });
  protected readonly isInviting = signal(false);

  constructor() {
    new InPageHistory();
  }

  protected readonly onInvited = (member: TeamMember): void => {
    this.team.set([...(this.team.value() ?? []).filter(({ id }) => id !== member.id), member]);
  };
}
