import { Component, computed, input } from '@angular/core';
import { ProjectReplies } from './project-replies.ts';

/** A sent project. Another one begins anew, so that nothing begun for the first can end in the second. */
@Component({
  selector: 'vl-page-client-progetto',
  imports: [ProjectReplies],
  template: `
    @for (project of shown(); track project.token) {
      <vl-project-replies [token]="project.token" />
    }
  `,
})
export class ProgettoPage {
  /** The project's public token. */
  readonly token = input.required<string>();

  protected readonly shown = computed(() => [{ token: this.token() }]);
}
