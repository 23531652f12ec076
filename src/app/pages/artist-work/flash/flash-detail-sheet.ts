import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import type { Flash } from '../../../../../contract/discovery.ts';
import { flashStatusBadge } from '../../../domain/artists/badges.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import {
  type FlashAction,
  flashAction,
  flashHoldText,
  isFlashExpired,
} from '../../../domain/artists/flash-status.ts';
import { formatMoney } from '../../../domain/money.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { styleLabel } from '../../../domain/brief/stored-names.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { Photo } from '../../../ui/photo.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Sheet for one of the artist's flash designs, with buttons that change its status. */
@Component({
  selector: 'vl-lavori-flash-detail-sheet',
  imports: [BadgeLabel, Button, Callout, Photo, PhotoFrame, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      @let design = flash();
      <vl-sheet-title>{{ design.title }}</vl-sheet-title>
      <vl-photo-frame ratio="1" radius="12">
        <vl-photo
          eager
          fallback="banner"
          sizes="(min-width: 600px) 420px, 92vw"
          [src]="design.imageUrl"
          [fallbackSeed]="'mine' + design.title"
          [alt]="design.title"
        />
      </vl-photo-frame>
      <p class="state">
        <vl-badge [tone]="badge().tone" [size]="badge().size">{{ badge().label }}</vl-badge>
        {{ hold() }}
      </p>
      <p class="facts">{{ facts() }}</p>
      <div class="ways">
        @if (error(); as text) {
          <vl-callout alert layout="bar">{{ text }}</vl-callout>
        }
        @if (canReshelve()) {
          <button type="button" vl-button block [disabled]="busy()" (click)="reshelve.emit()">
            {{ 'Rimetti disponibile' | tr }}
          </button>
          <p class="vl-p-help">
            @if (design.status === 'RESERVED') {
              {{
                'La tenuta finisce e il flash torna sul muro: chi aveva chiesto di essere avvisato lo sa subito.'
                  | tr
              }}
            } @else {
              {{ 'Il flash torna sul muro come disponibile: chiunque può riservarlo di nuovo.' | tr }}
            }
          </p>
        }
        <button
          type="button"
          block
          [vl-button]="canReshelve() ? 'secondary' : 'primary'"
          [disabled]="busy()"
          (click)="verb.emit(next().action)"
        >
          {{ next().label }}
        </button>
      </div>
    </vl-sheet>
  `,
  styles: `
    /* Small enough that the whole photo and the buttons fit on the screen. */
    vl-photo-frame {
      width: min(100%, max(160px, 88dvh - 390px));
      margin: 14px auto 0;
    }
    .state {
      display: flex;
      gap: 8px;
      align-items: center;
      margin-top: 14px;
      color: var(--vl-amber);
      font-size: var(--vl-size-help);
    }
    .facts {
      margin-top: 8px;
      color: var(--vl-cream-soft);
      font-size: var(--vl-size-body);
    }
    .ways {
      display: grid;
      gap: 10px;
      margin-top: 18px;
    }
  `,
})
export class LavoriFlashDetailSheet {
  readonly flash = input.required<Flash>();
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);

  readonly reshelve = output();
  readonly verb = output<FlashAction>();
  readonly closed = output();

  private readonly status = computed(() => this.flash().status);
  private readonly expired = computed(() => isFlashExpired(this.flash()));
  protected readonly badge = computed(() => flashStatusBadge(this.status(), this.expired()));
  protected readonly next = computed(() => flashAction(this.status(), 'artist'));
  protected readonly canReshelve = computed(
    () => this.expired() || isOneOf(this.status(), 'RESERVED', 'SOLD'),
  );
  protected readonly hold = computed(() => flashHoldText(this.flash(), Date.now(), this.tz()));
  protected readonly facts = computed(() => flashFactsLine(this.flash()));
}

function flashFactsLine(flash: Flash): string {
  const { priceCents, placement, style } = flash;
  return joinParts(formatMoney(priceCents), flashSizeText(flash), placement, style && styleLabel(style));
}

/** "10–14 cm" */
function flashSizeText({ sizeCm, sizeMaxCm }: Flash): string {
  return sizeMaxCm && sizeMaxCm !== sizeCm ? `${sizeCm}–${sizeMaxCm} cm` : `${sizeCm} cm`;
}
