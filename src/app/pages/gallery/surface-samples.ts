import { Component, model } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Avatar } from '../../ui/avatar.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Card } from '../../ui/card.ts';
import { Checklist, type ChecklistItem } from '../../ui/checklist.ts';
import { Chevron } from '../../ui/chevron.ts';
import { CounterTile } from '../../ui/counter-tile.ts';
import { DeleteConfirmation } from '../../ui/delete-confirmation.ts';
import { DividedList, DividedRow } from '../../ui/divided-row.ts';
import { Divider } from '../../ui/divider.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { IconDisc } from '../../ui/icon-disc.ts';
import { IconTile } from '../../ui/icon-tile.ts';
import { KeyValue, KeyValueList, type KeyValueRow } from '../../ui/key-values.ts';
import { Legend, type LegendItem } from '../../ui/legend.ts';
import { ListGroup, ListRow } from '../../ui/list-row.ts';
import { PersonRowWidget } from '../../ui/person-row.ts';
import { RowCard } from '../../ui/row-card.ts';
import { Stage } from '../../ui/stage.ts';
import { StudioAvatar } from '../../ui/studio-avatar.ts';
import { Well } from '../../ui/well.ts';
import { ARTIST, CLIENT, OTHER_ARTIST, OTHER_STUDIO } from './sample-names.ts';

/** Samples of cards, notices, panels and rows. */
@Component({
  selector: 'ui-surface-samples',
  imports: [
    Avatar,
    BadgeLabel,
    Button,
    Callout,
    Card,
    Checklist,
    Chevron,
    CounterTile,
    DeleteConfirmation,
    DividedList,
    DividedRow,
    Divider,
    ErrorState,
    IconDisc,
    IconTile,
    KeyValue,
    KeyValueList,
    Legend,
    ListGroup,
    ListRow,
    PersonRowWidget,
    RouterLink,
    RowCard,
    Stage,
    StudioAvatar,
    Well,
  ],
  templateUrl: './surface-samples.html',
  styleUrl: './gallery.css',
})
export class SurfaceSamples {
  readonly check = model(true);

  protected readonly artist = ARTIST;
  protected readonly otherArtist = OTHER_ARTIST;
  protected readonly otherStudio = OTHER_STUDIO;
  protected readonly client = CLIENT;

  protected readonly kv: KeyValueRow[] = [
    { key: 'ZONA', value: 'Schiena intera' },
    { key: 'DIMENSIONE', value: '40 cm' },
    { key: 'BUDGET', value: 'Fino a 1.200 €' },
  ];
  protected readonly glyphs = ['calendar', 'envelope', 'clock', 'book', 'banknote', 'bell', 'person'];
  protected readonly why: ChecklistItem[] = [
    { ok: true, label: 'Stile', text: 'Blackwork e ornamentale sono il suo lavoro principale' },
    { ok: true, label: 'Zona', text: 'Fa schiene intere' },
    { ok: false, label: 'Budget', text: 'Sopra il tuo tetto per una seduta' },
  ];
  protected readonly ticks: ChecklistItem[] = [
    { text: 'Schiena ornamentale: è tra i lavori che cerchi' },
    { text: 'Budget compatibile' },
  ];
  protected readonly reasons: ChecklistItem[] = [
    { ok: true, text: 'Budget compatibile' },
    { ok: false, text: 'Zona nuova per lei' },
  ];
  protected readonly bullets: ChecklistItem[] = [
    { text: 'Un artista risponde alla tua richiesta' },
    { text: 'Ti propone le date' },
  ];
  protected readonly legend: LegendItem[] = [
    { color: 'var(--vl-lime)', label: 'Confermato' },
    { color: 'var(--vl-amber)', label: 'In attesa' },
    { color: 'var(--vl-danger)', label: 'Disdetta' },
    { color: 'var(--vl-line)', label: 'Bloccato' },
  ];
}
