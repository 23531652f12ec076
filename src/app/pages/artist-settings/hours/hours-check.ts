import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { forkJoin } from 'rxjs';
import type { ScheduleBody, ScheduleCheck } from '../../../../../contract/calendar.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { errorText } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { sameWeek } from '../../../domain/dates/week-hours.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import type { CheckHoursIntent, SettingsIntent } from '../settings/intents.ts';
import { CHECK_CONNECTION, SettingsDesk, type SettingsOrigin } from '../settings/settings-desk.ts';
import { outsideLead, outsideRows, type OutsideAppointmentRow } from './outside-appointments.ts';
import { checkHoursIntent, confirmedScheduleSave } from './week-intents.ts';
import { usualWindow, weekRules } from './week.ts';

/** New working hours with appointments outside them, until the artist confirms or discards the change. */
interface Outside {
  readonly intent: CheckHoursIntent;
  readonly origin: SettingsOrigin;
  readonly lead: string;
  readonly rows: readonly OutsideAppointmentRow[];
}

/** The settings row with the working days. */
const WEEK: SettingsOrigin = { group: 'disponibilita', rowId: 'days' };
const notChecked = () => translate('Non ho controllato gli orari.');

/** Saves new working hours, after asking the server which appointments would fall outside them. */
@Injectable()
export class HoursCheck {
  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly store = inject(ArtistSettingsStore);

  readonly orari = signal<Outside | null>(null);
  /** True while hours that were changed in a settings row are being checked. */
  readonly checking = signal(false);
  /** The open hours sheet and the day that it focuses first. Null while it is closed. */
  readonly hoursSheet = signal<{ readonly focusDay: number | null } | null>(null);
  /** State of the request sent by the hours sheet. */
  readonly sending = new Mutation(this.hoursSheet);

  readonly week = computed(() => {
    const settings = this.desk.settings();
    return settings ? weekRules(settings.availability) : [];
  });
  readonly usualDay = computed(() =>
    usualWindow(this.week(), this.desk.settings()?.availability.window ?? null),
  );

  openSheet(day: string | undefined): void {
    this.sending.clearError();
    this.hoursSheet.set({ focusDay: day === undefined ? null : Number(day) });
  }

  /**
   * Checks new hours, then saves them or asks for confirmation. The week may change during the check, so
   * `readIntent` is called again afterwards. If its result differs, the check is repeated.
   */
  checkHours(readIntent: () => SettingsIntent | null, origin: SettingsOrigin): void {
    const intent = readIntent();
    if (intent?.type !== 'check-hours') return;
    this.checking.set(true);
    this.desk.error.set(null);
    forkJoin([this.api.checkSchedule(intent.body), this.store.refresh()]).subscribe({
      next: ([{ outside }]) => {
        this.checking.set(false);
        const now = readIntent();
        const isSame = now?.type === 'check-hours' && sameWeek(now.body.rules, intent.body.rules);
        if (isSame) this.decide(intent, origin, outside);
        else this.checkHours(readIntent, origin);
      },
      error: (error: unknown) => {
        this.checking.set(false);
        this.desk.tellElsewhere(error, origin);
        this.desk.complain(error, {
          origin,
          intro: notChecked,
          retry: () => this.checkHours(readIntent, origin),
        });
      },
    });
  }

  onHoursSave({ from, rules }: Required<ScheduleBody>): void {
    if (this.sending.busy()) return;
    const intent = checkHoursIntent(from, rules, null);
    this.sending.send(this.api.checkSchedule(intent.body), {
      task: msg('salvare i tuoi orari'),
      fallback: CHECK_CONNECTION,
      failed: (error) => () => `${notChecked()} ${errorText(error, translate(CHECK_CONNECTION))}`,
      stored: ({ outside }) => {
        this.hoursSheet.set(null);
        this.decide(intent, WEEK, outside);
      },
    });
  }

  confirmHours(): void {
    const pending = this.orari();
    this.orari.set(null);
    if (pending) this.desk.run(confirmedScheduleSave(pending.intent), pending.origin);
  }

  private decide(intent: CheckHoursIntent, origin: SettingsOrigin, outside: ScheduleCheck['outside']): void {
    if (!outside.length) {
      this.desk.run(confirmedScheduleSave(intent), origin);
      return;
    }
    if (this.globalErrors.isLeft(this.life)) {
      const text = () => translate('I nuovi orari non sono salvati: lasciano fuori degli appuntamenti.');
      this.globalErrors.show(text, `/artista/impostazioni/${origin.group}`);
      return;
    }
    const lead = outsideLead(outside.length, intent.window);
    this.orari.set({ intent, origin, lead, rows: outsideRows(outside, this.desk.tz()) });
  }
}
