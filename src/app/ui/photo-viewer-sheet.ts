import { Component, computed, input, model, output } from '@angular/core';
import { imageSrcset } from '../domain/pictures/image-sizes.ts';
import { translate } from '../domain/translate.ts';
import { Button } from './button.ts';
import { Sheet, SheetTitle } from './sheet.ts';
import { Tr } from './tr.ts';

/** Minimum horizontal distance of a swipe, in pixels. */
const SWIPE = 40;

/** Moves the position by `step` and wraps around at either end. Also accepts invalid positions. */
function wrappedPosition(position: number, step: number, count: number): number {
  if (count <= 0) return 0;
  const from = Number.isFinite(position) ? Math.trunc(position) : 0;
  return (((from + step) % count) + count) % count;
}

/** Shows images one at a time. Buttons, arrow keys and swipes move between them, and the first one follows the last. */
@Component({
  selector: 'vl-photo-viewer-sheet',
  imports: [Button, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <div class="head">
        <vl-sheet-title>{{ heading() }}</vl-sheet-title>
        @if (several()) {
          <span class="counter" aria-live="polite">{{
            '{n} di {total}' | tr: { n: shown() + 1, total: urls().length }
          }}</span>
        }
      </div>
      <div
        class="stage"
        role="group"
        [attr.aria-label]="heading()"
        [attr.tabindex]="several() ? 0 : null"
        (keydown.arrowLeft)="move(-1)"
        (keydown.arrowRight)="move(1)"
        (pointerdown)="swipeStart = $event.clientX"
        (pointerup)="endSwipe($event)"
        (pointercancel)="swipeStart = null"
      >
        @if (urls()[shown()]; as url) {
          <img
            decoding="async"
            draggable="false"
            sizes="(min-width: 600px) 560px, 100vw"
            [attr.srcset]="srcset(url)"
            [src]="url"
            [alt]="alt() || ('Foto {n}' | tr: { n: shown() + 1 })"
          />
        }
      </div>
      @if (several()) {
        <div class="moves">
          <button type="button" vl-button="secondary-s" grow (click)="move(-1)">
            ‹ {{ 'Precedente' | tr }}
          </button>
          <button type="button" vl-button="secondary-s" grow (click)="move(1)">
            {{ 'Successiva' | tr }} ›
          </button>
        </div>
      }
    </vl-sheet>
  `,
  styleUrl: './photo-viewer-sheet.css',
})
export class PhotoViewerSheet {
  readonly urls = input<readonly string[]>([]);
  readonly index = model(0);
  readonly title = input('');
  readonly alt = input('');
  readonly closed = output();

  protected readonly heading = computed(() => this.title() || translate('Foto'));
  protected readonly several = computed(() => this.urls().length > 1);
  protected readonly shown = computed(() => wrappedPosition(this.index(), 0, this.urls().length));
  protected readonly srcset = imageSrcset;
  protected swipeStart: number | null = null;

  protected move(step: 1 | -1): void {
    this.index.set(wrappedPosition(this.shown(), step, this.urls().length));
  }

  protected endSwipe(event: PointerEvent): void {
    if (this.swipeStart === null) return;
    const distance = event.clientX - this.swipeStart;
    this.swipeStart = null;
    if (Math.abs(distance) >= SWIPE) this.move(distance < 0 ? 1 : -1);
  }
}
