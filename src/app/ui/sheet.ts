import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  DOCUMENT,
  DestroyRef,
  Directive,
  type ElementRef,
  InjectionToken,
  Injector,
  TemplateRef,
  afterNextRender,
  booleanAttribute,
  computed,
  contentChild,
  effect,
  forwardRef,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { OPEN_SHEETS } from './sheet-registry-token.ts';
import { nextFocus } from './tab-cycle.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** What a title needs of the sheet around it, to name it. */
interface TitledSheet {
  readonly titleId: () => string;
  addTitle(): void;
}

export const VL_SHEET = new InjectionToken<TitledSheet>('sheet');

/** Marks the template of a sheet's body that exists only while the sheet is open. */
@Directive({ selector: 'ng-template[vlSheetContent]' })
export class SheetContent {
  readonly template = inject<TemplateRef<void>>(TemplateRef);
}

/**
 * The one modal dialog: it rises from the bottom edge of a phone and stands in the middle of a wider screen.
 * It only ever asks to be closed; its parent decides.
 */
@Component({
  selector: 'vl-sheet',
  imports: [NgTemplateOutlet, Tr],
  template: `
    @if (open()) {
      <!-- Focusable, so that a tap beside the panel doesn't take the keyboard away from the sheet. -->
      <div class="veil" tabindex="-1" (keydown)="onKeydown($event)">
        <div
          #panel
          class="panel sc"
          [class.is-steady]="steady()"
          role="dialog"
          aria-modal="true"
          tabindex="-1"
          [attr.aria-labelledby]="labelId()"
          [attr.aria-label]="labelId() ? null : ariaLabel() || null"
        >
          <span class="handle" aria-hidden="true"></span>
          <ng-container [ngTemplateOutlet]="lazy()?.template" />
          <ng-content />
          <button type="button" class="close" (click)="close()">{{ closeLabel() ?? ('Chiudi' | tr) }}</button>
        </div>
      </div>
    }
  `,
  styleUrl: './sheet.css',
  providers: [{ provide: VL_SHEET, useExisting: forwardRef(() => Sheet) }],
})
export class Sheet implements TitledSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly labelledBy = input<string>();
  readonly ariaLabel = input<string>();
  readonly closeLabel = input<string>();
  /** Full height, so that a field for searching stays under the finger while the list below it gets shorter. */
  readonly steady = input(false, { transform: booleanAttribute });
  readonly closed = output<void>();

  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  private readonly openSheets = inject(OPEN_SHEETS, { optional: true });

  protected readonly lazy = contentChild(SheetContent, { descendants: false });
  private readonly panel = viewChild<ElementRef<HTMLElement>>('panel');

  private readonly autoTitleId = uniqueId('sheet-title');
  private readonly titled = signal(false);
  readonly titleId = computed(() => this.labelledBy() || this.autoTitleId);
  protected readonly labelId = computed(() => (this.labelledBy() || this.titled() ? this.titleId() : null));

  private opener: HTMLElement | null = null;
  private release: (() => void) | undefined;
  private watcher: MutationObserver | undefined;

  constructor() {
    effect(() => {
      const open = this.open();
      untracked(() => (open ? this.onOpen() : this.onClose()));
    });
    inject(DestroyRef).onDestroy(() => this.leave());
  }

  close(): void {
    this.closed.emit();
  }

  addTitle(): void {
    this.titled.set(true);
  }

  protected onKeydown(event: KeyboardEvent): void {
    const panel = this.panel()?.nativeElement;
    if (event.key === 'Escape') {
      event.stopPropagation();
      this.close();
    } else if (event.key === 'Tab' && panel) {
      const target = nextFocus(panel, this.document.activeElement, event.shiftKey);
      if (!target) return;
      event.preventDefault();
      target.focus();
    }
  }

  private onOpen(): void {
    this.release ??= this.openSheets?.register(() => this.close());
    this.opener = this.focused();
    afterNextRender(
      () => {
        const panel = this.panel()?.nativeElement;
        if (!panel) return;
        // A sheet that opened out of another one goes back to where that one came from.
        if (!this.opener?.isConnected) this.opener = this.focused();
        panel.focus({ preventScroll: true });
        this.keepFocus(panel);
      },
      { injector: this.injector },
    );
  }

  private onClose(): void {
    this.leave();
    const opener = this.opener;
    this.opener = null;
    if (!opener?.isConnected) return;
    opener.focus({ preventScroll: true });
    // What the frame kept inert behind the sheet can take the focus only once that is drawn anew.
    afterNextRender(
      () => {
        if (!this.focused()) opener.focus({ preventScroll: true });
      },
      { injector: this.injector },
    );
  }

  private leave(): void {
    this.release?.();
    this.release = undefined;
    this.watcher?.disconnect();
    this.watcher = undefined;
  }

  /** Brings the focus back into the panel when the control that had it is gone. A sheet inside it goes first. */
  private keepFocus(panel: HTMLElement): void {
    this.watcher?.disconnect();
    this.watcher = new MutationObserver(() => {
      if (this.focused() || !panel.isConnected || panel.querySelector('[role="dialog"]')) return;
      panel.focus({ preventScroll: true });
    });
    this.watcher.observe(panel, { childList: true, subtree: true });
  }

  private focused(): HTMLElement | null {
    const element = this.document.activeElement as HTMLElement | null;
    return element === this.document.body ? null : element;
  }
}

/** The heading of a sheet, which also names it. */
@Component({
  selector: 'vl-sheet-title',
  template: '<h2 class="vl-title-sheet" [id]="id()"><ng-content /></h2>',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        margin-bottom: 10px;
        overflow-wrap: anywhere;
      }
    }
  `,
})
export class SheetTitle {
  readonly titleId = input<string>();

  private readonly sheet = inject(VL_SHEET, { optional: true });
  protected readonly id = computed(() => this.titleId() || this.sheet?.titleId() || null);

  constructor() {
    this.sheet?.addTitle();
  }
}
