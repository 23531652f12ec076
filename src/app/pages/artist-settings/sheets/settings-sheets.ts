import { Component, inject } from '@angular/core';
import { Sheet } from '../../../ui/sheet.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { DeleteSheet, OtherDevicesSheet, PasswordSheet, PaypalSheet } from './account-sheets.ts';
import { ChipsSheet } from './chips-sheet.ts';
import { DateSheet } from './date-sheet.ts';
import { FeedSheet } from './feed-sheet.ts';
import { GoogleCalendarSheet } from './google-calendar-sheet.ts';
import { MethodsSheet } from './methods-sheet.ts';
import { NoticeSheet } from './notice-sheet.ts';
import { PayLinkSheet } from './pay-link-sheet.ts';
import { PriceSheet } from './price-sheet.ts';
import { TimeOffSheet } from './time-off-sheet.ts';
import { WindowSheet } from './window-sheet.ts';

/** The sheet of the settings page. Its content depends on the row that opened it. */
@Component({
  selector: 'vl-impostazioni-sheets',
  imports: [
    ChipsSheet,
    DateSheet,
    DeleteSheet,
    FeedSheet,
    GoogleCalendarSheet,
    MethodsSheet,
    NoticeSheet,
    OtherDevicesSheet,
    PasswordSheet,
    PayLinkSheet,
    PaypalSheet,
    TimeOffSheet,
    PriceSheet,
    Sheet,
    WindowSheet,
  ],
  template: `
    @if (desk.sheet(); as sheet) {
      @if (desk.settings(); as settings) {
        <vl-sheet (closed)="desk.closeSheet()">
          @switch (sheet.sheet) {
            @case ('chip-add') {
              <vl-settings-chips
                [settings]="settings"
                [field]="sheet.rowId === 'notAccepting' ? 'notAccepting' : 'lookingFor'"
              />
            }
            @case ('methods') {
              <vl-settings-methods [settings]="settings" />
            }
            @case ('cancellation') {
              <vl-settings-notice [settings]="settings" />
            }
            @case ('pay-link') {
              <vl-settings-pay-link [settings]="settings" />
            }
            @case ('date') {
              <vl-settings-date
                [settings]="settings"
                [row]="sheet.rowId === 'nextOpening' ? 'nextOpening' : 'until'"
              />
            }
            @case ('price') {
              <vl-settings-price [settings]="settings" />
            }
            @case ('period') {
              <vl-settings-time-off [settings]="settings" [itemId]="sheet.itemId" />
            }
            @case ('window') {
              <vl-settings-window
                [settings]="settings"
                [isConvention]="sheet.rowId === 'conventions'"
                [itemId]="sheet.itemId"
              />
            }
            @case ('google') {
              @if (desk.google(); as link) {
                <vl-settings-google [link]="link" />
              }
            }
            @case ('feed') {
              <vl-settings-feed [link]="desk.google()" />
            }
            @case ('paypal') {
              <vl-settings-paypal />
            }
            @case ('password') {
              <vl-settings-password [hasPassword]="settings.account.hasPassword" />
            }
            @case ('logout-others') {
              <vl-settings-other-devices />
            }
            @case ('delete') {
              <vl-settings-delete [hasPassword]="settings.account.hasPassword" />
            }
          }
        </vl-sheet>
      }
    }
  `,
})
export class SettingsSheets {
  protected readonly desk = inject(SettingsDesk);
}
