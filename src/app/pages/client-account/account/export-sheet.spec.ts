import { afterEach, expect, it, vi } from 'vitest';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { fakePhone } from '../../../core/testing/fake-phone.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { AccountExportSheet } from './export-sheet.ts';

afterEach(() => vi.unstubAllGlobals());

it('opens the export in the phone’s browser if the app can neither save nor share files', async () => {
  vi.stubGlobal('navigator', { language: 'it' });
  const browse = vi.fn().mockResolvedValue(undefined);
  const plugins = { browser: async () => ({ Browser: { open: browse } }) };
  const providers = [fakePhone('android').providers, { provide: NATIVE_PLUGINS, useValue: plugins }];
  const url = 'https://vellora.example/api/me/export?key=k';
  const server = new FakeServer().on('POST /me/export/link', 500, { url });
  const page = await openPage(AccountExportSheet, server, { providers });
  await page.tap('Scarica il file');
  expect(page.textsOf('[role=alert]')).toEqual(['Il file non è pronto. Controlla la connessione e riprova.']);
  await page.tap('Scarica il file');
  expect(browse).toHaveBeenCalledExactlyOnceWith({ url });
  expect(page.textsOf('[role=status]')).toEqual(['Fatto: il file vellora-dati.json è pronto.']);
});
