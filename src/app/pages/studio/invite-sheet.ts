import { Component, computed, inject, input, model, output } from '@angular/core';
import type { InviteBody, TeamMember } from '../../../../contract/studio-team.ts';
import { StudiosApi } from '../../core/api/studios-api.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { msg } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';
import { Tr } from '../../ui/tr.ts';
import { InviteFields } from './invite-fields.ts';
import { DEFAULT_INVITE_ROLE, invitePayload, isInvitable } from './inviting.ts';

const TEXTS = {
  creation: {
    title: msg('Invita per email'),
    lead: msg(
      'Gli arriva un’email con il nome dello studio: quando entra con quell’indirizzo, lo trova già qui.',
    ),
    failed: msg('L’invito non è partito'),
    fallback: msg('Controlla la connessione e riprova.'),
  },
  team: {
    title: msg('Invita qualcuno'),
    lead: msg('Riceve un’email con il link per entrare nello studio.'),
    failed: msg('Invito non inviato'),
    fallback: msg('Non siamo riusciti a mandarlo. Controlla la connessione e riprova.'),
  },
};

@Component({
  selector: 'vl-team-invite-sheet',
  imports: [Button, Callout, InviteFields, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ texts().title | tr }}</vl-sheet-title>
      <p class="vl-p-help">{{ texts().lead | tr }}</p>
      <form class="vl-fields" novalidate (submit)="send($event)">
        <vl-invite-fields [(name)]="name" [(email)]="email" [(role)]="role" />
        @if (sending.error(); as text) {
          <vl-callout alert [heading]="sending.heading(texts().failed | tr)">{{ text }}</vl-callout>
        }
        <button
          type="submit"
          vl-button
          block
          [disabled]="sending.busy() || (during() === 'team' && !isReady())"
          [attr.aria-busy]="sending.busy() || null"
        >
          {{ 'Manda l’invito' | tr }}
        </button>
      </form>
    </vl-sheet>
  `,
  styles: 'form { margin-top: 14px }',
})
export class InviteSheet {
  readonly studioId = input.required<string>();
  readonly during = input.required<keyof typeof TEXTS>();
  /** Called with the invited member, even if the sheet was closed before the response arrived. */
  readonly invited = input.required<(member: TeamMember) => void>();
  readonly name = model('');
  readonly email = model('');
  readonly role = model<InviteBody['role']>(DEFAULT_INVITE_ROLE);
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  protected readonly texts = computed(() => TEXTS[this.during()]);
  private readonly body = computed(() => invitePayload(this.name(), this.email(), this.role()));
  protected readonly isReady = computed(() => isInvitable(this.body()));
  protected readonly sending = new Mutation();

  protected send(event: Event): void {
    event.preventDefault();
    if (!this.isReady()) {
      this.sending.setError(msg('Scrivi il nome e un’email valida di chi vuoi invitare.'));
      return;
    }
    this.sending.send(this.api.inviteMember(this.studioId(), this.body()), {
      task: msg('mandare l’invito a {name}'),
      values: { name: this.name().trim() },
      fallback: this.texts().fallback,
      stored: (member) => this.invited()(member),
      done: () => this.closed.emit(),
    });
  }
}
