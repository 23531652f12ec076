import { afterEach, expect, it, vi } from 'vitest';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { MAX_AGE_MS } from '../../../core/server-state/polling.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { fakePhone } from '../../../core/testing/fake-phone.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioConsentsPage } from './consents.ts';
import { fakeConsent } from './fake-consent.ts';

const inputs = { id: 's1' };
const SENT_AT = '2026-05-04T08:00:00.000Z';

const studio = (...forms: ReturnType<typeof fakeConsent>[]) =>
  new FakeServer().on('GET /studios/s1', fakeStudio()).on('GET /studios/s1/consents', { items: forms });

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it('sends the questionnaire, and then marks the form as signed', async () => {
  const form = fakeConsent();
  const server = studio(form)
    .on('POST /studios/s1/consents/c1/send', 500, { sentAt: SENT_AT })
    .on('POST /studios/s1/consents/c1/signed', { ...form, state: 'SIGNED' });
  const page = await openPage(StudioConsentsPage, server, { inputs });
  await page.tap('Manda il questionario');
  expect(page.text()).toContain('Non è andata. Controlla la connessione e riprova.');
  await page.tap('Manda il questionario');
  expect(page.textsOf('vl-badge')).toEqual(['INVIATO · DA STAMPARE']);
  // The studio's counts are reloaded.
  expect(server.calls.filter((call) => call === 'GET /studios/s1')).toHaveLength(2);

  await page.tap('Da stampare');
  await page.tap('Manda il questionario');
  await page.tap('Segna come firmato');
  expect(page.text()).toContain('Tutto firmato. Qui arrivano i moduli dei prossimi appuntamenti.');
});

it('shows forms that were signed by colleagues while the page was open', async () => {
  const server = studio(fakeConsent()).on(
    'GET /studios/s1/consents',
    { items: [fakeConsent()] },
    { items: [fakeConsent({ state: 'SIGNED' })] },
  );
  const page = await openPage(StudioConsentsPage, server, { inputs });
  vi.setSystemTime(Date.now() + MAX_AGE_MS);
  document.dispatchEvent(new Event('visibilitychange'));
  vi.useRealTimers();
  await page.settle();
  expect(page.textsOf('vl-badge')).toEqual(['FIRMATO IN STUDIO']);
});

it('loads the archive in batches', async () => {
  const server = studio(fakeConsent({ state: 'SIGNED' }));
  const page = await openPage(StudioConsentsPage, server, { inputs });
  await page.tap('Archivio');
  expect(server.queries.at(-1)).toBe('tab=archivio&take=100');
  expect(page.textsOf('vl-badge')).toEqual(['FIRMATO IN STUDIO']);
});

it('opens the questionnaire in a tab created by the click, which browsers don’t block', async () => {
  const tab = { location: { href: '' }, close: vi.fn() };
  const open = vi.spyOn(window, 'open').mockReturnValue(tab as unknown as Window);
  const url = 'https://elsewhere.example/consenso/abc';
  const server = studio(fakeConsent()).on('GET /studios/s1/consents/c1/fill-link', 500, { url });
  const page = await openPage(StudioConsentsPage, server, { inputs });
  await page.tap('Compila al bancone');
  expect(tab.close).toHaveBeenCalled();
  await page.tap('Compila al bancone');
  expect(open).toHaveBeenLastCalledWith('', '_blank');
  expect(tab.location.href).toBe(`${location.origin}/consenso/abc`);
  expect(page.textsOf('vl-badge')).toEqual(['INVIATO · DA STAMPARE']);
});

