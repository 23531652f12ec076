import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { type BookingDraft, newBookingDraft } from '../domain/bookings/booking-draft.ts';
import { bookingFormOptions } from '../domain/bookings/booking-options.ts';
import { NpForm } from './np-form.ts';
import { NuovaprenotSheet } from './nuovaprenot-sheet.ts';

it('keeps the date field open until it loses the focus, whatever is typed', async () => {
  const fixture = TestBed.createComponent(NpForm);
  const form = fixture.nativeElement as HTMLElement;
  document.body.append(form);
  const options = bookingFormOptions('2026-05-04', null, { pickDay: {} });
  fixture.componentRef.setInput('draft', newBookingDraft('2026-05-04'));
  fixture.componentRef.setInput('options', options);
  await fixture.whenStable();
  const field = () => form.querySelector<HTMLInputElement>('[type=date]');
  const type = async (day: string) => {
    const input = field() as HTMLInputElement;
    input.value = day;
    input.dispatchEvent(new Event('change'));
    await fixture.whenStable();
    return [field()?.value, fixture.componentInstance.draft().day];
  };

  const chips = [...form.querySelectorAll<HTMLElement>('.days [vl-chip]')];
  chips.at(-1)?.click();
  await vi.waitFor(() => expect(document.activeElement).toBe(field()));
  expect(await type('0002-06-12')).toEqual(['0002-06-12', '2026-05-04']);
  expect(await type('2026-06-12')).toEqual(['2026-06-12', '2026-06-12']);
  expect(await type('2025-06-12')).toEqual(['2025-06-12', '2026-06-12']);
  expect(await type('2026-06-13')).toEqual(['2026-06-13', '2026-06-13']);
  field()?.blur();
  await vi.waitFor(() => expect(field()).toBeNull());
});

it('doesn’t book while the date field is empty or invalid', async () => {
  const fixture = TestBed.createComponent(NuovaprenotSheet);
  const sheet = fixture.nativeElement as HTMLElement;
  document.body.append(sheet);
  const booked = vi.fn<(draft: BookingDraft) => void>();
  fixture.componentInstance.book.subscribe(booked);
  fixture.componentRef.setInput('draft', { ...newBookingDraft('2026-12-28'), name: 'Marta' });
  fixture.componentRef.setInput('options', bookingFormOptions('2026-12-28', null, { pickDay: {} }));
  await fixture.whenStable();
  const tap = async (label: string) => {
    const button = [...sheet.querySelectorAll('button')].find((each) => each.textContent.trim() === label);
    button?.click();
    await fixture.whenStable();
  };
  const field = () => sheet.querySelector<HTMLInputElement>('[type=date]');

  await tap('Altro giorno…');
  await vi.waitFor(() => expect(document.activeElement).toBe(field()));
  const input = field() as HTMLInputElement;
  input.value = '0027-02-09';
  input.dispatchEvent(new Event('change'));
  input.blur();
  await tap('Prenota');
  input.value = '';
  await tap('Prenota');
  expect(booked).not.toHaveBeenCalled();

  await tap('Domani');
  expect(field()).toBeNull();
  await tap('Prenota');
  expect(booked.mock.calls).toMatchObject([[{ day: '2026-12-29' }]]);
});
