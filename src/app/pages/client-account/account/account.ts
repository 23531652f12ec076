import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { AccountApi } from '../../../core/api/account-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { LocaleService } from '../../../core/language/locale.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import type { LocaleCode } from '../../../domain/locales.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { SettingsList } from '../../../ui/settings-list.ts';
import { Tr } from '../../../ui/tr.ts';
import { AccountCitySheet } from '../../client-discovery/account-city-sheet.ts';
import { OriginService } from '../../client-discovery/origin.ts';
import { type AccountSheet, accountGroups, accountView } from './account-groups.ts';
import { AccountDeleteSheet } from './delete-sheet.ts';
import { AccountEmailSheet } from './email-sheet.ts';
import { AccountExportSheet } from './export-sheet.ts';
import { AccountLanguageSheet } from './language-sheet.ts';
import { AccountNameSheet } from './name-sheet.ts';
import { AccountNotificationsSheet } from './notifications-sheet.ts';
import { AccountPasswordSheet } from './password-sheet.ts';
import { AccountSessionsSheet } from './sessions-sheet.ts';

/** The client's account settings. Each row opens a sheet, and changes made there show in the list at once. */
@Component({
  selector: 'vl-page-client-account',
  imports: [
    AccountCitySheet,
    AccountDeleteSheet,
    AccountEmailSheet,
    AccountExportSheet,
    AccountLanguageSheet,
    AccountNameSheet,
    AccountNotificationsSheet,
    AccountPasswordSheet,
    AccountSessionsSheet,
    Button,
    ErrorState,
    RouterLink,
    SettingsList,
    Tr,
  ],
  templateUrl: './account.html',
  styleUrl: './account.css',
  host: { class: 'vl-page' },
})
export class AccountPage {
  private readonly api = inject(AccountApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly language = inject(LocaleService);
  private readonly origin = inject(OriginService);

  protected readonly account = new ServerResource(
    () => this.api.account(),
    msg('Non riesco a caricare tutti i dati dell’account.'),
  );
  protected readonly sheet = signal<AccountSheet | null>(null);
  protected readonly leaving = signal(false);

  private readonly view = computed(() => accountView(this.account.value(), this.auth.user()));
  protected readonly hasPassword = computed(() => this.view().hasPassword ?? true);
  protected readonly locale = this.language.locale;
  protected readonly groups = computed(() =>
    accountGroups(this.view(), { locale: this.locale(), city: this.origin.located() }),
  );
  protected readonly studioMember = computed(() => this.auth.role() === 'studio');

  /**
   * Signs out and opens the home page. It replaces the history entry, so that "back" doesn't lead to the
   * account again.
   */
  protected readonly leave = async (): Promise<void> => {
    this.close();
    await this.auth.logout();
    await this.back.jump('/', { replaceUrl: true });
  };

  constructor() {
    new InPageHistory();
  }

  protected open(row: string): void {
    this.sheet.set(row as AccountSheet);
  }

  protected close(): void {
    this.sheet.set(null);
  }

  protected pickLanguage(locale: LocaleCode): void {
    this.language.setLocale(locale);
    this.account.update((account) => ({ ...account, locale }));
    this.close();
  }

  protected async logout(): Promise<void> {
    if (this.leaving()) return;
    this.leaving.set(true);
    await this.leave().finally(() => this.leaving.set(false));
  }
}
