import { DestroyRef, Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import {
  conflictText,
  isSameSlot,
  pauseConflictText,
  slotOf,
} from '../../../domain/bookings/booking-clashes.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { columnDayLabel } from '../../../domain/dates/calendar-days.ts';
import { type CalendarSlot, isPastSlot } from '../../../domain/dates/calendar-slots.ts';
import type { DateKey } from '../../../domain/dates/day-keys.ts';
import { formatClock, formatClockRange } from '../../../domain/dates/times.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { HAPTIC_TAP } from '../../../ui/haptic-tap.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarItems } from '../calendar-items.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarTime } from '../calendar-time.ts';
import { type CalendarItem, conflictKindOf } from '../days/items.ts';
import { OpenSheet } from '../open-sheet.ts';
import {
  type Direction,
  type Grid,
  type MoveKind,
  canLand,
  dragTarget,
  findObstacle,
  keyStepTarget,
  minuteAtOffset,
  tapMoveTarget,
} from './places.ts';

/** Duration of the long press that starts a drag, and how far the finger may move during it. */
const LIFT_DELAY_MS = 350;
const TREMBLE_PX = 8;
/** Distance that starts a drag without a long press. */
const START_PX = 3;
/** Auto-scroll during a drag: how close to the page's edge it starts, and how far each pointer move scrolls. */
const EDGE_PX = 48;
const SCROLL_PX = 14;
/** How long to ignore clicks after a drag, because releasing the pointer triggers one. */
const NO_CLICK_MS = 500;
const MOST_KEY_STEPS = 48;

const ARROW_KEYS: Readonly<Record<string, Direction>> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};

/** A change that the artist still has to confirm. */
export interface PendingMove {
  readonly item: CalendarItem;
  readonly from: CalendarSlot;
  readonly to: CalendarSlot;
}

interface GestureContext {
  readonly item: CalendarItem;
  readonly from: CalendarSlot;
  readonly kind: MoveKind;
  /** Null when the keyboard is used. */
  readonly pointer: {
    readonly id: number;
    readonly isTouch: boolean;
    readonly x: number;
    /** Measured from the top of the grid, because the page can scroll during the drag. */
    readonly y: number;
  } | null;
  active: boolean;
}

/** The block that is being moved, and why it can't go where the artist wants it. */
interface DragState {
  readonly key: string;
  readonly refused: 'past' | 'busy' | null;
}

/** Mode for moving an appointment without dragging: the artist taps the new time. */
interface MoveModeState {
  readonly item: CalendarItem;
  readonly kind: MoveKind;
}

/**
 * Moves appointments on the grid by touch, mouse, arrow keys or tapping the new time. Each way ends with a
 * `pending` move for the artist to confirm. The view is updated only when the block reaches another half hour.
 */
@Injectable()
export class Moves {
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  private readonly items = inject(CalendarItems);
  private readonly selection = inject(CalendarSelection);
  private readonly scroll = inject(ScrollService);
  private readonly hapticTap = inject(HAPTIC_TAP);

  private surface: HTMLElement | null = null;
  private ctx: GestureContext | null = null;
  private listening?: AbortController;
  private liftTimer?: ReturnType<typeof setTimeout>;
  private suppressClickUntil = 0;

  readonly drag = signal<DragState | null>(null, {
    equal: (one, other) => one?.key === other?.key && one?.refused === other?.refused,
  });
  readonly moveMode = signal<MoveModeState | null>(null);
  private readonly moveNote = signal<string | null>(null);
  readonly pending = signal<PendingMove | null>(null);

