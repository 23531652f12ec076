import { Location } from '@angular/common';
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { expect, it, vi } from 'vitest';
import { ScrollService } from '../navigation/scroll.ts';
import { restoreScroll } from './scroll-restoration.ts';

const rows = signal<readonly number[]>([1]);

@Component({ selector: 'vl-list', template: '' })
class ListPage {
  constructor() {
    restoreScroll(rows);
  }
}

@Component({ selector: 'vl-item', template: '' })
class ItemPage {}

/** Creates a scroll container that scrolls no further than `end`. */
function container() {
  const element = document.createElement('div');
  const page = { element, end: 5000, top: 0 };
  Object.defineProperty(element, 'scrollTop', {
    get: () => page.top,
    set: (top: number) => (page.top = Math.min(top, page.end)),
  });
  return page;
}

it('restores the scroll position in a list, even if the browser scrolls down while rows are added', async () => {
  TestBed.configureTestingModule({
    providers: [
      provideRouter([
        { path: 'list', component: ListPage },
        { path: 'item', component: ItemPage },
      ]),
    ],
  });
  const page = container();
  TestBed.inject(ScrollService).attach(page.element);
  TestBed.inject(Router).setUpLocationChangeListener();
  const harness = await RouterTestingHarness.create('/list');
  expect(page.top).toBe(0);
  page.top = 4200;
  await harness.navigateByUrl('/item');
  expect(page.top).toBe(0);

  page.end = 2000;
  TestBed.inject(Location).back();
  await vi.waitFor(() => {
    TestBed.tick();
    expect(page.top).toBe(2000);
  });
  page.end = page.top = 5000;
  rows.set([1, 2]);
  TestBed.tick();
  expect(page.top).toBe(4200);

  await harness.navigateByUrl('/item');
  await harness.navigateByUrl('/list');
  TestBed.tick();
  expect(page.top).toBe(0);
});
