import { Component, booleanAttribute, input, output } from '@angular/core';
import { Photo } from './photo.ts';
import { Spinner } from './spinner.ts';
import { Tr } from './tr.ts';

/** A photo that is being uploaded, as a tile among those already stored. */
@Component({
  selector: 'vl-upload-tile',
  imports: [Photo, Spinner, Tr],
  template: `
    <vl-photo fallback="none" [src]="preview()" />
    @if (failed()) {
      <button type="button" class="over" [attr.aria-label]="retryName()" (click)="retry.emit()">
        <span>{{ 'Non è partita' | tr }}</span>
        <strong>{{ 'Riprova' | tr }}</strong>
      </button>
      <button
        type="button"
        class="vl-off"
        [attr.aria-label]="'Lascia perdere questa foto' | tr"
        (click)="discard.emit()"
      >
        ✕
      </button>
    } @else {
      <div class="over" role="status">
        <vl-spinner />
        <span class="visually-hidden">{{ 'Caricamento della foto' | tr }}</span>
      </div>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        position: relative;
        display: block;
        overflow: hidden;
        border-radius: var(--vl-round);
        aspect-ratio: 1;
      }
      vl-photo {
        opacity: 0.35;
      }
      :host(.is-failed) vl-photo {
        opacity: 0.2;
      }
      :host(.is-failed)::after {
        position: absolute;
        inset: 0;
        border: 1px solid var(--vl-danger-edge);
        border-radius: inherit;
        pointer-events: none;
        content: '';
      }
      .over {
        position: absolute;
        inset: 0;
        display: grid;
        gap: 3px;
        place-content: center;
        width: 100%;
        border-radius: inherit;
        color: var(--vl-cream);
        font-size: var(--vl-size-note);
        text-align: center;
      }
      .over:focus-visible {
        outline-offset: -3px;
      }
      vl-spinner {
        width: 22px;
        height: 22px;
      }
      strong {
        color: var(--vl-danger);
        font-weight: 600;
        text-decoration: underline;
        text-underline-offset: 3px;
      }
    }
  `,
  host: { '[class.is-failed]': 'failed()' },
})
export class UploadTile {
  /** Object URL of the local file. */
  readonly preview = input.required<string>();
  readonly failed = input(false, { transform: booleanAttribute });
  /** Accessible name of the retry button. */
  readonly retryName = input<string | null>(null);

  readonly retry = output();
  readonly discard = output();
}
