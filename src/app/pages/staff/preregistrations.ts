import { Component, computed, effect, inject, signal } from '@angular/core';
import { defer } from 'rxjs';
import type { PreRegistration } from '../../../../contract/preregistrations.ts';
import { AdminApi } from '../../core/api/admin-api.ts';
import { ExternalLink } from '../../core/links/external-link.ts';
import { FileSaver } from '../../core/native/save-file.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import type { BadgeTone } from '../../domain/artists/badges.ts';
import { formatTime } from '../../domain/dates/times.ts';
import { msg, translate } from '../../domain/translate.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { Card } from '../../ui/card.ts';
import { Chip } from '../../ui/chip.ts';
import { CounterTile } from '../../ui/counter-tile.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import {
  type PreRegRowProgress,
  matchesPreRegQuery,
  preRegRow,
  preRegSourceLabel,
  preRegSummary,
  preRegTallies,
  sortPreRegs,
} from './registrations.ts';
import { StaffGate } from './staff-gate.ts';
import { StaffResource } from './staff-resource.ts';

const PROGRESS: Readonly<Record<PreRegRowProgress, { label: string; tone: BadgeTone }>> = {
  complete: { label: msg('COMPLETATO'), tone: 'lime-dim' },
  partial: { label: msg('A METÀ'), tone: 'amber' },
  contacts: { label: msg('SOLO CONTATTI'), tone: 'neutral' },
};

/** Staff page with the artists who have pre-registered. */
@Component({
  selector: 'vl-page-admin-preregistrazioni',
  imports: [
    BadgeLabel,
    Button,
    Card,
    Chip,
    CounterTile,
    EmptyState,
    ExternalLink,
    SectionTitle,
    StaffGate,
    TextInput,
    Tr,
  ],
  templateUrl: './preregistrations.html',
  styleUrls: ['./facts.css', './staff.css', './preregistrations.css'],
  host: { class: 'vl-page' },
})
export class AdminPreRegPage {
  private readonly api = inject(AdminApi);
  private readonly files = inject(FileSaver);

  private readonly all = signal<readonly PreRegistration[]>([]);
  private readonly loadedAt = signal<number | null>(null);
  protected readonly resource = new StaffResource(
    () => this.api.preRegistrations(),
    (list) => {
      this.all.set(sortPreRegs(list));
      this.loadedAt.set(Date.now());
    },
  );
  protected readonly downloading = new Mutation();
  protected readonly query = signal('');
  private readonly opened = signal<ReadonlySet<string>>(new Set());

  protected readonly progress = PROGRESS;
  protected readonly summary = computed(() => preRegSummary(this.all()));
  protected readonly sources = computed(() =>
    this.summary().sources.map(({ source, count }) => ({
      key: source ?? '',
      label: preRegSourceLabel(source),
      count,
    })),
  );
  protected readonly tallies = computed(() =>
    preRegTallies(this.all()).map((tally) => ({
      ...tally,
      answeredText:
        tally.answered === 1
          ? translate('{n} risposta', { n: 1 })
          : translate('{n} risposte', { n: tally.answered }),
      rows: tally.rows.map((row) => ({ ...row, pct: Math.round(row.share * 100) })),
    })),
  );
  protected readonly updatedText = computed(() => {
    const at = this.loadedAt();
    return at === null ? '' : translate('Aggiornato alle {time}', { time: formatTime(at) });
  });
  /** Computed separately, so that a search only filters the rows. */
  private readonly views = computed(() => this.all().map((person) => ({ person, row: preRegRow(person) })));
  protected readonly rows = computed(() =>
    this.views()
      .filter(({ person }) => matchesPreRegQuery(person, this.query()))
      .map(({ row }) => row),
  );
  protected readonly matchText = computed(() =>
    this.query().trim()
      ? translate('{n} su {total}', { n: this.rows().length, total: this.all().length })
      : '',
  );

  constructor() {
    const seo = inject(SeoService);
    effect(() =>
      seo.apply({
        title: `${translate('Preregistrazioni')} — Vellora`,
        description: translate(
          'Chi si è preregistrato alla fiera e cosa ha risposto, per chi gestisce Vellora.',
        ),
        path: '/admin/preregistrazioni',
        noIndex: true,
      }),
    );
  }

  protected downloadCsv(): void {
    this.downloading.send(
      defer(() => this.files.save(this.api.preRegistrationTable)),
      {
        task: msg('preparare il file'),
        fallback: msg('Il file non è pronto. Controlla la connessione e riprova.'),
      },
    );
  }

  protected isOpen(id: string): boolean {
    return this.opened().has(id);
  }

  protected toggle(id: string): void {
    this.opened.update((opened) =>
      opened.has(id) ? new Set([...opened].filter((other) => other !== id)) : new Set([...opened, id]),
    );
  }
}
