/** Intents: what a tap on a settings row, or in one of the sheets, asks the page to do. */
import type { CalendarLinkPatch, ScheduleBody, WorkingHoursRule } from '../../../../../contract/calendar.ts';
import type {
  ArtistAccountPatch,
  ArtistNotificationPatch,
  ArtistSettings,
  BookingSettingsPatch,
  BooksPatch,
  PaymentSettingsPatch,
  RequestSettingsPatch,
} from '../../../../../contract/settings.ts';
import { changedFields, withListChanges } from '../../../domain/changes.ts';
import type { LocaleCode } from '../../../domain/locales.ts';
import type { HoursWindow } from '../hours/week.ts';

/** Request bodies of the endpoints that save settings. */
interface SettingsBodies {
  readonly booking: BookingSettingsPatch;
  readonly payments: PaymentSettingsPatch;
  readonly requests: RequestSettingsPatch;
  readonly notifications: ArtistNotificationPatch;
  readonly account: ArtistAccountPatch;
  readonly books: BooksPatch;
  readonly schedule: ScheduleBody;
  readonly locale: { readonly locale: LocaleCode };
}
export type SettingsTarget = keyof SettingsBodies;

export type SettingsChange = (settings: ArtistSettings) => ArtistSettings;

interface SaveTo<Target extends SettingsTarget> {
  readonly type: 'save';
  readonly target: Target;
  readonly body: SettingsBodies[Target];
  /** Optimistic update, shown before the change is saved. */
  readonly apply: SettingsChange;
}
export type SaveIntent = { [Target in SettingsTarget]: SaveTo<Target> }[SettingsTarget];

/** New working hours, which are checked for appointments outside them before they are saved. */
export interface CheckHoursIntent {
  readonly type: 'check-hours';
  readonly body: ScheduleBody;
  /** The new usual hours, or null if only single days were changed. */
  readonly window: HoursWindow | null;
  readonly apply: SettingsChange;
}

export interface LinkIntent {
  readonly type: 'link';
  readonly body: CalendarLinkPatch;
}

/** A change that isn't sent to the server. */
interface LocalIntent {
  readonly type: 'local';
  readonly apply: SettingsChange;
}

export type SettingsSheetKind =
  | 'chip-add'
  | 'methods'
  | 'cancellation'
  | 'pay-link'
  | 'period'
  | 'window'
  | 'google'
  | 'feed'
  | 'date'
  | 'price'
  | 'paypal'
  | 'password'
  | 'logout-others'
  | 'delete'
  | 'hours';

export interface SheetIntent {
  readonly type: 'sheet';
  readonly sheet: SettingsSheetKind;
  /** Id of the row that opens the sheet. */
  readonly rowId: string;
  /** Id of the entry to edit, or the weekday. */
  readonly itemId?: string;
}

export interface ActionIntent {
  readonly type: 'do';
  readonly action: 'logout' | 'google-connect' | 'paypal-connect';
}

export type SettingsIntent =
  SaveIntent | CheckHoursIntent | LinkIntent | LocalIntent | SheetIntent | ActionIntent;

export function saveIntent<Target extends SettingsTarget>(
  target: Target,
  body: SettingsBodies[Target],
  apply: SettingsChange,
): SaveTo<Target> {
  return { type: 'save', target, body, apply };
}

export const sheetIntent = (sheet: SettingsSheetKind, rowId: string, itemId?: string): SheetIntent => ({
  type: 'sheet',
  sheet,
  rowId,
  ...(itemId !== undefined && { itemId }),
});

export const actionIntent = (action: ActionIntent['action']): ActionIntent => ({ type: 'do', action });

/** Returns a change that sets some fields in one part of the settings. */
export function patch<Part extends keyof ArtistSettings>(
  part: Part,
  fields: Partial<ArtistSettings[Part]>,
): SettingsChange {
  return (settings) => ({ ...settings, [part]: { ...(settings[part] as object), ...fields } });
}

/** Returns an intent that saves fields with the same names in the request as in the settings. */
export function saveFields<
  Target extends 'booking' | 'payments' | 'requests' | 'notifications' | 'account' | 'books',
>(target: Target, fields: SettingsBodies[Target] & Partial<ArtistSettings[Target]>) {
  return saveIntent(target, fields, patch(target, fields));
}

type List = readonly (string | WorkingHoursRule)[];
type Lists = Readonly<Record<string, List>>;

/**
 * Merges pending changes into one request per target, for when there is no time to send them one by one. The
 * result is the same whether or not earlier requests have arrived.
 */
export function mergeIntents(intents: readonly SaveIntent[]): SaveIntent[] {
  const targets = [...new Set(intents.map(({ target }) => target))];
  return targets.map((target) => {
    const steps = intents.filter((intent) => intent.target === target);
    const newest = Object.assign({}, ...steps.map(({ body }) => body)) as Lists;
    const names = [...new Set(steps.flatMap((step) => Object.keys(listsBefore(step))))];
    const before = names.map((name) => {
      const changed = steps.flatMap((step) =>
        changedItems(listsBefore(step)[name], (step.body as Lists)[name]),
      );
      return [name, unlike(newest[name], changed)] as const;
    });
    const from = target === 'schedule' ? before[0][1] : Object.fromEntries(before);
    return { ...steps[0], body: { ...newest, ...(names.length && { from }) } } as SaveIntent;
  });
}

/** Returns the previous state of the lists that a change affects, by field name. */
function listsBefore({ target, body }: SaveIntent): Lists {
  if (target === 'schedule') return { rules: body.from ?? [] };
  return 'from' in body && body.from ? (body.from as Lists) : {};
}

function changedItems(before: List = [], after: List = []): List {
  const isIn = (list: List, item: List[number]) =>
    list.some((other) => JSON.stringify(other) === JSON.stringify(item));
  return [...before.filter((item) => !isIn(after, item)), ...after.filter((item) => !isIn(before, item))];
}

/**
 * Returns what to send as the previous state of `list`. It differs from `list` in every changed item, because
 * the server applies only the differences.
 */
function unlike(list: List, changed: List): List {
  const idOf = (item: List[number]) => (typeof item === 'string' ? item : item.weekday);
  const others = new Map(changed.map((item) => [idOf(item), item]));
  const isLeft = new Set(list.map(idOf));
  return [
    ...list.filter((item) => !others.has(idOf(item))),
    ...[...others].filter(([id]) => !isLeft.has(id)).map(([, item]) => item),
  ];
}

interface SettingsLists {
  readonly payments: 'methods';
  readonly requests: 'lookingFor' | 'notAccepting';
  readonly notifications: 'off' | 'smartRulesOff';
}

/**
 * Returns an intent that sends a list with its previous state, so that changes made elsewhere in the meantime
 * are kept.
 */
export function saveList<Target extends keyof SettingsLists>(
  target: Target,
  key: SettingsLists[Target],
  before: readonly string[],
  after: readonly string[],
) {
  const body = changedFields({ [key]: before }, { [key]: after }) as SettingsBodies[Target];
  return saveIntent(target, body, (settings) => {
    const lists = settings[target] as unknown as Readonly<Record<string, readonly string[]>>;
    return patch(target, { [key]: withListChanges(lists[key], before, after) } as object)(settings);
  });
}
