import { Component, booleanAttribute, inject, input, output, signal } from '@angular/core';
import type { TeamMember } from '../../../../../contract/studio-team.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { Sending } from '../../../core/sending.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { DEFAULT_INVITE_ROLE, invitePayload, isInvitable } from '../inviting.ts';
import { RoleChoice } from '../role-choice.ts';

/** Asks somebody into the new studio. What was typed stays until the invitation has left. */
@Component({
  selector: 'vl-studio-invite-sheet',
  imports: [Button, Callout, RoleChoice, Sheet, SheetContent, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet [open]="open()" (closed)="close()">
      <ng-template vlSheetContent>
        <vl-sheet-title>{{ 'Invita per email' | tr }}</vl-sheet-title>
        <p class="vl-p-help">
          {{
            'Gli arriva un’email con il nome dello studio: quando entra con quell’indirizzo, lo trova già qui.'
              | tr
          }}
        </p>
        <form class="vl-fields" novalidate (submit)="send($event)">
          <input
            #nameField
            vl-input
            name="name"
            autocomplete="off"
            maxlength="80"
            [placeholder]="'Nome' | tr"
            [attr.aria-label]="'Nome' | tr"
            [value]="name()"
            (input)="name.set(nameField.value)"
          />
          <input
            #emailField
            vl-input
            type="email"
            name="email"
            autocomplete="off"
            maxlength="160"
            [placeholder]="'Email' | tr"
            [attr.aria-label]="'Email' | tr"
            [value]="email()"
            (input)="email.set(emailField.value)"
          />
          <vl-role-choice [(role)]="role" />
          @if (sending.error(); as text) {
            <vl-callout alert [heading]="'L’invito non è partito' | tr">{{ text }}</vl-callout>
          }
          <button
            type="submit"
            vl-button
            block
            [disabled]="sending.busy()"
            [attr.aria-busy]="sending.busy() || null"
          >
            {{ 'Manda l’invito' | tr }}
          </button>
        </form>
      </ng-template>
    </vl-sheet>
  `,
  styles: 'form { margin-top: 14px }',
})
export class InviteSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly studioId = input.required<string>();
  readonly invited = output<TeamMember>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  protected readonly name = signal('');
  protected readonly email = signal('');
  protected readonly role = signal(DEFAULT_INVITE_ROLE);
  protected readonly sending = new Sending();

  protected close(): void {
    this.sending.forgive();
    this.closed.emit();
  }

  protected send(event: Event): void {
    event.preventDefault();
    const body = invitePayload(this.name(), this.email(), this.role());
    if (!isInvitable(body)) {
      this.sending.refuse(msg('Scrivi il nome e un’email valida di chi vuoi invitare.'));
      return;
    }
    this.sending.send(this.api.inviteMember(this.studioId(), body), {
      fallback: msg('Controlla la connessione e riprova.'),
      done: (member) => {
        this.name.set('');
        this.email.set('');
        this.role.set(DEFAULT_INVITE_ROLE);
        this.invited.emit(member);
      },
    });
  }
}
