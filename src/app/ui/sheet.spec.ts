import { Component, signal } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { OPEN_SHEETS } from './sheet-registry-token.ts';
import { Sheet, SheetContent, SheetTitle } from './sheet.ts';

@Component({
  imports: [Sheet, SheetContent, SheetTitle],
  template: `
    <button id="opener" (click)="outer.set(true)">Apri</button>
    <vl-sheet [open]="outer()" (closed)="outer.set(false)">
      <ng-template vlSheetContent>
        <vl-sheet-title>Lista d’attesa</vl-sheet-title>
        <button role="radio" aria-checked="false" tabindex="-1">Non scelto</button>
        <input id="name" />
        @if (!sent()) {
          <button id="send">Invia</button>
        }
        <button id="more" (click)="inner.set(true)">Altro</button>
        <vl-sheet ariaLabel="Sicuro?" [open]="inner()" (closed)="inner.set(false)">
          @if (!sent()) {
            <button id="sure">Sì</button>
          }
        </vl-sheet>
      </ng-template>
    </vl-sheet>
  `,
})
class Page {
  readonly outer = signal(false);
  readonly inner = signal(false);
  readonly sent = signal(false);
}

describe('Sheet', () => {
  const registered: (() => void)[] = [];
  let fixture: ComponentFixture<Page>;
  let page: HTMLElement;

  const find = (selector: string) => {
    const element = page.querySelector<HTMLElement>(selector);
    if (!element) throw new Error(`${selector} is missing`);
    return element;
  };
  const dialogs = () => [...page.querySelectorAll('[role="dialog"]')];
  const press = async (key: string, shiftKey = false) => {
    const event = new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
    await fixture.whenStable();
    return event;
  };
  const openFrom = async (selector: string) => {
    find(selector).focus();
    find(selector).click();
    await fixture.whenStable();
  };

  beforeEach(async () => {
    registered.length = 0;
    const openSheets = {
      register: (close: () => void) => {
        registered.push(close);
        return () => void registered.splice(registered.indexOf(close), 1);
      },
    };
    TestBed.configureTestingModule({ providers: [{ provide: OPEN_SHEETS, useValue: openSheets }] });
    // Nothing has a box in the test's document; here everything counts as displayed.
    vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList);
    fixture = TestBed.createComponent(Page);
    page = fixture.nativeElement as HTMLElement;
    await fixture.whenStable();
  });

  it('exists only while it is open, named by its title and known to the application', async () => {
    expect(page.querySelector('#name')).toBeNull();

    await openFrom('#opener');
    const title = find('h2');
    expect(title.textContent).toBe('Lista d’attesa');
    expect(dialogs()[0].getAttribute('aria-labelledby')).toBe(title.id);
    expect(registered).toHaveLength(1);

    // The hardware back button and every navigation close it through the registry.
    registered[0]();
    await fixture.whenStable();
    expect(dialogs()).toHaveLength(0);
    expect(page.querySelector('#name')).toBeNull();
    expect(registered).toHaveLength(0);
  });

  it('takes the focus, keeps it inside and gives it back', async () => {
    await openFrom('#opener');
    const panel = dialogs()[0];
    const close = find('.close');
    expect(document.activeElement).toBe(panel);

    await press('Tab', true);
    expect(document.activeElement).toBe(close);
    await press('Tab');
    expect(document.activeElement).toBe(find('#name'));
    expect((await press('Tab')).defaultPrevented).toBe(false);
    await press('Tab', true);
    expect(document.activeElement).toBe(close);

    close.click();
    await fixture.whenStable();
    expect(document.activeElement).toBe(find('#opener'));
  });

  it.each([
    { openers: ['#opener'], control: '#send' },
    { openers: ['#opener', '#more'], control: '#sure' },
  ])('takes the focus back when $control had it and disappears', async ({ openers, control }) => {
    for (const opener of openers) await openFrom(opener);
    find(control).focus();
    fixture.componentInstance.sent.set(true);
    await fixture.whenStable();
    await vi.waitFor(() => expect(document.activeElement).toBe(dialogs().at(-1)));
  });

  it('closes only the innermost sheet on Escape, and not on a tap beside it', async () => {
    await openFrom('#opener');
    await openFrom('#more');
    expect(dialogs().map((dialog) => dialog.getAttribute('aria-label'))).toEqual([null, 'Sicuro?']);

    find('.veil .veil').click();
    await fixture.whenStable();
    expect(dialogs()).toHaveLength(2);

    await press('Escape');
    expect(dialogs()).toHaveLength(1);
    expect(document.activeElement).toBe(find('#more'));
    await press('Escape');
    expect(dialogs()).toHaveLength(0);
  });

  it('leaves the registry when its page goes away', async () => {
    await openFrom('#opener');
    fixture.destroy();
    expect(registered).toHaveLength(0);
  });
});
