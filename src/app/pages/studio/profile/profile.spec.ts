import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { StudioPhoto } from '../../../../../contract/studios.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioProfilePage } from './profile.ts';

let server: FakeServer;
const open = () => openPage(StudioProfilePage, server, { inputs: { id: 's1' } });
const callsOf = (start: string) => server.calls.filter((call) => call.startsWith(start));

beforeEach(() => {
  server = new FakeServer().on('GET /studios/s1', fakeStudio({ coverUrl: '/img/studio-sofa.webp' }));
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL: vi.fn() }));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('summarises the profile, and updates the opening days once they are saved', async () => {
  const rules = [1, 2, 3].map((weekday) => ({ weekday, startMin: 600, endMin: 1140 }));
  server
    .on('GET /studios/s1', fakeStudio(), fakeStudio({ openingDays: [1, 2, 3] }))
    .on('GET /studios/s1/hours', [], [])
    .on('PUT /studios/s1/hours', 0, rules)
    .on('GET /studios/s1/hours/outside', { count: 2 });
  const page = await open();
  const values = () => page.textsOf('[vl-list-row] .value');
  expect(values()).toEqual(['Ago Nero ›', '0 ›', 'Non indicati ›', '0 ›']);
  await page.tap('Orari di apertura');
  for (const day of ['Lunedì', 'Martedì', 'Mercoledì']) await page.tap(day);
  await page.submit();
  expect(page.textsOf('[role=alert]')[0]).toContain('Non sappiamo se siamo riusciti a salvare gli orari');
  await page.submit();
  expect(server.bodies.at(server.calls.lastIndexOf('PUT /studios/s1/hours'))).toEqual({ rules, from: [] });
  expect(page.textsOf('[role=alert]')).toEqual(['2 appuntamenti restano fuori.']);
  await page.tap('Chiudi');
  expect([page.textsOf('dialog'), values()[2]]).toEqual([[], 'Lun–Mer ›']);
});

it('warns that the page isn’t public, and publishes it with one tap', async () => {
  server
    .on('GET /studios/s1', fakeStudio({ published: false }))
    .on('PATCH /studios/s1', 500, fakeStudio({ published: true }));
  const page = await open();
  await page.tap('Rendila pubblica');
  expect(page.text()).toContain('Non siamo riusciti a salvarlo.');
  await page.tap('Rendila pubblica');
  expect(server.bodies.at(-1)).toEqual({ published: true });
  expect(page.text()).not.toContain('La pagina non è ancora pubblica');
  expect(document.activeElement?.textContent).toContain('Vedi la pagina pubblica');
});

it('shows the error of a contact only on blur', async () => {
  server.on('PATCH /studios/s1', fakeStudio({ phone: '02 123456', contactsCount: 1 }));
  const page = await open();
  await page.tap('Contatti');
  const save = () => page.find('Salva')?.ariaDisabled;
  await page.fill('+39 02 1234 5678', '12345');
  expect([page.textsOf('.vl-problem'), save()]).toEqual([[], 'true']);
  page.all('[type=tel]')[0].dispatchEvent(new Event('blur'));
  await page.settle();
  expect(page.textsOf('.vl-problem')).toEqual([
    'Il telefono non sembra giusto: usa numeri, spazi e il prefisso con il +.',
  ]);
  await page.fill('+39 02 1234 5678', '02 123456');
  await page.submit();
  expect(server.bodies.at(-1)).toEqual({ phone: '02 123456' });
  expect(page.textsOf('[vl-list-row] .value')[3]).toBe('1 ›');
});

const photo = (position: number): StudioPhoto => ({ id: `p${position}`, url: '/img/a.webp', position });

async function choose(page: Awaited<ReturnType<typeof open>>, count: number) {
  const chooser = page.all('input[type=file][multiple]')[0] as HTMLInputElement;
  const files = Array.from({ length: count }, (_, n) => new File(['x'], `${n}.png`));
  Object.defineProperty(chooser, 'files', { value: files, configurable: true });
  chooser.dispatchEvent(new Event('change'));
  await page.settle();
}

