import { Component, computed, signal } from '@angular/core';
import type { KnownClient } from '../../../../contract/calendar.ts';
import { type BusyInterval, bookingClash } from '../../domain/bookings/booking-clashes.ts';
import { type BookingDraft, draftForGap, newBookingDraft } from '../../domain/bookings/booking-draft.ts';
import { BOOKING_SAVE_ERROR, bookingFormOptions } from '../../domain/bookings/booking-options.ts';
import { describeClientMatches } from '../../domain/bookings/known-clients.ts';
import { smartFillSummary } from '../../domain/bookings/smart-fill.ts';
import { Button } from '../../ui/button.ts';
import { Card } from '../../ui/card.ts';
import { NpForm } from '../../ui/np-form.ts';
import { NuovaprenotSheet } from '../../ui/nuovaprenot-sheet.ts';
import { SmartfillSheet } from '../../ui/smartfill-sheet.ts';
import { CLIENT, CLIENT_EMAIL, CLIENT_FIRST_NAME, THIRD_ARTIST } from './sample-names.ts';

const DAY = '2026-11-05';
const CLIENTS: readonly KnownClient[] = [
  {
    name: CLIENT,
    email: CLIENT_EMAIL,
    phone: null,
    submissionId: null,
    projectCount: 2,
    lastAppointmentAt: '2026-06-12T10:00:00.000Z',
  },
];
const LATER_CLIENT = 'Marco Vinci';
const BUSY: readonly BusyInterval[] = [
  { day: DAY, startMin: 600, endMin: 780, kind: 'APPOINTMENT', who: 'Irma Galli' },
  { day: DAY, startMin: 960, endMin: 1080, kind: 'APPOINTMENT', who: LATER_CLIENT },
];

@Component({
  selector: 'vl-booking-gallery',
  imports: [Button, Card, NpForm, NuovaprenotSheet, SmartfillSheet],
  template: `
    <h2>vl-np-form (sheet nuovaprenot body)</h2>
    <vl-card pad="16">
      <vl-np-form
        [(draft)]="inline"
        [options]="inlineOptions()"
        [clients]="inlineClients()"
        [clash]="inlineClash()"
      />
    </vl-card>
    <p class="vl-footnote">
      Scrivi «{{ typed }}» per la card cliente noto; 16:00 o 3 ore dalle 14:00 si sovrappongono a
      {{ laterClient }} (16:00–18:00).
    </p>

    <h2>Sheets</h2>
    <div class="column">
      <button type="button" vl-button="secondary-cta" fit (click)="open.set('cal')">+ Aggiungi a mano</button>
      <button type="button" vl-button="secondary-m13" fit (click)="open.set('banco')">Mettilo qui</button>
      <button type="button" vl-button="primary-s" block (click)="open.set('fill')">
        Proponi questo slot a {{ firstName }}
      </button>
    </div>
    @if (last()) {
      <p class="vl-footnote">Ultimo evento: {{ last() }}</p>
    }

    @if (open() === 'cal') {
      <vl-nuovaprenot-sheet
        [(draft)]="cal"
        [options]="calOptions()"
        [busy]="busy"
        [clients]="calClients()"
        (book)="noteBooking($event)"
        (closed)="open.set(null)"
      />
    }
    @if (open() === 'banco') {
      <vl-nuovaprenot-sheet
        [lead]="lead"
        [error]="error"
        [(draft)]="banco"
        [options]="bancoOptions()"
        [busy]="busy"
        (book)="noteBooking($event)"
        (closed)="open.set(null)"
      />
    }
    @if (open() === 'fill') {
      <vl-smartfill-sheet [vm]="fill" (send)="noteOffer()" (closed)="open.set(null)" />
    }
  `,
  styleUrl: './widget-gallery.css',
})
export class BookingGallery {
  protected readonly open = signal<'cal' | 'banco' | 'fill' | null>(null);
  protected readonly last = signal('');

  protected readonly typed = CLIENT.slice(0, 3);
  protected readonly laterClient = LATER_CLIENT;
  protected readonly firstName = CLIENT_FIRST_NAME;
  protected readonly lead = `Con ${THIRD_ARTIST} · Station 3`;
  protected readonly error = BOOKING_SAVE_ERROR;
  protected readonly busy = BUSY;

  protected readonly inline = signal<BookingDraft>({ ...newBookingDraft(DAY), name: this.typed });
  protected readonly inlineOptions = computed(() => bookingFormOptions(DAY, this.inline()));
  protected readonly inlineClients = computed(() => describeClientMatches(this.inline().name, CLIENTS));
  protected readonly inlineClash = computed(() => bookingClash(this.inline(), BUSY));

  protected readonly cal = signal(newBookingDraft(DAY));
  protected readonly calOptions = computed(() => bookingFormOptions(DAY, this.cal()));
  protected readonly calClients = computed(() => describeClientMatches(this.cal().name, CLIENTS));

  protected readonly banco = signal(draftForGap(DAY, 980, 1140));
  protected readonly bancoOptions = computed(() =>
    bookingFormOptions(DAY, this.banco(), { kinds: ['appuntamento'] }),
  );

  protected readonly fill = smartFillSummary({
    client: CLIENT,
    zones: ['Coscia'],
    style: 'Medievale',
    startsAt: '2026-11-05T09:00:00.000Z',
    durationMin: 240,
  });

  protected noteBooking({ kind, day, startMin, durationMin, name, state }: BookingDraft): void {
    const time = `${day} ${startMin / 60}h per ${durationMin / 60} ore`;
    this.last.set(`Prenota → ${kind} ${time} «${name}» (${state})`);
    this.open.set(null);
  }

  protected noteOffer(): void {
    this.last.set(`Slot proposto a ${CLIENT}`);
    this.open.set(null);
  }
}
