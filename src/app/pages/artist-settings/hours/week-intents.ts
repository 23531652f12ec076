import type { WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { sameWeek } from '../../../domain/week-hours.ts';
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

export function scheduleIntent(rules: Week): SaveIntent {
  return saveIntent('schedule', scheduleBody(rules), (settings) => withWeek(settings, rules));
}

export function checkHoursIntent(rules: Week, window: HoursWindow | null): CheckHoursIntent {
  const apply = (settings: ArtistSettings) => withWeek(settings, rules);
  return { type: 'check-hours', body: scheduleBody(rules), window, apply };
}

/** Once nothing stays outside, or the artist doesn't mind. */
export function confirmedScheduleSave({ body, apply }: CheckHoursIntent): SaveIntent {
  return saveIntent('schedule', body, apply);
}

/** Null when the hours sheet changed nothing. */
export function hoursSheetIntent({ availability }: ArtistSettings, rules: Week): CheckHoursIntent | null {
  return sameWeek(rules, weekRules(availability)) ? null : checkHoursIntent(rules, null);
}

export function dayIntent({ availability }: ArtistSettings, day: string, on: boolean): SettingsIntent | null {
  const weekday = ([1, 2, 3, 4, 5, 6, 7] as const).find((each) => String(each) === day);
  if (!weekday) return null;
  const week = weekRules(availability);
  const changed = withDayToggled(week, weekday, on, usualWindow(week, availability.window));
  return sameWeek(changed, week) ? null : scheduleIntent(changed);
}

/** Another opening or closing time of the usual day. */
export function usualHoursIntent(
  { availability }: ArtistSettings,
  change: Partial<HoursWindow>,
): SettingsIntent | null {
  const week = weekRules(availability);
  const usual = usualWindow(week, availability.window);
  const window = { ...usual, ...change };
  if (!(window.endMin > window.startMin)) return null;
  if (!week.length) {
    // Nothing to save yet: they become the hours of the next day that is switched on.
    const isSame = window.startMin === usual.startMin && window.endMin === usual.endMin;
    if (isSame) return null;
    const apply = (settings: ArtistSettings) => ({
      ...settings,
      availability: { ...settings.availability, window },
    });
    return { type: 'local', apply };
  }
  const changed = withUsualWindowChanged(week, change);
  return changed && !sameWeek(changed, week) ? checkHoursIntent(changed, window) : null;
}

export function copyHoursIntent({ availability }: ArtistSettings): SettingsIntent | null {
  const week = weekRules(availability);
  if (!week.length) return null;
  const copy = withUsualWindowCopied(week);
  return sameWeek(copy, week) ? scheduleIntent(copy) : checkHoursIntent(copy, usualWindow(week));
}