it('doesn’t print while the setting for minors is being saved, and uses a frame if no tab can be opened', async () => {
  const form = fakeConsent({ state: 'SENT' });
  const [refused, saved] = [Promise.withResolvers(), Promise.withResolvers()];
  const server = studio(form)
    .on('GET /studios/s1/consents/c1', { ...form, questions: ['PHOTO_CONSENT'] })
    .on('PATCH /studios/s1/consents/c1', refused.promise, saved.promise)
    .on('GET /studios/s1/consents/c1/print', '<p>Il foglio</p>');
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const printed = { focus: vi.fn(), print: vi.fn() } as unknown as Window;
  vi.spyOn(HTMLIFrameElement.prototype, 'contentWindow', 'get').mockReturnValue(printed);
  const page = await openPage(StudioConsentsPage, server, { inputs });
  await page.tap('Stampa il modulo');
  expect(page.textsOf('vl-sheet li')).toEqual(['Acconsente alle foto del lavoro.']);
  const isOn = () => page.all('[role="switch"]')[0].getAttribute('aria-checked');
  await page.press('Cliente minorenne');
  refused.resolve(500);
  await page.settle();
  expect([isOn(), page.text()]).toEqual(['false', expect.stringContaining('Non salvato')]);

  await page.press('Cliente minorenne');
  const print = () => page.all('vl-sheet [vl-button]')[0];
  print().click();
  expect([isOn(), open.mock.calls]).toEqual(['true', []]);
  saved.resolve({ ...form, isMinor: true });
  await page.settle();
  expect(page.text()).toContain('Serve l’autorizzazione di chi esercita la responsabilità genitoriale');
  print().click();
  await page.settle();
  const frame = document.querySelector('iframe');
  expect(frame?.getAttribute('sandbox')).not.toContain('allow-scripts');
  await vi.waitFor(() => expect(printed.print).toHaveBeenCalled());
  expect(page.textsOf('vl-badge')).toEqual(['STAMPATO · DA FIRMARE']);
  expect(page.all('dialog')).toEqual([]);
  frame?.remove();
});

it('shows a form opened in a new tab as printed only once the server confirms it', async () => {
  const form = fakeConsent({ state: 'SENT' });
  const printed = { ...form, printedAt: SENT_AT };
  const server = studio().on('GET /studios/s1/consents', { items: [form] }, { items: [printed] });
  vi.spyOn(window, 'open').mockReturnValue(window);
  const page = await openPage(StudioConsentsPage, server, { inputs });
  await page.tap('Stampa il modulo');
  vi.useFakeTimers();
  page.all('vl-sheet [vl-button]')[0].click();
  await vi.advanceTimersByTimeAsync(1000);
  const before = page.textsOf('vl-badge');
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  expect([before, page.textsOf('vl-badge')]).toEqual([['INVIATO · DA STAMPARE'], ['STAMPATO · DA FIRMARE']]);
});

it('prints in the phone’s in-app browser, and marks the form as printed only once that has opened', async () => {
  const url = 'https://vellora.example/api/print?key=k';
  const server = studio(fakeConsent({ state: 'SENT' })).on('POST /studios/s1/consents/c1/print/link', 500, {
    url,
  });
  const browse = vi.fn().mockResolvedValue(undefined);
  const plugins = { browser: async () => ({ Browser: { open: browse } }) };
  const providers = [fakePhone('ios').providers, { provide: NATIVE_PLUGINS, useValue: plugins }];
  const page = await openPage(StudioConsentsPage, server, { inputs, providers });
  await page.tap('Stampa il modulo');
  const print = async () => {
    page.all('vl-sheet [vl-button]')[0].click();
    await page.settle();
  };
  await print();
  expect([page.textsOf('vl-badge'), browse.mock.calls]).toEqual([['INVIATO · DA STAMPARE'], []]);
  await print();
  expect([page.textsOf('vl-badge'), browse.mock.calls]).toEqual([['STAMPATO · DA FIRMARE'], [[{ url }]]]);
});

it('explains that consent forms aren’t enabled for the studio', async () => {
  const server = studio().on('GET /studios/s1/consents', 403);
  const page = await openPage(StudioConsentsPage, server, { inputs });
  expect(page.text()).toContain('I consensi non sono attivi per questo studio.');
});
