import {
  Component,
  DestroyRef,
  type ElementRef,
  afterNextRender,
  computed,
  inject,
  viewChild,
} from '@angular/core';
import { isPastSlot } from '../../../domain/dates/calendar-slots.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarItems } from '../calendar-items.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarTime } from '../calendar-time.ts';
import { Moves } from '../moving/moves.ts';
import { OpenSheet } from '../open-sheet.ts';
import type { CalendarItem } from './items.ts';
import { eventBlocks, gridHeight, hourLabels, nowLine, offHoursShading } from './layout.ts';

/** Time grid for one day or three, with a block for each calendar item. */
@Component({
  selector: 'vl-cal-grid',
  imports: [Spinner],
  templateUrl: './day-grid.html',
  styleUrl: './day-grid.css',
  // A click on free time is a shortcut for mouse and touch. Keyboard users add entries with the page's button.
  host: { '(click)': 'onColumnClick($event)' },
})
export class DayGrid {
  private readonly time = inject(CalendarTime);
  private readonly items = inject(CalendarItems);
  private readonly sheets = inject(OpenSheet);
  protected readonly data = inject(CalendarData);
  protected readonly selection = inject(CalendarSelection);
  protected readonly moves = inject(Moves);

  private readonly surface = viewChild.required<ElementRef<HTMLElement>>('surface');

  private readonly hours = this.items.gridHours;
  protected readonly gridH = computed(() => gridHeight(this.hours()));
  protected readonly hourCount = computed(() => (this.hours().closeMin - this.hours().openMin) / 60);
  protected readonly todayColumn = computed(() => this.selection.shown().indexOf(this.time.today()));
  protected readonly now = computed(() =>
    this.todayColumn() < 0 ? null : nowLine(this.time.nowMin(), this.hours()),
  );
  protected readonly hourRows = computed(() => hourLabels(this.hours(), this.now()));
  protected readonly columns = computed(() =>
    this.selection.shown().map((key) => ({
      key,
      selected: key === this.selection.selected(),
      off: offHoursShading(key, this.hours(), this.data.hoursSrc()),
    })),
  );
  protected readonly events = computed(() =>
    eventBlocks(this.selection.shown(), this.items.all(), this.hours()),
  );

  constructor() {
    const life = inject(DestroyRef);
    afterNextRender(() => life.onDestroy(this.moves.attach(this.surface().nativeElement)));
  }

  /** Handles a click on a column outside the blocks. */
  protected onColumnClick(event: MouseEvent): void {
    const day = (event.target as HTMLElement).closest<HTMLElement>('.column')?.dataset['day'];
    const startMin = this.moves.minuteAt(event);
    if (!day || startMin === null || this.moves.swallowsClicks) return;
    const mode = this.moves.moveMode();
    if (mode?.kind === 'move') this.moves.placeMoved(day, startMin);
    else if (!mode && !isPastSlot({ day, startMin }, this.time.today(), this.time.nowMin()))
      this.sheets.show({ name: 'nuovaprenot', at: { day, startMin } });
  }

  protected onEventClick(event: MouseEvent, item: CalendarItem): void {
    if (this.moves.swallowsClicks) return;
    const mode = this.moves.moveMode();
    if (mode?.kind === 'move') {
      // Clicks by keyboard or screen reader have no pointer position, and `detail` is 0.
      const minute = event.detail ? this.moves.minuteAt(event) : null;
      this.moves.placeMoved(item.day, minute ?? item.startMin);
    } else if (mode && mode.item.key !== item.key) {
      this.moves.explainResize();
    } else {
      this.sheets.show({ name: item.source === 'open' ? 'posto' : 'prenotazione', item });
    }
  }
}
