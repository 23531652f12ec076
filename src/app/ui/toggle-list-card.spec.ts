import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { ToggleListCard } from './toggle-list-card.ts';

it('resets a switch when the parent passes the old value again', async () => {
  const fixture = TestBed.createComponent(ToggleListCard);
  const hand = async () => {
    fixture.componentRef.setInput('items', [{ id: 'guest', label: 'Guest', on: false }]);
    await fixture.whenStable();
  };
  await hand();
  const control = (fixture.nativeElement as HTMLElement).querySelector('button');
  control?.click();
  await fixture.whenStable();
  expect(control?.ariaChecked).toBe('true');
  await hand();
  expect(control?.ariaChecked).toBe('false');
});
