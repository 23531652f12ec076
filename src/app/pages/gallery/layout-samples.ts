import { Component, signal } from '@angular/core';
import { Aside } from '../../ui/aside.ts';
import { Avatar } from '../../ui/avatar.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { Button } from '../../ui/button.ts';
import { Card } from '../../ui/card.ts';
import { CounterTile } from '../../ui/counter-tile.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { FieldLabel } from '../../ui/field-label.ts';
import { ListGroup, ListRow } from '../../ui/list-row.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { StickyBar } from '../../ui/sticky-bar.ts';
import { TextInput } from '../../ui/text-input.ts';
import { TileAdd } from '../../ui/tile-add.ts';
import { UploadTile } from '../../ui/upload-tile.ts';
import { type StripDay, WeekStrip } from '../../ui/week-strip.ts';
import { CLIENT, FULL_NAME_ARTIST, OTHER_ARTIST, STUDIO, VENUE } from './sample-names.ts';

/**
 * Samples of page layouts, each with the names of its classes. On wide screens they are wider than the
 * gallery's column.
 */
@Component({
  selector: 'ui-layout-samples',
  imports: [
    Aside,
    Avatar,
    BadgeLabel,
    Button,
    Card,
    CounterTile,
    EmptyState,
    FieldLabel,
    ListGroup,
    ListRow,
    SectionTitle,
    StickyBar,
    TextInput,
    TileAdd,
    UploadTile,
    WeekStrip,
  ],
  templateUrl: './layout-samples.html',
  styleUrl: './layout-samples.css',
})
export class LayoutSamples {
  protected readonly artists = [FULL_NAME_ARTIST, OTHER_ARTIST];
  protected readonly client = CLIENT;
  protected readonly tour = [
    { when: '7–10 nov', where: STUDIO, what: 'Bologna' },
    { when: '28 gen – 2 feb', where: VENUE, what: 'Reggio Calabria' },
  ];
  protected readonly picked = signal('2026-12-23');

  protected week(): StripDay[] {
    return ['LUN', 'MAR', 'MER', 'GIO', 'VEN', 'SAB', 'DOM'].map((dow, index) => {
      const n = 21 + index;
      const key = `2026-12-${n}`;
      const selected = key === this.picked();
      const mark = index === 3 ? 'conflict' : index < 5 ? 'busy' : null;
      return {
        key,
        dow,
        n,
        selected,
        inWindow: selected,
        today: n === 23,
        mark,
        aria: `${dow} ${n} dicembre`,
      };
    });
  }
}
