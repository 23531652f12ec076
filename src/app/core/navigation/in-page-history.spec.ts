import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { Location } from '@angular/common';
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { expect, it, vi } from 'vitest';
import { BackNavigationService } from './back-navigation.ts';
import { InPageHistory } from './in-page-history.ts';
import { SheetRegistry } from './sheet-registry.ts';
import { stepCount } from './step-count.ts';

it('closes a sheet and ends a selection before "back" leaves the page', async () => {
  TestBed.configureTestingModule({
    providers: [provideRouter(['list', 'page'].map((path) => ({ path, children: [] })))],
  });
  const router = TestBed.inject(Router);
  const location = TestBed.inject(Location);
  const sheets = TestBed.inject(SheetRegistry);
  router.initialNavigation();
  await router.navigateByUrl('/list');
  await router.navigateByUrl('/page');
  const selecting = signal(false);
  const mode = { isOn: selecting, end: () => selecting.set(false) };
  TestBed.runInInjectionContext(() => new InPageHistory({ mode }));
  const moves = vi.fn();
  location.subscribe(moves);
  const go = async (step: 'back' | 'forward') => {
    moves.mockClear();
    location[step]();
    await vi.waitFor(() => expect(moves).toHaveBeenCalled());
    await new Promise((done) => setTimeout(done, 20));
  };
  const open = ({ refuses = false } = {}) => {
    const close = sheets.register(() => refuses || close());
    TestBed.tick();
    return close;
  };

  selecting.set(true);
  TestBed.tick();
  open();
  await go('back');
  expect([sheets.isOpen(), selecting(), location.path()]).toEqual([false, true, '/page']);
  await go('back');
  expect([selecting(), location.path()]).toEqual([false, '/page']);
  await go('forward');
  expect(location.path()).toBe('/page');

  const close = open({ refuses: true });
  await go('back');
  await go('back');
  expect([sheets.isOpen(), location.path()]).toEqual([true, '/page']);
  close();
  await go('back');
  await vi.waitFor(() => expect(location.path()).toBe('/list'));
});

it('ends a selection when the back button of the app header is pressed', () => {
  TestBed.configureTestingModule({ providers: [provideRouter([])] });
  const back = TestBed.inject(BackNavigationService);
  const selecting = signal(true);
  const mode = { isOn: selecting, end: () => selecting.set(false) };
  TestBed.runInInjectionContext(() => new InPageHistory({ mode }));
  TestBed.tick();
  expect([back.back(), selecting()]).toEqual([true, false]);
  TestBed.tick();
  expect(back.back()).toBe(false);
});

it('keeps counting a page’s history entries when the page stores filters in its URL', async () => {
  TestBed.configureTestingModule({
    providers: [provideRouter(['list', 'page'].map((path) => ({ path, children: [] })))],
  });
  const router = TestBed.inject(Router);
  const sheets = TestBed.inject(SheetRegistry);
  router.initialNavigation();
  await router.navigateByUrl('/page');
  TestBed.runInInjectionContext(() => new InPageHistory());
  for (const style of ['a', 'b']) {
    const close = sheets.register(() => close());
    TestBed.tick();
    close();
    TestBed.tick();
    await router.navigateByUrl(`/page?style=${style}`, { replaceUrl: true });
  }
  expect(stepCount(TestBed.inject(Location))).toBe(2);
});

/**
 * Pages with sheets, but without `InPageHistory`. In the first two, sheets only set filters, which the page
 * keeps in its URL. The third only opens in the native app, where the back button closes sheets anyway. The
 * widget gallery (`/_ui`) isn't checked.
 */
const LEFT_BY_BACK = [
  'client-discovery/search/cerca-artista.ts',
  'directory/directory.ts',
  'website/app-home.ts',
];

it('InPageHistory is created by every page with sheets, except for those in LEFT_BY_BACK', () => {
  const app = join('src', 'app');
  const texts = new Map<string, string>();
  const textOf = (file: string) => {
    const text = texts.get(file) ?? readFileSync(file, 'utf8');
    texts.set(file, text);
    return text;
  };
  /** Returns the file and everything that it imports, directly or through other files. */
  const filesOf = (file: string) => {
    const files = new Set([file]);
    for (const each of files) {
      const imports = textOf(each).matchAll(/^(?:import (?!type )|} from )[^;]*?'(\.[^']+)';/gm);
      for (const [, path] of imports) files.add(join(each, '..', path));
    }
    return files;
  };
  const withoutHistory = readdirSync(join(app, 'pages'), { recursive: true, encoding: 'utf8' }).filter(
    (name) => {
      const file = join(app, 'pages', name);
      if (!name.endsWith('.ts') || !textOf(file).includes("selector: 'vl-page-")) return false;
      const files = filesOf(file);
      return (
        files.has(join(app, 'ui/sheet.ts')) && !files.has(join(app, 'core/navigation/in-page-history.ts'))
      );
    },
  );
  expect(withoutHistory.toSorted()).toEqual(LEFT_BY_BACK);
});
