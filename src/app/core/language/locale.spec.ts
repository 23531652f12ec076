import { DOCUMENT, PLATFORM_ID } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LocaleCode } from '../../domain/locales.ts';
import { translate } from '../../domain/translate.ts';
import { CATALOGUE_AREAS } from './catalogues.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { LocaleService, showCatalogue } from './locale.ts';

const CANCEL: Record<string, string> = { en: 'Cancel', es: 'Cancelar', fr: 'Annuler', de: 'Abbrechen' };

let server: FakeServer;
let fetched: string[];
/** Delay of the translation files in milliseconds, by language. */
let delays: Partial<Record<LocaleCode, number>>;
let files: Record<string, unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  server = new FakeServer().on('POST /auth/locale', 500);
  fetched = [];
  delays = {};
  files = {};
  vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
    expect(options).toEqual({ cache: 'no-cache' });
    fetched.push(url);
    const [, locale, area] = url.split(/[/.]/) as [string, LocaleCode, string];
    await new Promise((resolve) => setTimeout(resolve, delays[locale] ?? 0));
    const file = files[area] ?? (area === 'shared' ? { Annulla: CANCEL[locale] } : {});
    return file === 404 ? new Response(null, { status: 404 }) : Response.json(file);
  });
});
afterEach(() => {
  showCatalogue('it');
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

function start(search = '', platform = 'browser'): LocaleService {
  const documentElement = { lang: '' };
  TestBed.configureTestingModule({
    providers: [
      server.providers,
      { provide: PLATFORM_ID, useValue: platform },
      { provide: DOCUMENT, useValue: { location: { search }, documentElement } },
    ],
  });
  return TestBed.inject(LocaleService);
}

const documentLang = () => TestBed.inject(DOCUMENT).documentElement.lang;
const stored = () => localStorage.getItem('vellora.locale');

describe('the language at start-up', () => {
  it.each([
    { search: '', device: null, shown: 'it', left: null },
    { search: '', device: 'en', shown: 'en', left: 'en' },
    { search: '?lang=en', device: 'de', shown: 'en', left: 'en' },
    { search: '?lang=it', device: 'de', shown: 'it', left: 'it' },
    { search: '?lang=xx', device: 'es', shown: 'es', left: 'es' },
    { search: '?lang=%', device: 'EN', shown: 'it', left: 'EN' },
  ])('is $shown for "$search" if the device has stored $device', async ({ search, device, shown, left }) => {
    if (device) localStorage.setItem('vellora.locale', device);
    const service = start(search);
    const ready = Promise.all([service.init(), service.init()]);
    await vi.advanceTimersByTimeAsync(0);
    await ready;
    expect([service.locale(), service.lang(), documentLang(), stored()]).toEqual([shown, shown, shown, left]);
    expect(fetched).toHaveLength(shown === 'it' ? 0 : CATALOGUE_AREAS.length);
    expect(translate('Annulla')).toBe(CANCEL[shown] ?? 'Annulla');
  });

  it('delays the first page by at most two seconds, and changes when its translations arrive', async () => {
    localStorage.setItem('vellora.locale', 'en');
    delays = { en: 3000 };
    const service = start();
    const ready = vi.fn();
    void service.init().then(ready);
    await vi.advanceTimersByTimeAsync(1999);
    expect(ready).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1);
    expect(ready).toHaveBeenCalled();
    expect([service.locale(), service.lang(), translate('Annulla')]).toEqual(['en', 'it', 'Annulla']);
    await vi.advanceTimersByTimeAsync(1000);
    expect([service.lang(), translate('Annulla')]).toEqual(['en', 'Cancel']);
  });

  it('keeps French punctuation on the same line as its word', async () => {
    files = { shared: { Chi: 'Qui ?', Sì: '« {yes} » : oui' } };
    const ready = start('?lang=fr').init();
    await vi.advanceTimersByTimeAsync(0);
    await ready;
    expect([translate('Chi'), translate('Sì')]).toEqual(['Qui\u202F?', '«\u202F{yes}\u202F»\u202F: oui']);
  });

  it('is always Italian during server-side rendering', async () => {
    const service = start('?lang=en', 'server');
    await service.init();
    service.setLocale('en', { account: false });
    await vi.runAllTimersAsync();
    expect([fetched, service.lang(), documentLang()]).toEqual([[], 'it', 'it']);
  });
});

describe('choosing a language', () => {
  it('keeps the last choice if the translations of an earlier one arrive later', async () => {
    delays = { fr: 500, de: 100 };
    const service = start();
    service.setLocale('fr');
    service.setLocale('de');
    await vi.runAllTimersAsync();
    expect([service.lang(), translate('Annulla'), stored()]).toEqual(['de', 'Abbrechen', 'de']);

    service.setLocale('es');
    service.setLocale('it');
    await vi.runAllTimersAsync();
    expect([service.lang(), translate('Annulla')]).toEqual(['it', 'Annulla']);
  });

  it('loads complete translations only once, and incomplete ones again', async () => {
    files = {
      brief: 404,
      marketing: ['no', 'catalogue'],
      'artist-a': { Salva: ' ', Chiudi: 7, Apri: 'Open' },
    };
    const service = start();
    await Promise.all([service.activate('en'), vi.runAllTimersAsync()]);
    expect(['Annulla', 'Salva', 'Chiudi', 'Apri'].map((text) => translate(text))).toEqual([
      'Cancel',
      'Salva',
      'Chiudi',
      'Open',
    ]);
    files = { brief: { Salva: 'Save' } };
    await Promise.all([service.activate('en'), vi.runAllTimersAsync()]);
    expect(translate('Salva')).toBe('Save');
    expect(fetched).toHaveLength(2 * CATALOGUE_AREAS.length);

    await service.activate('it');
    await service.activate('en');
    expect(translate('Salva')).toBe('Save');
    expect(fetched).toHaveLength(2 * CATALOGUE_AREAS.length);
  });

  it('saves the choice to the account unless `account` is false, and ignores errors', async () => {
    const service = start();
    service.setLocale('es', { account: false });
    service.setLocale('fr');
    await vi.runAllTimersAsync();
    expect([server.calls, server.bodies]).toEqual([['POST /auth/locale'], [{ locale: 'fr' }]]);
    expect(stored()).toBe('fr');
  });

  it.each([
    { device: null, account: 'de', shown: 'de' },
    { device: 'it', account: 'de', shown: 'it' },
    { device: 'xx', account: 'de', shown: 'de' },
    { device: null, account: null, shown: 'it' },
  ] as const)('shows $shown for an account in $account if the device has $device', async (expected) => {
    if (expected.device) localStorage.setItem('vellora.locale', expected.device);
    const service = start();
    service.adoptFromAccount(expected.account);
    await vi.runAllTimersAsync();
    expect([service.lang(), stored()]).toEqual([expected.shown, expected.device]);
    expect(server.calls).toEqual([]);
  });

  it('saves the device’s language to an account without one, unless it only came with a link', async () => {
    const service = start('?lang=fr');
    await Promise.all([service.init(), vi.runAllTimersAsync()]);
    service.adoptFromAccount(null);
    expect(server.calls).toEqual([]);
    service.setLocale('fr', { account: false });
    service.adoptFromAccount(null);
    expect([server.calls, server.bodies]).toEqual([['POST /auth/locale'], [{ locale: 'fr' }]]);
  });
});
