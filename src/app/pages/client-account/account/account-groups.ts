/** The rows of the account page. */
import type { Account } from '../../../../../contract/account.ts';
import type { User } from '../../../../../contract/auth.ts';
import { LOCALE_NAMES, type LocaleCode } from '../../../domain/locales.ts';
import { formatShortName, shortClient } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import type { SettingsSection } from '../../../ui/settings-list.ts';
import { cityChoiceLabel } from '../../client-discovery/city-choices.ts';

/** Id of a row, and of the sheet that it opens. */
export type AccountSheet =
  'nome' | 'email' | 'password' | 'dispositivi' | 'lingua' | 'citta' | 'notifiche' | 'esporta' | 'cancella';

/** The account. Until it is loaded, only the name and email address from the session are known. */
export type AccountView = Pick<Account, 'name' | 'email'> &
  Partial<Pick<Account, 'hasPassword' | 'activeSessions' | 'notifications'>>;

export function accountView(account: Account | null, user: User | null): AccountView {
  return account ?? user ?? { name: null, email: '' };
}

const GROUP_NAMES = {
  identita: msg('Identità'),
  sicurezza: msg('Sicurezza'),
  lingua: msg('Lingua'),
  citta: msg('Città'),
  notifiche: msg('Notifiche'),
  dati: msg('Dati'),
};

export function accountGroups(
  { name, email, hasPassword, activeSessions, notifications }: AccountView,
  { locale, city }: { locale: LocaleCode; city: string | null },
): SettingsSection[] {
  const row = (id: AccountSheet, label: string, value = '') => ({ id, label: translate(label), value });
  const group = (id: keyof typeof GROUP_NAMES, ...rows: SettingsSection['rows']) => ({
    id,
    name: translate(GROUP_NAMES[id]),
    rows,
  });
  return [
    group('identita', row('nome', msg('Nome'), accountShortName(name)), row('email', msg('Email'), email)),
    group(
      'sicurezza',
      row('password', msg('Password'), hasPassword === false ? translate('Imposta') : translate('Cambia')),
      row('dispositivi', msg('Dispositivi'), activeSessionsLabel(activeSessions)),
    ),
    group('lingua', row('lingua', msg('Lingua'), LOCALE_NAMES[locale])),
    group('citta', row('citta', msg('La mia città'), cityChoiceLabel(city))),
    group(
      'notifiche',
      row(
        'notifiche',
        msg('Cosa mi avvisa'),
        notifications ? translate('{on} su {total}', notifications) : '',
      ),
    ),
    group('dati', row('esporta', msg('Esporta i miei dati')), {
      ...row('cancella', msg('Cancella account')),
      danger: true,
    }),
  ];
}

/** Returns the client's name as artists see it. */
export function accountShortName(name: string | null): string {
  return formatShortName(shortClient(name));
}

function activeSessionsLabel(n: number | undefined): string {
  if (n === undefined) return '';
  return n === 1 ? translate('{n} attivo', { n }) : translate('{n} attivi', { n });
}
