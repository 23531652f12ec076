import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import type { Project } from '../../../../contract/projects.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { msg } from '../../domain/translate.ts';
import { Callout } from '../../ui/callout.ts';
import { DeleteConfirmation } from '../../ui/delete-confirmation.ts';
import { Sentence } from '../../ui/sentence.ts';
import { Tr } from '../../ui/tr.ts';
import { BriefStore } from './brief-store.ts';
import { DeviceProjects } from './device-projects.ts';
import { openWizard } from './open-wizard.ts';

/**
 * Shows the email address that receives the artists' responses, and lets the client correct a typing error.
 * Empty unless the client entered the address on this device when sending the project.
 */
@Component({
  selector: 'vl-sent-address',
  imports: [Callout, DeleteConfirmation, Sentence, Tr],
  template: `
    @if (address(); as email) {
      <p class="vl-p-help"><vl-sentence [text]="'Ti scriviamo a {email}.' | tr" [value]="email" /></p>
      @if (!settled()) {
        <vl-delete-confirmation
          [label]="'Non è il tuo indirizzo?' | tr"
          [note]="
            'Ritiriamo il progetto e lo riapriamo come bozza, da inviare di nuovo con l’indirizzo giusto. Il link nell’email già mandata non aprirà più niente.'
              | tr
          "
          [yes]="(correcting.busy() ? 'Ritiro il progetto…' : 'Ritira e correggi') | tr"
          [no]="'Lascia così' | tr"
          [removing]="correcting.busy()"
          (confirmed)="correct()"
        />
      }
      @if (correcting.error(); as text) {
        <vl-callout alert>{{ text }}</vl-callout>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: 10px;
      overflow-wrap: anywhere;
    }
    :host:empty {
      display: none;
    }
  `,
})
export class SentAddress {
  readonly project = input.required<Project>();
  /** Whether a date or a deposit is agreed. The project can then no longer be withdrawn here. */
  readonly settled = input(false, { transform: booleanAttribute });

  private readonly brief = inject(BriefStore);
  private readonly device = inject(DeviceProjects);
  private readonly router = inject(Router);

  protected readonly address = computed(() => this.device.sentTo(this.project().publicToken));
  protected readonly correcting = new Mutation();

  protected correct(): void {
    if (this.correcting.busy()) return;
    this.correcting.send(this.brief.takeBack(this.project()), {
      task: msg('ritirare il tuo progetto'),
      fallback: msg('Non siamo riusciti a ritirare il progetto. Controlla la connessione e riprova.'),
      done: (draft) => void openWizard(this.brief, this.router, draft, { replaceUrl: true }),
    });
  }
}
