import type { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import type { FakeServer } from '../../core/testing/fake-server.ts';

/** Renders a page with a fake server, and returns helpers for using it like a visitor. */
export async function openPage<T>(page: Type<T>, server: FakeServer, inputs: Record<string, string> = {}) {
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([{ path: '**', children: [] }])],
  });
  const fixture = TestBed.createComponent(page);
  for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  const textOf = (selector: string) => element.querySelector(selector)?.textContent?.trim() ?? null;
  return {
    textOf,
    /** The visible error, with the ids of the invalid field and of the focused one. */
    problem: () => ({
      text: textOf('[role=alert]'),
      field: element.querySelector('[aria-invalid]')?.id ?? null,
      focus: element.contains(document.activeElement) ? document.activeElement?.id : null,
    }),
    async submit(fields: Record<string, string>): Promise<void> {
      for (const [id, text] of Object.entries(fields)) {
        const field = element.querySelector<HTMLInputElement>(`#${id}`);
        if (!field) throw new Error(`The page has no field "${id}"`);
        field.value = text;
        field.dispatchEvent(new Event('input', { bubbles: true }));
      }
      element.querySelector('form')?.dispatchEvent(new Event('submit'));
      await fixture.whenStable();
    },
    async press(label: string): Promise<void> {
      const buttons = [...element.querySelectorAll<HTMLElement>('a, button')];
      buttons.find((button) => button.textContent?.trim() === label)?.click();
      await fixture.whenStable();
    },
    settle: () => fixture.whenStable(),
  };
}
