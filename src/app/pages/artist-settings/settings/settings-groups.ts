import { foldAccents } from '../../../domain/slug.ts';
import { msg } from '../../../domain/translate.ts';

/** A group of rows on the settings page. Its Italian texts are translated where they are shown. */
export interface SettingsGroup {
  readonly id: SettingsGroupId;
  readonly name: string;
  readonly sub: string;
  readonly glyph: string;
}

export type SettingsGroupId =
  'prenotazioni' | 'richieste' | 'disponibilita' | 'books' | 'pagamenti' | 'notifiche' | 'account';

export const SETTINGS_INTRO = msg(
  'Come deve lavorare Vellora per te. È già tutto impostato in modo sensato: modifica solo ciò che ti serve.',
);

export const SETTINGS_GROUPS: readonly SettingsGroup[] = [
  {
    id: 'prenotazioni',
    name: msg('Prenotazioni'),
    sub: msg('Disdette, caparre, pause e numero massimo di sedute.'),
    glyph: 'calendar',
  },
  {
    id: 'richieste',
    name: msg('Richieste'),
    sub: msg('Cosa accetti, cosa vuoi tatuare e cosa compila il cliente.'),
    glyph: 'envelope',
  },
  {
    id: 'disponibilita',
    name: msg('Disponibilità'),
    sub: msg('Orari, giorni liberi, guest spot, convention e calendario.'),
    glyph: 'clock',
  },
  {
    id: 'books',
    name: msg('Books'),
    sub: msg('Apri o chiudi le richieste, limiti e prossime aperture.'),
    glyph: 'book',
  },
  {
    id: 'pagamenti',
    name: msg('Pagamenti'),
    sub: msg('Caparre, metodo di pagamento e stato dei pagamenti.'),
    glyph: 'banknote',
  },
  {
    id: 'notifiche',
    name: msg('Notifiche'),
    sub: msg('Avvisi, promemoria e automazioni utili.'),
    glyph: 'bell',
  },
  {
    id: 'account',
    name: msg('Account'),
    sub: msg('Email, password, lingua e sicurezza.'),
    glyph: 'person',
  },
];

/** Finds the group named in the URL, ignoring case and accents. */
export function groupOf(text: string | undefined): SettingsGroup | null {
  const id = foldAccents(text ?? '').trim();
  return SETTINGS_GROUPS.find((group) => group.id === id) ?? null;
}
