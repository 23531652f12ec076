import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { ChoiceCard, type ChoiceCardKind } from './choice-card.ts';
import { HAPTIC_TAP } from './haptic-tap.ts';

@Component({
  imports: [ChoiceCard],
  template: `<a href="#there" selected [vl-choice-card]="kind()" heading="Descrivi il tuo progetto"></a>`,
})
class Page {
  readonly kind = signal<ChoiceCardKind | ''>('');
}

it.each([
  { kind: '', pressed: null, taps: 0 },
  { kind: 'lime', pressed: null, taps: 0 },
  { kind: 'featured', pressed: null, taps: 0 },
  { kind: 'toggle', pressed: 'true', taps: 1 },
] as const)(
  'a choice card of the kind “$kind” follows its link when pressed',
  async ({ kind, pressed, taps }) => {
    let felt = 0;
    TestBed.configureTestingModule({ providers: [{ provide: HAPTIC_TAP, useValue: () => void felt++ }] });
    const fixture = TestBed.createComponent(Page);
    fixture.componentInstance.kind.set(kind);
    await fixture.whenStable();
    const card = (fixture.nativeElement as HTMLElement).querySelector('a') as HTMLElement;

    const click = new MouseEvent('click', { bubbles: true, cancelable: true });
    card.dispatchEvent(click);

    expect(click.defaultPrevented).toBe(false);
    expect([card.getAttribute('aria-pressed'), felt]).toEqual([pressed, taps]);
  },
);
