import type { WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { WEEKDAYS } from '../../../domain/dates/day-keys.ts';
import { mergeWeekChanges, sameWeek } from '../../../domain/dates/week-hours.ts';
import {
  saveIntent,
  type CheckHoursIntent,
  type SaveIntent,
  type SettingsIntent,
} from '../settings/intents.ts';
import {
  scheduleBody,
  usualWindow,
  weekRules,
  withDayToggled,
  withUsualWindowChanged,
  withUsualWindowCopied,
  withWeek,
  type HoursWindow,
} from './week.ts';

type Week = readonly WorkingHoursRule[];

/**
 * Returns an intent that saves only the differences between the two weeks, so that changes made elsewhere in
 * the meantime are kept.
 */
export function scheduleIntent(before: Week, after: Week): SaveIntent {
  return saveIntent('schedule', scheduleBody(after, before), applyWeek(before, after));
}

export function checkHoursIntent(before: Week, after: Week, window: HoursWindow | null): CheckHoursIntent {
  return {
    type: 'check-hours',
    body: scheduleBody(after, before),
    window,
    apply: applyWeek(before, after),
  };
}

const applyWeek = (before: Week, after: Week) => (settings: ArtistSettings) =>
  withWeek(settings, mergeWeekChanges(weekRules(settings.availability), before, after));

/**
 * Returns the intent that saves the checked hours. Use it once no appointments fall outside them, or the
 * artist has confirmed anyway.
 */
export function confirmedScheduleSave({ body, apply }: CheckHoursIntent): SaveIntent {
  return saveIntent('schedule', body, apply);
}

export function dayIntent({ availability }: ArtistSettings, day: string, on: boolean): SettingsIntent | null {
  const weekday = WEEKDAYS.find((each) => String(each) === day);
  if (!weekday) return null;
  const week = weekRules(availability);
  const changed = withDayToggled(week, weekday, on, usualWindow(week, availability.window));
  return sameWeek(changed, week) ? null : scheduleIntent(week, changed);
}

/** Returns an intent that changes the opening or closing time of all days with the usual hours. */
export function usualHoursIntent(
  { availability }: ArtistSettings,
  change: Partial<HoursWindow>,
): SettingsIntent | null {
  const week = weekRules(availability);
  const usual = usualWindow(week, availability.window);
  const window = { ...usual, ...change };
  if (!(window.endMin > window.startMin)) return null;
  if (!week.length) {
    // There are no working days yet, so nothing to save. The next day that is switched on gets these hours.
    const isSame = window.startMin === usual.startMin && window.endMin === usual.endMin;
    if (isSame) return null;
    const apply = (settings: ArtistSettings) => ({
      ...settings,
      availability: { ...settings.availability, window },
    });
    return { type: 'local', apply };
  }
  const changed = withUsualWindowChanged(week, change);
  return changed && !sameWeek(changed, week) ? checkHoursIntent(week, changed, window) : null;
}

export function copyHoursIntent({ availability }: ArtistSettings): SettingsIntent | null {
  const week = weekRules(availability);
  if (!week.length) return null;
  const copy = withUsualWindowCopied(week);
  return sameWeek(copy, week) ? scheduleIntent(week, copy) : checkHoursIntent(week, copy, usualWindow(week));
}
