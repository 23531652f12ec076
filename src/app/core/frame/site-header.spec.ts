import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { expect, it, vi } from 'vitest';
import { ScrollService } from '../navigation/scroll.ts';
import { fakeVisit } from '../testing/fake-visit.ts';
import { SiteHeader } from './site-header.ts';

async function open(url: string, inputs: Record<string, unknown>) {
  TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
  const fixture = TestBed.createComponent(SiteHeader);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await TestBed.inject(Router).navigateByUrl(url);
  await fixture.whenStable();
  const links = [...fixture.nativeElement.querySelectorAll('a')] as HTMLAnchorElement[];
  return { links, addresses: links.map((link) => link.getAttribute('href')) };
}

it('scrolls to the sections of the home page instead of opening other pages', async () => {
  const { links, addresses } = await open('/demo', { home: true, cta: { label: 'Vai', anchor: 'modulo' } });
  expect(addresses).toEqual([
    '/',
    '/demo#artisti',
    '/demo#come',
    '/demo#per-artisti',
    '/accedi',
    '/demo#modulo',
  ]);

  const scroll = TestBed.inject(ScrollService);
  const toTop = vi.spyOn(scroll, 'scrollToTop').mockReturnValue();
  const toSection = vi.spyOn(scroll, 'scrollToId').mockReturnValue();
  const press = (link: HTMLElement, keys: MouseEventInit = {}) => {
    let isTaken = false;
    const last = (event: Event) => {
      isTaken = event.defaultPrevented;
      // Keep the browser from opening a link that the app hasn't handled.
      event.preventDefault();
    };
    document.addEventListener('click', last, { once: true });
    link.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, ...keys }));
    return isTaken;
  };
  expect([press(links[0]), press(links[1]), press(links[5])]).toEqual([true, true, true]);
  expect(press(links[1], { ctrlKey: true })).toBe(false);
  expect(toTop).toHaveBeenCalledTimes(1);
  expect(toSection.mock.calls).toEqual([
    ['artisti', true],
    ['modulo', true],
  ]);
});

it('links to separate pages everywhere except on the home page', async () => {
  const { links, addresses } = await open('/artisti', { current: 'artisti' });
  expect(addresses).toEqual([
    '/',
    '/artisti',
    '/demo#come',
    '/per-artisti',
    '/accedi',
    '/app/progetti/brief',
  ]);
  expect(links.filter((link) => link.hasAttribute('aria-current'))).toEqual([links[1]]);
});
