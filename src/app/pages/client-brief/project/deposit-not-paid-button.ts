import { Component, inject, input, output, signal } from '@angular/core';
import type { LeftDeposit } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Tr } from '../../../ui/tr.ts';

/**
 * Lets a client say that they never paid a deposit. This closes the conversation, which was only open because
 * of that deposit.
 */
@Component({
  selector: 'vl-never-paid',
  imports: [Button, Callout, Tr],
  template: `
    <button
      type="button"
      vl-button="link"
      fit
      [disabled]="sending.busy()"
      (click)="armed() ? say() : armed.set(true)"
    >
      {{ (armed() ? 'Tocca ancora: la conversazione si chiude' : 'Non ho versato la caparra') | tr }}
    </button>
    @if (sending.error(); as text) {
      <vl-callout layout="bar" alert>{{ text }}</vl-callout>
    }
  `,
})
export class DepositNotPaidButton {
  /** The project's public token. */
  readonly token = input.required<string>();
  readonly artist = input.required<LeftDeposit['artist']>();
  readonly said = output();

  private readonly api = inject(ProjectsApi);
  protected readonly sending = new Mutation();
  /** Set by the first tap. The second one confirms. */
  protected readonly armed = signal(false);

  protected say(): void {
    const { slug, displayName: name } = this.artist();
    this.sending.send(this.api.denyDeposit(this.token(), slug), {
      task: msg('dire a {name} che non hai versato la caparra'),
      values: { name },
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      done: () => this.said.emit(),
    });
  }
}
