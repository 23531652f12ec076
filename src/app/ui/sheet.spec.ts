import { Component, signal } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it } from 'vitest';
import { OPEN_SHEETS } from './sheet-registry-token.ts';
import { Sheet, SheetTitle } from './sheet.ts';

@Component({
  imports: [Sheet, SheetTitle],
  template: `
    <button id="opener" (click)="outer.set(true)">Apri</button>
    @if (outer()) {
      <vl-sheet (closed)="outer.set(staysOpen())">
        <vl-sheet-title>Lista d’attesa</vl-sheet-title>
        <input id="photo" type="file" />
        <button id="more" (click)="inner.set(true)">Altro</button>
        @if (inner()) {
          <vl-sheet ariaLabel="Sicuro?" (closed)="inner.set(false)">
            <button id="sure">Sì</button>
          </vl-sheet>
        }
      </vl-sheet>
    }
    <p id="after">Due persone aspettano.</p>
  `,
})
class Page {
  readonly outer = signal(false);
  readonly inner = signal(false);
  /** Whether the parent keeps the sheet open when it asks to be closed. */
  readonly staysOpen = signal(false);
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
  const dialogs = () => [...page.querySelectorAll('dialog')];
  const send = async (target: Element | null | undefined, event: Event) => {
    target?.dispatchEvent(event);
    await fixture.whenStable();
  };
  const escape = () =>
    send(document.activeElement, new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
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
    fixture = TestBed.createComponent(Page);
    page = fixture.nativeElement as HTMLElement;
    document.body.appendChild(document.createElement('main')).append(page);
    await fixture.whenStable();
  });

  it('is a modal dialog, labelled by its title and registered with the app', async () => {
    await openFrom('#opener');
    const title = find('h2');
    expect(title.textContent).toBe('Lista d’attesa');
    expect(dialogs()[0].getAttribute('aria-labelledby')).toBe(title.id);
    expect(dialogs()[0].open).toBe(true);
    expect(registered).toHaveLength(1);

    // The hardware back button and navigation use this registry to close the sheet.
    registered[0]();
    await fixture.whenStable();
    expect(dialogs()).toHaveLength(0);
    expect(registered).toHaveLength(0);
  });

  it('takes the focus, and returns it when it closes', async () => {
    await openFrom('#opener');
    expect(document.activeElement).toBe(dialogs()[0]);
    find('.close').click();
    await fixture.whenStable();
    expect(document.activeElement).toBe(find('#opener'));
  });

  it('focuses the next element if the button that opened it has been removed', async () => {
    await openFrom('#opener');
    find('#opener').remove();
    find('.close').click();
    await fixture.whenStable();
    expect(document.activeElement).toBe(find('#after'));
  });

  it('closes only the innermost sheet on Escape', async () => {
    await openFrom('#opener');
    await openFrom('#more');
    expect(dialogs().map((dialog) => dialog.getAttribute('aria-label'))).toEqual([null, 'Sicuro?']);

    await escape();
    expect(dialogs()).toHaveLength(1);
    expect(document.activeElement).toBe(find('#more'));
    await escape();
    expect(dialogs()).toHaveLength(0);
  });

  it('stays open when a file chooser in it is cancelled', async () => {
    await openFrom('#opener');
    await send(find('#photo'), new Event('cancel', { bubbles: true }));
    expect(dialogs()).toHaveLength(1);
    await send(dialogs()[0], new Event('cancel', { cancelable: true }));
    expect(dialogs()).toHaveLength(0);
  });

  it.each([true, false])(
    'is reopened after the browser closes it, if the parent keeps it: %s',
    async (stays) => {
      await openFrom('#opener');
      fixture.componentInstance.staysOpen.set(stays);
      dialogs()[0].close();
      await send(dialogs()[0], new Event('close'));
      expect(dialogs().map(({ open }) => open)).toEqual(stays ? [true] : []);
    },
  );

  it('is removed from the registry when its page is destroyed', async () => {
    await openFrom('#opener');
    fixture.destroy();
    expect(registered).toHaveLength(0);
  });
});
