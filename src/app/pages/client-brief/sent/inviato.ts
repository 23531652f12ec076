import { Component, computed, inject, input, untracked } from '@angular/core';
import { type Observable, tap } from 'rxjs';
import type { Project } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { Checklist } from '../../../ui/checklist.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { BriefStore } from '../brief-store.ts';
import { SentAddress } from '../sent-address.ts';
import { SENT_NEXT_STEPS, sentLine } from './sent-line.ts';

/** Confirms who received the project. If it wasn't sent just now, the page loads it from the server. */
@Component({
  selector: 'vl-page-client-inviato',
  imports: [Button, Card, Checklist, LoadingRow, SectionTitle, SentAddress, Tr],
  templateUrl: './inviato.html',
  styleUrl: './inviato.css',
  host: { class: 'vl-page' },
})
export class InviatoPage {
  /** The project's public token. */
  readonly progetto = input<string>();

  private readonly store = inject(BriefStore);
  private readonly projects = inject(ProjectsApi);
  private readonly back = inject(BackNavigationService);

  /** The result of the last brief sent from this device, if this page is about that brief. */
  private readonly last = computed(() => {
    const [last, token] = [this.store.lastSent(), this.progetto()];
    return !token || last?.project.publicToken === token ? last : null;
  });
  protected readonly asked = new ServerResource<Project>((): Observable<Project> | null => {
    const token = this.progetto();
    // Load the project only once. If the client withdraws it here and the response is lost, a reload might
    // fail and hide the message about that.
    return token && !this.last() && untracked(this.asked.value)?.publicToken !== token
      ? this.projects.draft(token).pipe(tap((project) => this.leaveDraft(project)))
      : null;
  });
  protected readonly project = computed(() => this.asked.value() ?? this.last()?.project);
  /** Confirms that the project was sent, even if its recipients can't be loaded. */
  protected readonly line = computed(() => {
    const project = this.asked.value();
    const artists = project?.sent?.artists;
    return sentLine(project && artists ? { sent: artists.length, artists, project } : this.last());
  });
  protected readonly nextSteps = computed(() => SENT_NEXT_STEPS.map((text) => ({ text: translate(text) })));

  protected goToProjects(): void {
    void this.back.jump('/app/progetti');
  }

  private leaveDraft({ publicToken, sent }: Project): void {
    if (sent) return;
    this.store.rememberToken(publicToken);
    void this.back.jump('/app/progetti', { replaceUrl: true });
  }
}
