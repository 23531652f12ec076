import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { afterEach, expect, it, vi } from 'vitest';
import { ScrollService } from './scroll.ts';

afterEach(() => document.body.replaceChildren());

async function open(first: string, scrollTop: number) {
  TestBed.configureTestingModule({ providers: [provideRouter([{ path: '**', children: [] }])] });
  document.body.innerHTML = '<main><h2 id="come va"></h2></main>';
  const container = document.querySelector('main')!;
  const heading = document.querySelector('h2')!;
  heading.scrollIntoView = vi.fn();
  const scroll = TestBed.inject(ScrollService);
  const detach = scroll.attach(container);
  container.scrollTop = scrollTop;
  const router = TestBed.inject(Router);
  await router.navigateByUrl(first);
  return { container, heading, router, scroll, detach };
}

it('starts every page at the top, or at the section in the URL’s fragment', async () => {
  const { container, heading, router } = await open('/a', 0);
  container.scrollTop = 300;
  await router.navigateByUrl('/b');
  expect(container.scrollTop).toBe(0);
  expect(heading.scrollIntoView).not.toHaveBeenCalled();

  await router.navigateByUrl('/b#come%20va');
  await vi.waitFor(() =>
    expect(heading.scrollIntoView).toHaveBeenCalledWith({ block: 'start', behavior: 'auto' }),
  );
});

it('moves the focus to a new page, but not if only the query changes', async () => {
  const { container, router } = await open('/a', 0);
  container.tabIndex = -1;
  await router.navigateByUrl('/a?filter=x');
  expect(document.activeElement).toBe(document.body);
  await router.navigateByUrl('/b');
  expect(document.activeElement).toBe(container);
});

it('keeps the scroll position of a page scrolled before hydration', async () => {
  const { container } = await open('/a', 300);
  expect(container.scrollTop).toBe(300);
});

it('emits scroll events until the container is detached', async () => {
  const { container, scroll, detach } = await open('/a', 0);
  const heard = vi.fn();
  scroll.scroll$.subscribe(heard);
  container.dispatchEvent(new Event('scroll'));
  detach();
  container.dispatchEvent(new Event('scroll'));
  expect(heard.mock.calls).toEqual([[container]]);
  expect(scroll.container()).toBeNull();
});