  /** Instructions for the move mode, or why the last tap was rejected. */
  readonly moveText = computed(() => {
    const mode = this.moveMode();
    if (!mode) return null;
    const { who } = mode.item;
    return (
      this.moveNote() ??
      (mode.kind === 'move'
        ? translate('Tocca il nuovo orario per {who}', { who })
        : translate('Trascina il bordo per cambiare la durata di {who}', { who }))
    );
  });
  /** Label of the block that is being moved: its new time, or why it can't go there. */
  readonly badge = computed(() => {
    const drag = this.drag();
    if (!drag) return null;
    if (drag.refused) return translate(drag.refused === 'past' ? msg('Già passato') : msg('Occupato'));
    const item = this.current(drag.key);
    return item ? formatClockRange(item.startMin, item.startMin + item.durationMin) : null;
  });
  readonly spoken = computed(() => {
    const drag = this.drag();
    const badge = this.badge();
    if (!drag || !badge || drag.refused) return badge ?? this.moveNote() ?? '';
    return `${columnDayLabel(this.current(drag.key)?.day ?? '')}, ${badge}`;
  });

  constructor() {
    inject(DestroyRef).onDestroy(() => this.endGesture());
    const sheets = inject(OpenSheet);
    effect(() => {
      if (isOneOf(sheets.shown()?.name, 'prenotazione', 'posto')) untracked(() => this.cancelMoveMode());
    });
  }

  /** True right after a drag, when clicks must be ignored. */
  get swallowsClicks(): boolean {
    return Date.now() < this.suppressClickUntil;
  }

  attach(surface: HTMLElement): () => void {
    this.surface = surface;
    // Add this listener now, not when a drag starts: browsers decide at `touchstart` whether `preventDefault`
    // can stop scrolling.
    const blockTouch = (event: TouchEvent) => {
      if (this.ctx?.active && event.cancelable) event.preventDefault();
    };
    surface.addEventListener('touchmove', blockTouch, { passive: false });
    return () => {
      surface.removeEventListener('touchmove', blockTouch);
      this.surface = null;
    };
  }

  // Touch and mouse

