import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { SendResult } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/back-navigation.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { Checklist } from '../../../ui/checklist.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { BriefStore } from '../brief-store.ts';
import { SENT_NEXT_STEPS, sentLine } from './sent-line.ts';

/** Says who got the project. Opened later, it asks the server. */
@Component({
  selector: 'vl-page-client-inviato',
  imports: [Button, Card, Checklist, LoadingRow, SectionTitle, Tr],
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

  private readonly sent = signal<SendResult | null>(null);
  protected readonly checking = signal(false);
  protected readonly line = computed(() => sentLine(this.sent()));
  protected readonly nextSteps = computed(() => SENT_NEXT_STEPS.map((text) => ({ text: translate(text) })));

  constructor() {
    effect(() => {
      const token = this.progetto();
      untracked(() => this.show(token));
    });
  }

  protected goToProjects(): void {
    void this.back.jump('/app/progetti');
  }

  private show(token: string | undefined): void {
    const last = this.store.lastSent();
    const isLast = last !== null && (!token || last.project.publicToken === token);
    this.sent.set(isLast ? last : null);
    this.checking.set(false);
    if (token && !isLast) void this.ask(token);
  }

  private async ask(token: string): Promise<void> {
    this.checking.set(true);
    try {
      const project = await firstValueFrom(this.projects.draft(token));
      if (token !== this.progetto()) return;
      if (project.status === 'DRAFT' || !project.sent) {
        this.store.rememberToken(token);
        await this.back.jump('/app/progetti', { replaceUrl: true });
        return;
      }
      const { artists } = project.sent;
      this.sent.set({ sent: artists.length, artists, project });
    } catch {
      // The page still says that the project went out.
    } finally {
      if (token === this.progetto()) this.checking.set(false);
    }
  }
}
