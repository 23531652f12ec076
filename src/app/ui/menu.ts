import { Component, ElementRef, booleanAttribute, inject, input } from '@angular/core';

/** The list of actions in a sheet. */
@Component({
  selector: 'vl-menu',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex-direction: column;
        gap: 2px;
        overflow: hidden;
        margin-top: 12px;
        border-radius: var(--vl-round);
        background: var(--vl-surface);
      }
    }
  `,
  host: { role: 'menu' },
})
export class Menu {}

@Component({
  selector: 'button[vl-menu-item], a[vl-menu-item]',
  template: '<ng-content />',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        width: 100%;
        min-height: 50px;
        padding: 15px 16px;
        border-bottom: 1px solid var(--vl-line-faint);
        color: var(--vl-cream);
        font-size: var(--vl-size-row);
        font-weight: 500;
        line-height: 1.35;
        overflow-wrap: anywhere;
        text-align: start;
      }
      :host(:last-child) {
        border-bottom: 0;
      }
      :host(:focus-visible) {
        outline-offset: -4px;
      }
      :host(.is-danger) {
        color: var(--vl-danger);
      }
    }
  `,
  host: {
    class: 'vl-lit',
    role: 'menuitem',
    '[attr.type]': "isButton ? 'button' : null",
    '[class.is-danger]': 'danger()',
  },
})
export class MenuItem {
  readonly danger = input(false, { transform: booleanAttribute });

  protected readonly isButton = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.localName !== 'a';
}
