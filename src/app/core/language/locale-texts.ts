import { inject, Injectable } from '@angular/core';
import type { BooksStatus, TimeWindow } from '../../../../contract/shared.ts';
import { zoneLabelIn } from '../../domain/catalog/figure-zones.ts';
import { styleLabelIn } from '../../domain/catalog/styles.ts';
import { translateKey } from '../../domain/dictionary/dictionary.ts';
import {
  budgetHintIn,
  formatAgoIn,
  formatBooksStatusIn,
  formatDateIn,
  formatDateRangeIn,
  formatDayMonthIn,
  formatMinutesIn,
  formatMoneyIn,
  formatMoneyRangeIn,
  formatRadiusIn,
  formatRelativeDayIn,
  formatTimeIn,
  sizeHintIn,
  slotWorkLabelIn,
  timingLabelIn,
  timingNoteIn,
  type SlotWork,
} from '../../domain/dictionary/locale-formats.ts';
import { DOT_SEPARATOR } from '../../domain/short-texts.ts';
import type { MessageParams } from '../../domain/translate.ts';
import { LocaleService } from './locale.ts';

type Day = Date | string;
type Slugs = readonly { readonly slug: string }[];

/**
 * Labels and formats (dates, prices, zones, styles) in the current language. Separate from `LocaleService`,
 * because it adds the dictionaries of all languages to the bundle.
 */
@Injectable({ providedIn: 'root' })
export class LocaleTexts {
  private readonly lang = inject(LocaleService).lang;

  readonly t = (key: string, params?: MessageParams) => translateKey(this.lang(), key, params);
  readonly zone = (slug: string) => zoneLabelIn(slug, this.lang());
  readonly style = (slug: string) => styleLabelIn(slug, this.lang());
  readonly zoneNames = (zones: Slugs) => zones.map(({ slug }) => this.zone(slug)).join(', ');
  readonly styleNames = (styles: Slugs) => styles.map(({ slug }) => this.style(slug)).join(DOT_SEPARATOR);
  readonly money = (cents: number) => formatMoneyIn(cents, this.lang());
  readonly moneyRange = (minCents: number, maxCents: number) =>
    formatMoneyRangeIn(minCents, maxCents, this.lang());
  readonly books = (status: BooksStatus, date?: Day | null) => formatBooksStatusIn(status, date, this.lang());
  readonly date = (date: Day) => formatDateIn(date, this.lang());
  readonly dayMonth = (date: Day) => formatDayMonthIn(date, this.lang());
  readonly range = (start: Day, end?: Day | null) => formatDateRangeIn(start, end, this.lang());
  readonly time = (date: Day) => formatTimeIn(date, this.lang());
  readonly minutes = (minutes: number) => formatMinutesIn(minutes, this.lang());
  readonly relDay = (date: Day) => formatRelativeDayIn(date, this.lang());
  readonly ago = (date: Day) => formatAgoIn(date, this.lang());
  readonly radius = (km: number) => formatRadiusIn(km, this.lang());
  readonly timeWindow = (window: TimeWindow) => timingLabelIn(window, this.lang());
  readonly timeWindowNote = (window: TimeWindow) => timingNoteIn(window, this.lang());
  readonly slotWork = (kind: SlotWork) => slotWorkLabelIn(kind, this.lang());
  readonly sizeHint = (cm: number) => sizeHintIn(cm, this.lang());
  readonly budgetHint = (minCents: number, maxCents?: number | null) =>
    budgetHintIn(minCents, maxCents, this.lang());
}
