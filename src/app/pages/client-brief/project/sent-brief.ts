import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import type { Project } from '../../../../../contract/projects.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { briefHeadLine, referenceUrls } from '../../../domain/brief/project-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BriefpienoSheet } from '../../../ui/briefpieno-sheet.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { PhotoGrid } from '../../../ui/photo-grid.ts';
import { Tr } from '../../../ui/tr.ts';
import { briefRows } from '../../../domain/brief/brief-rows.ts';
import { BriefStore } from '../brief-store.ts';
import { openWizard } from '../open-wizard.ts';

/** Summary of the sent brief. A sheet shows all of it and lets the client make a copy. */
@Component({
  selector: 'vl-sent-brief',
  imports: [BriefpienoSheet, Button, Card, PhotoGrid, Tr],
  templateUrl: './sent-brief.html',
  styleUrls: ['./sent-brief.css', '../../../ui/project-name.css'],
})
export class SentBrief {
  readonly project = input.required<Project>();

  private readonly brief = inject(BriefStore);
  private readonly router = inject(Router);

  protected readonly refs = computed(() =>
    referenceUrls(this.project()).map((src, index) => ({
      src,
      alt: translate('Reference {n}', { n: index + 1 }),
    })),
  );
  protected readonly spec = computed(() => briefHeadLine(this.project()));
  protected readonly notes = computed(
    () => this.project().notes?.trim() || this.project().conceptText?.trim(),
  );
  protected readonly rows = computed(() => briefRows(this.project()));

  protected readonly open = signal(false);
  protected readonly copying = new Mutation();

  protected copy(): void {
    if (this.copying.busy()) return;
    this.copying.send(this.brief.duplicate(this.project().publicToken), {
      task: msg('creare la copia del progetto'),
      fallback: msg('Non siamo riusciti a creare la copia. Controlla la connessione e riprova.'),
      done: (draft) => {
        this.open.set(false);
        void openWizard(this.brief, this.router, draft);
      },
    });
  }
}
