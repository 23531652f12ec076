import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { Toggle, ToggleRow } from './toggle.ts';

@Component({
  imports: [Toggle, ToggleRow],
  template: `
    <vl-toggle-row label="Avvisi" [blocked]="blocked()"
      ><button vl-toggle [(checked)]="on"></button
    ></vl-toggle-row>
    <vl-toggle-row label="Caparra"><button vl-toggle></button></vl-toggle-row>
  `,
})
class Page {
  readonly blocked = signal(true);
  readonly on = signal(true);
}

it('a switch in a blocked row looks off and ignores clicks, but keeps its value', async () => {
  let felt = 0;
  TestBed.configureTestingModule({ providers: [{ provide: HAPTIC_TAP, useValue: () => felt++ }] });
  const fixture = TestBed.createComponent(Page);
  await fixture.whenStable();
  const page = fixture.nativeElement as HTMLElement;
  const [toggle, other] = page.querySelectorAll<HTMLElement>('[role="switch"]');
  const labelOf = (element: HTMLElement) =>
    page.querySelector(`#${element.getAttribute('aria-labelledby')}`)?.textContent;
  const tap = async () => {
    toggle.click();
    await fixture.whenStable();
    return { shown: toggle.getAttribute('aria-checked'), value: fixture.componentInstance.on(), felt };
  };

  expect([labelOf(toggle), labelOf(other)]).toEqual(['Avvisi', 'Caparra']);
  expect(await tap()).toEqual({ shown: 'false', value: true, felt: 0 });

  fixture.componentInstance.blocked.set(false);
  await fixture.whenStable();
  expect(toggle.getAttribute('aria-checked')).toBe('true');
  expect(await tap()).toEqual({ shown: 'false', value: false, felt: 1 });
});
