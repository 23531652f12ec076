import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { afterEach, expect, it, vi } from 'vitest';
import { ScrollService } from './scroll.ts';
import { SheetRegistry } from './sheet-registry.ts';
import { URL_SYNC_NAVIGATION } from './url-sync.ts';

afterEach(() => document.body.replaceChildren());

it('neither scrolls the page nor closes its sheets when the page only updates its URL', async () => {
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', children: [] }])] });
  const router = TestBed.inject(Router);
  const close = vi.fn();
  const container = document.body.appendChild(document.createElement('main'));
  TestBed.inject(ScrollService).attach(container);
  const sheets = TestBed.inject(SheetRegistry);
  await router.navigateByUrl('/page');
  container.scrollTop = 300;
  sheets.register(close);

  await router.navigateByUrl('/page?giorno=2026-05-11', { info: URL_SYNC_NAVIGATION });
  expect([container.scrollTop, close.mock.calls.length]).toEqual([300, 0]);
  await router.navigateByUrl('/page');
  expect([container.scrollTop, close.mock.calls.length]).toEqual([0, 1]);
});
