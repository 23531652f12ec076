import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { Chip } from './chip.ts';
import { ChipStrip } from './chip-strip.ts';
import { OptionList, OptionRow } from './option-list.ts';
import { Seg } from './seg.ts';

@Component({
  imports: [Chip, ChipStrip, OptionList, OptionRow, Seg],
  template: `
    <vl-option-list label="Budget">
      @for (name of names; track name) {
        <button vl-option-row [selected]="chosen() === name" (click)="chosen.set(name)">{{ name }}</button>
      }
      <vl-option-list label="Dentro"><button vl-option-row>interno</button></vl-option-list>
    </vl-option-list>
    <vl-chip-strip role="radiogroup" label="Lingua">
      @for (name of names; track name) {
        <button vl-chip="lang" [selected]="chosen() === name" (click)="chosen.set(name)">{{ name }}</button>
      }
      <button vl-chip="lang" blocked>bloccato</button>
    </vl-chip-strip>
    <vl-seg label="Vista" [options]="options" [(value)]="chosen" />
  `,
})
class Page {
  readonly names = ['a', 'b', 'c'];
  readonly options = this.names.map((name) => ({ value: name, label: name }));
  readonly chosen = signal<string | null>(null);
}

const groups = [
  { group: 'vl-option-list', tabOrderWithoutChoice: [0, 0, 0] },
  { group: 'vl-chip-strip', tabOrderWithoutChoice: [0, 0, 0] },
  { group: 'vl-seg', tabOrderWithoutChoice: [0, -1, -1] },
];

describe.each(groups)('the radio buttons of $group', ({ group, tabOrderWithoutChoice }) => {
  async function open(chosen: string | null) {
    const fixture = TestBed.createComponent(Page);
    fixture.componentInstance.chosen.set(chosen);
    const page = fixture.nativeElement as HTMLElement;
    await fixture.whenStable();
    const radios = [...page.querySelectorAll<HTMLElement>(`${group} > [role="radio"]`)].slice(0, 3);
    const press = async (from: number, key: string, ctrlKey = false) => {
      radios[from].focus();
      const event = new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true });
      radios[from].dispatchEvent(event);
      await fixture.whenStable();
      return {
        chosen: fixture.componentInstance.chosen(),
        focused: document.activeElement?.textContent?.trim(),
        scrolls: !event.defaultPrevented,
      };
    };
    return { radios, press };
  }

  it.each([
    { from: 0, key: 'ArrowRight', to: 'b' },
    { from: 0, key: 'ArrowDown', to: 'b' },
    { from: 2, key: 'ArrowRight', to: 'a' },
    { from: 1, key: 'ArrowLeft', to: 'a' },
    { from: 0, key: 'ArrowUp', to: 'c' },
    { from: 1, key: 'Home', to: 'a' },
    { from: 0, key: 'End', to: 'c' },
  ])('select and focus $to on $key from index $from', async ({ from, key, to }) => {
    const { press } = await open('abc'[from]);
    expect(await press(from, key)).toEqual({ chosen: to, focused: to, scrolls: false });
  });

  it('ignore other keys and shortcuts', async () => {
    const { press } = await open('a');
    expect(await press(0, 'x')).toEqual({ chosen: 'a', focused: 'a', scrolls: true });
    expect(await press(0, 'ArrowRight', true)).toEqual({ chosen: 'a', focused: 'a', scrolls: true });
  });

  it('only have the selected option in the tab order', async () => {
    const tabOrder = async (chosen: string | null) =>
      (await open(chosen)).radios.map((radio) => radio.tabIndex);
    expect(await tabOrder('b')).toEqual([-1, 0, -1]);
    expect(await tabOrder(null)).toEqual(tabOrderWithoutChoice);
  });
});
