import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { Stepper } from './stepper.ts';

@Component({
  imports: [Stepper],
  template: `<vl-stepper [(value)]="value" (valueChange)="changes.push($event)">Caparra</vl-stepper>`,
})
class Page {
  readonly value = signal(0);
  readonly changes: number[] = [];
}

it.each([
  { start: 0, press: 'Aumenta', shown: '25 €', changes: [25] },
  { start: 25, press: 'Diminuisci', shown: 'NESSUNA CAPARRA', changes: [0] },
  { start: 0, press: 'Diminuisci', shown: 'NESSUNA CAPARRA', changes: [] },
  { start: 1000, press: 'Aumenta', shown: '1000 €', changes: [] },
  { start: 990, press: 'Aumenta', shown: '1000 €', changes: [1000] },
  // A value outside the limits is shown unchanged until a button is pressed.
  { start: 1010, press: 'Diminuisci', shown: '985 €', changes: [985] },
])('$press at $start shows $shown', async ({ start, press, shown, changes }) => {
  const fixture = TestBed.createComponent(Page);
  fixture.componentInstance.value.set(start);
  await fixture.whenStable();
  const page = fixture.nativeElement as HTMLElement;

  page.querySelector<HTMLElement>(`[aria-label="${press}"]`)?.click();
  await fixture.whenStable();

  expect(page.querySelector('[aria-live]')?.textContent).toBe(shown);
  expect(fixture.componentInstance.changes).toEqual(changes);
});
