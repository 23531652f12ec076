import { Injectable, signal } from '@angular/core';
import type { Booking } from '../../../../contract/calendar.ts';
import type { SlotStart } from '../../domain/dates/calendar-slots.ts';
import type { CalendarItem } from './days/items.ts';
import type { GapCandidateView, GapCard } from './gaps/gap-cards.ts';

export interface NewBookingOpening {
  readonly at: SlotStart | null;
  /** The client's previous session, when booking the next one. */
  readonly after?: Booking;
}

/** The open sheet with its data. Only one can be open at a time. */
type ShownSheet =
  | { readonly name: 'prenotazione'; readonly item: CalendarItem }
  | { readonly name: 'posto'; readonly item: CalendarItem }
  | { readonly name: 'smartfill'; readonly gap: GapCard; readonly candidate: GapCandidateView }
  | ({ readonly name: 'nuovaprenot' } & NewBookingOpening);

@Injectable()
export class OpenSheet {
  private readonly opened = signal<ShownSheet | null>(null);
  readonly shown = this.opened.asReadonly();

  show(sheet: ShownSheet): void {
    this.opened.set(sheet);
  }

  close(): void {
    this.opened.set(null);
  }
}
