import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import type { User } from '../../../../contract/auth.ts';
import { STORAGE_KEYS } from '../device/storage.ts';
import { AuthService } from '../session/auth.ts';
import type { FakeServer } from './fake-server.ts';

interface Visit {
  readonly inputs?: Record<string, string>;
  readonly user?: Partial<User>;
  readonly providers?: unknown[];
}

/**
 * Opens a page in a test, with this fake server, for `user` or for a visitor. Returns helpers for reading and
 * using it.
 */
export async function openPage<T>(
  page: Type<T>,
  server: FakeServer,
  { inputs = {}, user, providers = [] }: Visit = {},
) {
  if (user) localStorage.setItem(STORAGE_KEYS.greeted, '1');
  else localStorage.removeItem(STORAGE_KEYS.greeted);
  server.on('GET /auth/session', { user: user ?? null, refreshable: false });
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }]), providers],
  });
  await TestBed.inject(AuthService).restore();
  const fixture = TestBed.createComponent(page);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  const all = (selector: string) => [...element.querySelectorAll<HTMLElement>(selector)];
  const nameOf = (control: HTMLElement) => {
    const label = all(`#${control.getAttribute('aria-labelledby') ?? 'none'}`).at(0);
    return control.getAttribute('aria-label') ?? (label ?? control).textContent.trim();
  };
  const find = (name: string) => all('button, a').find((control) => nameOf(control).startsWith(name));
  const press = (name: string) => {
    const control = find(name);
    if (!control) throw new Error(`There is no "${name}"`);
    control.click();
  };
  return {
    all,
    find,
    text: () => element.textContent,
    textsOf: (selector: string) => all(selector).map(({ textContent }) => textContent.trim()),
    async tap(name: string): Promise<void> {
      press(name);
      await fixture.whenStable();
    },
    /** Like `tap`, but doesn't wait for pending requests. */
    async press(name: string): Promise<void> {
      press(name);
      await new Promise((drawn) => setTimeout(drawn));
    },
    async fill(placeholder: string, text: string): Promise<void> {
      const field = element.querySelector<HTMLInputElement>(`[placeholder="${placeholder}"]`);
      if (!field) throw new Error(`There is no field "${placeholder}"`);
      field.value = text;
      field.dispatchEvent(new Event('input', { bubbles: true }));
      await fixture.whenStable();
    },
    /** Submits the form, as the Enter key does. */
    async submit(): Promise<void> {
      element.querySelector('form')?.dispatchEvent(new Event('submit', { cancelable: true }));
      await fixture.whenStable();
    },
    /** Changes an input while the page stays open, as a new URL does. */
    async turn(name: string, value?: string): Promise<void> {
      fixture.componentRef.setInput(name, value);
      await new Promise((drawn) => setTimeout(drawn));
    },
    settle: () => fixture.whenStable(),
    leave: () => fixture.destroy(),
  };
}
