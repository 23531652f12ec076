import type { WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { msg } from '../../../domain/translate.ts';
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

const WEEK_LABEL = msg('Giorni e orari di lavoro');

export function scheduleIntent(label: string, rules: Week): SaveIntent {
  return saveIntent('schedule', label, scheduleBody(rules), (settings) => withWeek(settings, rules));
}

export function checkHoursIntent(label: string, rules: Week, window: HoursWindow | null): CheckHoursIntent {
  const apply = (settings: ArtistSettings) => withWeek(settings, rules);
  return { type: 'check-hours', body: scheduleBody(rules), window, apply, label };
}

/** Once nothing stays outside, or the artist doesn't mind. */
export function confirmedScheduleSave({ label, body, apply }: CheckHoursIntent): SaveIntent {
  return saveIntent('schedule', label, body, apply);
}

/** Null when the hours sheet changed nothing. */
export function hoursSheetIntent({ availability }: ArtistSettings, rules: Week): CheckHoursIntent | null {
  return sameWeek(rules, weekRules(availability)) ? null : checkHoursIntent(WEEK_LABEL, rules, null);
}

export function dayIntent({ availability }: ArtistSettings, day: string, on: boolean): SettingsIntent | null {
  const weekday = ([1, 2, 3, 4, 5, 6, 7] as const).find((each) => String(each) === day);
  if (!weekday) return null;
  const week = weekRules(availability);
  const changed = withDayToggled(week, weekday, on, usualWindow(week, availability.window));
  return sameWeek(changed, week) ? null : scheduleIntent(WEEK_LABEL, changed);
}

/** Another opening or closing time of the usual day. */
export function usualHoursIntent(
  { availability }: ArtistSettings,
  label: string,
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
  return changed && !sameWeek(changed, week) ? checkHoursIntent(label, changed, window) : null;
}

export function copyHoursIntent({ availability }: ArtistSettings): SettingsIntent | null {
  const label = msg('Copia questi orari sugli altri giorni');
  const week = weekRules(availability);
  if (!week.length) return null;
  const copy = withUsualWindowCopied(week);
  return sameWeek(copy, week)
    ? scheduleIntent(label, copy)
    : checkHoursIntent(label, copy, usualWindow(week));
}
