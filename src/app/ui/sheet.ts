import {
  Component,
  DOCUMENT,
  DestroyRef,
  type ElementRef,
  InjectionToken,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  forwardRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { FocusAnchor } from './focus-restoration.ts';
import { OPEN_SHEETS } from './sheet-registry-token.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** Interface through which a title labels its sheet. */
interface TitledSheet {
  readonly titleId: () => string;
  addTitle(): void;
}

export const VL_SHEET = new InjectionToken<TitledSheet>('sheet');

/**
 * The app's only modal dialog. It rises from the bottom on phones, and is centred on wider screens. A sheet is open for
 * as long as it exists. When the user wants to close it, it emits `closed`, and the parent decides.
 */
@Component({
  selector: 'vl-sheet',
  imports: [Tr],
  template: `
    <dialog
      #panel
      class="panel sc"
      tabindex="-1"
      [class.is-steady]="steady()"
      [attr.aria-labelledby]="labelId()"
      [attr.aria-label]="labelId() ? null : ariaLabel() || null"
      (keydown.escape)="ask($event)"
      (cancel)="ask($event)"
      (close)="askAgain()"
    >
      <span class="handle" aria-hidden="true"></span>
      <ng-content />
      <button type="button" class="close" (click)="close()">{{ closeLabel() ?? ('Chiudi' | tr) }}</button>
    </dialog>
  `,
  styleUrl: './sheet.css',
  providers: [{ provide: VL_SHEET, useExisting: forwardRef(() => Sheet) }],
})
export class Sheet implements TitledSheet {
  readonly labelledBy = input<string>();
  readonly ariaLabel = input<string>();
  readonly closeLabel = input<string>();
  /** Keeps the sheet at full height, so that a search field doesn't move when the list below it gets shorter. */
  readonly steady = input(false, { transform: booleanAttribute });
  readonly closed = output<void>();

  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  private readonly openSheets = inject(OPEN_SHEETS, { optional: true });

  private readonly panel = viewChild.required<ElementRef<HTMLDialogElement>>('panel');

  private readonly autoTitleId = uniqueId('sheet-title');
  private readonly titled = signal(false);
  readonly titleId = computed(() => this.labelledBy() || this.autoTitleId);
  protected readonly labelId = computed(() => (this.labelledBy() || this.titled() ? this.titleId() : null));

  private opener: FocusAnchor | null = null;
  private release: (() => void) | undefined;

  constructor() {
    afterNextRender(() => this.enter(this.panel().nativeElement));
    inject(DestroyRef).onDestroy(() => this.leave());
  }

  close(): void {
    this.closed.emit();
  }

  addTitle(): void {
    this.titled.set(true);
  }

  /**
   * Handles Escape and the back gesture of some phones. Ignores the `cancel` event that bubbles up from a dismissed
   * file chooser.
   */
  protected ask(event: Event): void {
    if (event.type === 'cancel' && event.target !== event.currentTarget) return;
    event.preventDefault();
    event.stopPropagation();
    this.close();
  }

  /**
   * Browsers only let a page prevent closing once between two interactions. After that they close the dialog
   * themselves, so it is reopened if the parent keeps it.
   */
  protected askAgain(): void {
    const panel = this.panel().nativeElement;
    if (panel.open) return;
    this.close();
    afterNextRender(() => panel.isConnected && panel.showModal(), { injector: this.injector });
  }

  private enter(panel: HTMLDialogElement): void {
    this.release = this.openSheets?.register(() => this.close());
    const { activeElement, body } = this.document;
    if (activeElement instanceof HTMLElement && activeElement !== body)
      this.opener = new FocusAnchor(activeElement);
    // Keeps the browser from focusing the first field, which would show an error as soon as it lost the focus.
    panel.inert = true;
    panel.showModal();
    panel.inert = false;
    panel.focus({ preventScroll: true });
  }

  private leave(): void {
    this.release?.();
    this.panel().nativeElement.close();
    this.opener?.focus();
  }
}

/** The heading of a sheet, which also labels the sheet. */
@Component({
  selector: 'vl-sheet-title',
  template: '<h2 class="vl-title-sheet" [id]="id()"><ng-content /></h2>',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        min-width: 0;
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