it('adds only as many photos as there is room for, and uploads none of them twice', async () => {
  const hanging = Array.from({ length: 22 }, (_, index) => photo(index + 1));
  server
    .on('GET /studios/s1/photos', hanging)
    .on('POST /media/upload', { url: '/media/a.webp' })
    .on('POST /studios/s1/photos', photo(23), 500, photo(24));
  const page = await open();
  await page.tap('Foto');
  await choose(page, 3);
  expect(page.text()).toContain('Ne ho aggiunte 2: lo studio può averne al massimo 24.');
  expect(page.text()).toContain('23 di 24');
  expect(page.all('[vl-tile-add]')[0].matches(':disabled')).toBe(true);
  await page.tap('Riprova: ');
  expect(page.text()).toContain('24 di 24');
  expect(
    [callsOf('POST /media/upload'), callsOf('POST /studios/s1/photos')].map((each) => each.length),
  ).toEqual([2, 3]);
  const reads = () => server.calls.filter((call) => call === 'GET /studios/s1').length;
  expect(reads()).toBe(1);
  await page.tap('Chiudi');
  expect(reads()).toBe(2);
});

it.each([
  ['cover that is too large', 0, { code: 'IMAGE_TOO_LARGE', statusCode: 413, message: 'Troppo pesante.' }],
  ['logo that isn’t an image', 1, { code: 'IMAGE_TYPE', statusCode: 400, message: 'Non è una foto.' }],
  ['failed upload of the cover', 0, 500],
])('offers a retry after a %s', async (_case, place, answer) => {
  server.on('GET /studios/s1/photos', []).on('POST /media/upload', answer);
  const page = await open();
  await page.tap('Foto');
  const chooser = page.all('vl-sheet vl-image-picker input')[place];
  Object.defineProperty(chooser, 'files', { value: [new File(['x'], 'a.png')] });
  chooser.dispatchEvent(new Event('change'));
  await page.settle();
  expect(page.textsOf('[role=alert]')).toHaveLength(1);
  expect(page.find('Riprova')).toBeDefined();
});

it('continues an upload after its sheet was closed, and reports a failure', async () => {
  const [refusal, answer] = [Promise.withResolvers(), Promise.withResolvers()];
  server
    .on('GET /studios/s1/photos', [])
    .on('POST /media/upload', { url: '/media/a.webp' })
    .on('POST /studios/s1/photos', refusal.promise, answer.promise);
  const page = await open();
  await page.tap('Foto');
  void choose(page, 1);
  await page.press('Chiudi');
  refusal.resolve(500);
  await page.settle();
  const missed = TestBed.inject(GlobalErrors).shown()?.text();
  expect(missed).toBe('Non siamo riusciti a caricare la foto.');
  await page.press('Foto');
  await page.press('Riprova: ');
  expect(page.all('vl-upload-tile')).toHaveLength(1);
  await page.press('Chiudi');
  const reads = callsOf('GET /studios/s1').length;
  answer.resolve(photo(1));
  await page.settle();
  expect(callsOf('GET /studios/s1').length).toBe(reads + 1);
});

it('deletes a photo only on a second tap within five seconds', async () => {
  server.on('GET /studios/s1/photos', [photo(1), photo(2)]).on('DELETE /studios/s1/photos/p1', null);
  const page = await open();
  await page.tap('Foto');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const tap = (name: string) => page.find(name)?.click();
  tap('Togli la foto 1');
  vi.advanceTimersByTime(5000);
  tap('Togli la foto 1');
  tap('Togli la foto 2');
  vi.useRealTimers();
  await page.settle();
  expect(page.find('Tocca di nuovo per togliere la foto 2')).toBeDefined();
  expect(callsOf('DELETE')).toEqual([]);
  await page.tap('Togli la foto 1');
  await page.tap('Tocca di nuovo per togliere la foto 1');
  expect(callsOf('DELETE')).toEqual(['DELETE /studios/s1/photos/p1']);
  expect(page.text()).toContain('1 di 24');
});
