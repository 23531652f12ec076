import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { expect, it } from 'vitest';
import { SheetRegistry } from './sheet-registry.ts';

it('closes the top sheet first, and all sheets on navigation', async () => {
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: 'next', children: [] }])] });
  const registry = TestBed.inject(SheetRegistry);
  const closed: string[] = [];
  const open = (name: string) => {
    const release = registry.register(() => {
      closed.push(name);
      release();
    });
    return release;
  };

  open('first');
  open('second');
  const release = open('third');
  release();
  release();
  expect(registry.closeTop()).toBe(true);
  expect(closed).toEqual(['second']);
  expect(registry.isOpen()).toBe(true);

  open('fourth');
  await TestBed.inject(Router).navigateByUrl('/next');
  expect(closed).toEqual(['second', 'fourth', 'first']);
  expect(registry.isOpen()).toBe(false);
  expect(registry.closeTop()).toBe(false);
});