  onEventDown(event: PointerEvent, item: CalendarItem, kind: MoveKind): void {
    const { surface } = this;
    const isTouch = event.pointerType !== 'mouse';
    const isFree = event.isPrimary && !this.ctx && !this.pending() && this.moveMode()?.kind !== 'move';
    if (!item.movable || !isFree || !surface || (!isTouch && event.button !== 0)) return;
    const { pointerId: id, clientX: x, clientY } = event;
    const pointer = { id, isTouch, x, y: clientY - surface.getBoundingClientRect().top };
    this.ctx = { item, kind, pointer, from: slotOf(item), active: false };
    if (isTouch && kind === 'move') this.liftTimer = setTimeout(() => this.lift(), LIFT_DELAY_MS);

    this.listening = new AbortController();
    const { signal } = this.listening;
    const ofPointer = (handle: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === id) handle(event);
    };
    window.addEventListener(
      'pointermove',
      ofPointer((event) => this.onMove(event)),
      { signal },
    );
    window.addEventListener(
      'pointerup',
      ofPointer(() => this.finishDrag()),
      { signal },
    );
    window.addEventListener(
      'pointercancel',
      ofPointer(() => this.giveUp()),
      { signal },
    );
    // A second finger means that the user wants to zoom, so cancel the drag.
    window.addEventListener('pointerdown', ({ pointerId }) => pointerId !== id && this.giveUp(), {
      signal,
      capture: true,
    });
  }

  /** Prevents the context menu on touch, where a long press starts a drag. */
  onContextMenu(event: Event): void {
    if (this.ctx?.pointer?.isTouch) event.preventDefault();
  }

  private onMove(event: PointerEvent): void {
    const { ctx, surface } = this;
    if (!ctx?.pointer || !surface) return;
    const { pointer, kind, from, item } = ctx;
    const box = surface.getBoundingClientRect();
    const travel = { dx: event.clientX - pointer.x, dy: event.clientY - box.top - pointer.y };
    if (!ctx.active) {
      if (pointer.isTouch && kind === 'move') {
        if (Math.hypot(travel.dx, travel.dy) > TREMBLE_PX) this.endGesture();
        return;
      }
      if (Math.max(Math.abs(travel.dx), Math.abs(travel.dy)) <= START_PX) return;
      this.lift();
    }
    event.preventDefault();
    this.autoScroll(event.clientY);
    this.tryPlace(item, from, dragTarget(kind, from, travel, this.grid(box)));
  }

  private lift(): void {
    const { ctx } = this;
    if (!ctx || ctx.active) return;
    ctx.active = true;
    clearTimeout(this.liftTimer);
    this.drag.set({ key: ctx.item.key, refused: null });
    if (ctx.pointer?.isTouch) this.hapticTap();
  }

  private finishDrag(): void {
    const { ctx } = this;
    this.endGesture();
    if (!ctx?.active) return;
    this.suppressClickUntil = Date.now() + NO_CLICK_MS;
    const to = this.items.moved()?.to ?? ctx.from;
    if (isSameSlot(to, ctx.from)) this.items.moved.set(null);
    else this.openPending({ item: ctx.item, from: ctx.from, to });
  }

  /** Cancels the drag and puts the block back. */
  private giveUp(): void {
    if (this.ctx?.active) this.items.moved.set(null);
    this.endGesture();
  }

  private endGesture(): void {
    this.listening?.abort();
    clearTimeout(this.liftTimer);
    this.ctx = null;
    this.drag.set(null);
  }

  private autoScroll(y: number): void {
    const container = this.scroll.container();
    if (!container) return;
    const { top, bottom } = container.getBoundingClientRect();
    if (y > bottom - EDGE_PX) container.scrollTop += SCROLL_PX;
    else if (y < top + EDGE_PX) container.scrollTop -= SCROLL_PX;
  }

  // Keyboard

  onEventKey(event: KeyboardEvent, item: CalendarItem): void {
    const direction = ARROW_KEYS[event.key];
    const isKeyed = this.isKeyedWith(item);
    if (direction) this.step(event, item, direction);
    else if (isKeyed && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault();
      this.finishDrag();
    } else if (event.key === 'Escape' && (isKeyed || this.moveMode())) {
      event.preventDefault();
      event.stopPropagation();
      const { from = slotOf(item) } = this.ctx ?? {};
      this.giveUp();
      this.cancelMoveMode();
      this.turnTo(from.day);
    }
  }

  onEventBlur(item: CalendarItem): void {
    if (this.isKeyedWith(item)) this.giveUp();
  }

  private isKeyedWith({ key }: CalendarItem): boolean {
    return this.ctx?.pointer === null && this.ctx.item.key === key;
  }

  /** Moves or resizes the block to the nearest free place in this direction. */
  private step(event: KeyboardEvent, item: CalendarItem, direction: Direction): void {
    if (!item.movable || this.pending() || this.ctx?.pointer) return;
    event.preventDefault();
    const kind = event.shiftKey ? 'resize' : 'move';
    if (!this.isKeyedWith(item)) {
      this.giveUp();
      this.ctx = { item, kind, pointer: null, from: slotOf(item), active: false };
      this.lift();
    }
    const from = this.ctx?.from ?? slotOf(item);
    let slot = this.items.moved()?.to ?? from;
    let refused: DragState['refused'] = 'busy';
    for (let steps = 0; steps < MOST_KEY_STEPS; steps++) {
      const next = keyStepTarget(kind, slot, direction, (day) => this.items.hoursBeside(day));
      if (isSameSlot(next, slot)) break;
      slot = next;
      const landing = this.landing(item, from, slot);
      if (landing === 'ok') {
        this.tryPlace(item, from, slot);
        this.turnTo(slot.day);
        return;
      }
      refused = landing;
    }
    this.drag.set({ key: item.key, refused });
  }

  /** Shows this day if it isn't visible, so that the calendar follows a block that leaves the visible days. */
  private turnTo(day: DateKey): void {
    if (!this.selection.shown().includes(day)) this.selection.pick(day);
  }

  // Move mode

  enterMoveMode(item: CalendarItem, kind: MoveKind): void {
    if (!item.movable) return;
    this.moveNote.set(null);
    this.moveMode.set({ item, kind });
  }

  cancelMoveMode(): void {
    this.moveMode.set(null);
    this.moveNote.set(null);
  }

  /** Explains how to change the length of the chosen appointment, after a tap on another block. */
  explainResize(): void {
    const who = this.moveMode()?.item.who ?? '';
    this.moveNote.set(
      translate('Stai cambiando la durata di {who}: trascina il suo bordo o tocca Annulla.', { who }),
    );
  }

  /** Moves the chosen appointment to the tapped time, or explains why it can't go there. */
  placeMoved(day: DateKey, minute: number): void {
    const mode = this.moveMode();
    if (!mode) return;
    const item = this.current(mode.item.key) ?? mode.item;
    const from = slotOf(item);
    const to = tapMoveTarget(from, day, minute, this.items.gridHours());
    if (isSameSlot(from, to) && !item.placeLost) return;
    const { today, nowMin } = this.time.now();
    if (isPastSlot(to, today, nowMin)) {
      this.moveNote.set(translate('Quell’ora è già passata. Tocca un orario libero.'));
      return;
    }
    const pause = this.data.bufferMin();
    const obstacle = findObstacle(this.items.all(), item.key, to, pause);
    if (!obstacle) {
      this.items.moved.set({ key: item.key, to });
      this.openPending({ item, from, to });
      return;
    }
    const { who, startMin, durationMin } = obstacle.item;
    const [start, end] = [formatClock(startMin), formatClock(startMin + durationMin)];
    const reason = obstacle.isPause
      ? pauseConflictText(who, start, end, pause)
      : conflictText(conflictKindOf(obstacle.item), who, start, end);
    this.moveNote.set(`${reason} ${translate('Tocca un orario libero.')}`);
  }

  /** Start of the tapped half hour, in minutes from midnight. */
  minuteAt(event: MouseEvent): number | null {
    const box = this.surface?.getBoundingClientRect();
    return box ? minuteAtOffset(event.clientY - box.top, this.grid(box)) : null;
  }

  // Pending moves

  private openPending(move: PendingMove): void {
    this.cancelMoveMode();
    this.pending.set(move);
  }

  /** Puts the appointment back where it was. */
  cancelPending(): void {
    const pending = this.pending();
    this.endPending();
    if (pending) this.turnTo(pending.from.day);
  }

  private endPending(): void {
    // The artist has answered the question, so the next click doesn't belong to the drag.
    this.suppressClickUntil = 0;
    this.pending.set(null);
    this.items.moved.set(null);
  }

  /** Keeps the appointment at its new place after the server has saved it. */
  keepPending(): void {
    const pending = this.pending();
    if (pending) this.data.place(pending.item.id, pending.to);
    this.endPending();
  }

  private tryPlace(item: CalendarItem, from: CalendarSlot, to: CalendarSlot): void {
    const { key } = item;
    const at = this.items.moved()?.to ?? from;
    const landing = isSameSlot(at, to) ? 'ok' : this.landing(item, from, to);
    this.drag.set({ key, refused: landing === 'ok' ? null : landing });
    if (landing === 'ok' && !isSameSlot(at, to)) this.items.moved.set({ key, to });
  }

  private landing(item: CalendarItem, from: CalendarSlot, to: CalendarSlot) {
    return canLand(item, from, to, {
      items: this.items.all(),
      bufferMin: this.data.bufferMin(),
      now: this.time.now(),
    });
  }

  private current(key: string): CalendarItem | undefined {
    return this.items.all().find((item) => item.key === key);
  }

  private grid({ width, height }: DOMRect): Grid {
    return { days: this.selection.shown(), hours: this.items.gridHours(), width, height };
  }
}
