import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { Button } from './button.ts';
import { Chip } from './chip.ts';
import { IconButton } from './icon-button.ts';

@Component({
  imports: [Button, Chip, IconButton],
  template: `
    <button vl-button id="button" [disabled]="off()" (click)="taps.push('button')">Invia</button>
    <a vl-button id="link" href="#there" [disabled]="off()" (click)="taps.push('link')">Profilo</a>
    <button vl-chip id="chip" [blocked]="off()" (click)="taps.push('chip')">Cupo</button>
    <button vl-icon-button="send" id="send" [active]="!off()" (click)="taps.push('send')"></button>
    <button vl-button id="bare" disabled (click)="taps.push('bare')">Mai</button>
  `,
})
class Page {
  readonly off = signal(true);
  readonly taps: string[] = [];
}

it('disabled controls ignore clicks but stay in the tab order', async () => {
  const fixture = TestBed.createComponent(Page);
  const page = fixture.nativeElement as HTMLElement;
  await fixture.whenStable();
  const controls = [...page.querySelectorAll<HTMLElement>('[id]')];
  const tapAll = () =>
    controls.map((control) => {
      const click = new MouseEvent('click', { bubbles: true, cancelable: true });
      control.dispatchEvent(click);
      return click.defaultPrevented;
    });

  expect(controls.map((control) => control.getAttribute('aria-disabled'))).toEqual(Array(5).fill('true'));
  expect(controls.map((control) => control.hasAttribute('disabled'))).toEqual(Array(5).fill(false));
  expect(tapAll()).toEqual(Array(5).fill(true));
  expect(fixture.componentInstance.taps).toEqual([]);

  fixture.componentInstance.off.set(false);
  await fixture.whenStable();
  tapAll();
  expect(fixture.componentInstance.taps).toEqual(['button', 'link', 'chip', 'send']);
});
