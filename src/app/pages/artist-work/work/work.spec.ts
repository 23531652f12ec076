import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { PortfolioItem } from '../../../../../contract/artist-work.ts';
import type { Flash } from '../../../../../contract/discovery.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { GlobalErrors } from '../../../core/frame/global-errors.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { ArtistWorkPage } from './work.ts';

const design = (id: string, title: string, status: Flash['status'] = 'SOLD') =>
  ({ id, title, status, priceCents: 26_000, sizeCm: 12, requestable: true }) as Flash;
const photo = (id: string, alt: string, facts: Partial<PortfolioItem> = {}): PortfolioItem => ({
  id,
  alt,
  imageUrl: '/img/kitsune.webp',
  healed: false,
  style: null,
  zone: null,
  sizeCm: null,
  hours: null,
  position: 0,
  ...facts,
});
const rose = design('f1', 'Rosa');
const moth = design('f2', 'Falena');

let server: FakeServer;
beforeEach(() => {
  server = new FakeServer().on('GET /studio/profile', 500).on('GET /studio/work', {
    portfolio: [photo('p1', 'Volpe')],
    flash: [rose, moth],
    counts: { ARCHIVED: 0 },
  });
  vi.stubGlobal('URL', Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL: vi.fn() }));
});
afterEach(() => vi.unstubAllGlobals());

const open = (vista: string) => openPage(ArtistWorkPage, server, { inputs: { vista } });
const bodiesOf = (call: string) =>
  server.calls.flatMap((made, index) => (made === call ? [server.bodies[index]] : []));

it('marks expired designs, and can make them available again', async () => {
  const over = { ...moth, status: 'AVAILABLE', availableUntil: '2026-05-07T21:59:59.000Z' };
  server
    .on('GET /studio/work', { portfolio: [], flash: [over], counts: { ARCHIVED: 0 } })
    .on('POST /studio/work/flash/f2/status', { ...over, availableUntil: null });
  const page = await open('flash');
  expect(page.textsOf('vl-flash-row vl-badge')).toEqual(['SCADUTO']);
  await page.tap('Falena');
  await page.tap('Rimetti disponibile');
  expect(page.textsOf('vl-flash-row vl-badge')).toEqual(['DISPONIBILE']);
});

it('reports a failed status change after the page has been left', async () => {
  const answer = Promise.withResolvers();
  server
    .on('GET /studio/work', {
      portfolio: [],
      flash: [design('f2', 'Falena', 'AVAILABLE')],
      counts: { ARCHIVED: 0 },
    })
    .on('POST /studio/work/flash/f2/status', answer.promise);
  const page = await open('flash');
  await page.press('Riserva Falena');
  page.leave();
  answer.resolve(500);
  await vi.waitFor(() =>
    expect(TestBed.inject(GlobalErrors).shown()?.text()).toBe('Non siamo riusciti a cambiare «Falena».'),
  );
});

describe('an archived design', () => {
  const STATUS = 'POST /studio/work/flash/f1/status';

  it('returns to its position after an undo, once the archive request has finished', async () => {
    const archiving = Promise.withResolvers();
    server.on(STATUS, archiving.promise, rose);
    const page = await open(' FLASH ');
    await page.press('Archivia Rosa');
    expect([page.find('Archivia Rosa'), page.find('Vedi gli archiviati')?.textContent.trim()]).toEqual([
      undefined,
      'Vedi gli archiviati · 1',
    ]);
    await page.press('Annulla');
    const archived = { status: 'ARCHIVED', from: 'SOLD' };
    expect(bodiesOf(STATUS)).toEqual([archived]);
    archiving.resolve(design('f1', 'Rosa', 'ARCHIVED'));
    await page.settle();
    expect(bodiesOf(STATUS)).toEqual([archived, { status: 'SOLD', from: 'ARCHIVED' }]);
    expect(page.textsOf('vl-flash-row .title')).toEqual(['Rosa', 'Falena']);
    expect(page.find('Vedi gli archiviati')).toBeUndefined();
  });

  it('stays on the wall if archiving fails after the artist has tapped undo', async () => {
    const archiving = Promise.withResolvers();
    server.on(STATUS, archiving.promise);
    const page = await open('flash');
    await page.press('Archivia Rosa');
    await page.press('Annulla');
    archiving.resolve(500);
    await page.settle();
    expect(bodiesOf(STATUS)).toHaveLength(1);
    expect(page.textsOf('vl-flash-row .title')).toEqual(['Rosa', 'Falena']);
    expect(page.text()).toContain('Non ho archiviato «Rosa»: riprova tra poco.');
  });

  it('stays archived if restoring it fails', async () => {
    server.on(STATUS, design('f1', 'Rosa', 'ARCHIVED'), 500);
    const page = await open('flash');
    await page.tap('Archivia Rosa');
    await page.tap('Annulla');
    expect(page.textsOf('vl-flash-row .title')).toEqual(['Falena']);
    expect(page.text()).toContain('Vedi gli archiviati · 1');
    expect(page.text()).toContain('Non ho rimesso «Rosa» tra i venduti: riprova tra poco.');
  });
});

it.each([
  [413, 'Questa immagine è troppo pesante: usane una più leggera.'],
  [500, 'La foto non è partita.'],
])('shows why an upload failed with %i, and offers a retry', async (status, why) => {
  const refusal = { code: 'IMAGE_TOO_LARGE', statusCode: status, message: why };
  server.on('POST /media/upload', refusal);
  const page = await open('portfolio');
  const chooser = page.all('input[type=file]')[0];
  Object.defineProperty(chooser, 'files', { value: [new File(['x'], 'a.png')], configurable: true });
  chooser.dispatchEvent(new Event('change'));
  await page.settle();
  expect(page.textsOf('[role=alert]')).toEqual([why]);
  // The error is above the photos, because below them it could be out of view.
  expect(page.all('[role=alert], vl-upload-tile').map(({ localName }) => localName)).toEqual([
    ...['vl-callout', 'vl-upload-tile'],
  ]);
  expect(page.textsOf('vl-upload-tile')[0]).toContain('Riprova');
  await page.tap('Lascia perdere questa foto');
  expect(page.textsOf('[role=alert]')).toEqual([]);
});

it('keeps an unsaved design when its sheet is reopened, but not the old error', async () => {
  server.on('POST /media/upload', 500).on('POST /studio/work/flash', 500, design('f3', 'Serpe', 'AVAILABLE'));
  const page = await open('flash');
  const title = () => document.querySelector<HTMLInputElement>('[placeholder="Serpente e chiave"]')?.value;
  const upload = async () => {
    const chooser = page.all('vl-image-picker input')[0];
    Object.defineProperty(chooser, 'files', { value: [new File(['x'], 'a.png')], configurable: true });
    chooser.dispatchEvent(new Event('change'));
  };
  await page.tap('+ Nuovo flash');
  await page.fill('Serpente e chiave', 'Serpe');
  await upload();
  await page.settle();
  expect(page.text()).toContain('La foto non è partita.');
  await page.tap('Chiudi');
  await page.tap('+ Nuovo flash');
  expect([title(), page.text().includes('La foto non è partita.')]).toEqual(['Serpe', false]);

  const uploaded = Promise.withResolvers();
  server.on('POST /media/upload', uploaded.promise);
  await upload();
  await page.press('Chiudi');
  await page.press('+ Nuovo flash');
  await upload();
  // No new upload starts while one is in flight, because the earlier photo would replace the later one.
  expect(bodiesOf('POST /media/upload')).toHaveLength(2);
  await page.press('Chiudi');
  uploaded.resolve({ url: '/media/a.webp' });
  await page.tap('+ Nuovo flash');
  await page.fill('12 cm', '12');
  await page.fill('260 €', '260');
  await page.tap('Metti sul muro');
  expect(page.text()).toContain('Il flash non è andato sul muro.');
  await page.tap('Metti sul muro');
  expect(page.textsOf('vl-flash-row .title')).toEqual(['Serpe', 'Rosa', 'Falena']);
  await page.tap('+ Nuovo flash');
  expect(title()).toBe('');
});

describe('a portfolio photo', () => {
  const add = async (page: Awaited<ReturnType<typeof open>>, ...names: string[]) => {
    const chooser = document.querySelector<HTMLInputElement>('input[type=file][multiple]');
    const files = names.map((name) => new File(['x'], name));
    Object.defineProperty(chooser, 'files', { value: files, configurable: true });
    chooser?.dispatchEvent(new Event('change'));
    await page.settle();
  };

  it('opens its sheet if it was uploaded alone', async () => {
    server
      .on('POST /media/upload', { url: '/media/a.webp' })
      .on('POST /studio/work/portfolio', photo('p2', 'Lupo'));
    const page = await open('portfolio');
    await add(page, 'a.jpg');
    expect(page.textsOf('dialog h2')).toEqual(['Foto del portfolio']);
    expect(page.find('Lupo, fresco')).toBeDefined();
  });

  it('is uploaded together with the other chosen photos, at most four at a time', async () => {
    let underWay = 0;
    let most = 0;
    server.on('POST /media/upload', async () => {
      most = Math.max(most, ++underWay);
      await new Promise((resolve) => setTimeout(resolve));
      underWay--;
      return 500;
    });
    const page = await open('portfolio');
    await add(page, ...Array.from({ length: 12 }, (_, photo) => `${photo}.jpg`));
    expect([bodiesOf('POST /media/upload').length, most]).toEqual([12, 4]);
  });

  it('isn’t uploaded if the artist signs out while it is queued', async () => {
    server.on('POST /auth/logout', null).on('POST /media/upload', async () => {
      await new Promise((resolve) => setTimeout(resolve));
      await TestBed.inject(AuthService).logout();
      return { url: '/media/a.webp' };
    });
    const page = await open('portfolio');
    await add(page, ...Array.from({ length: 6 }, (_, photo) => `${photo}.jpg`));
    expect(bodiesOf('POST /media/upload')).toHaveLength(4);
  });

  it('doesn’t open its sheet after a retried upload', async () => {
    server
      .on('POST /media/upload', 500, { url: '/media/a.webp' })
      .on('POST /studio/work/portfolio', photo('p2', 'Lupo'));
    const page = await open('portfolio');
    await add(page, 'a.jpg');
    await page.tap('Non è partita');
    expect([page.find('Non è partita'), page.find('Lupo, fresco') !== undefined]).toEqual([undefined, true]);
    expect(page.textsOf('dialog')).toEqual([]);
  });

  it('is uploaded again if the server has deleted it since the first attempt', async () => {
    const deleted = { code: 'IMAGE_UNKNOWN', statusCode: 400, message: 'Carica di nuovo l’immagine.' };
    server
      .on('POST /media/upload', { url: '/media/a.webp' }, { url: '/media/b.webp' })
      .on('POST /studio/work/portfolio', deleted);
    const page = await open('portfolio');
    await add(page, 'a.jpg');
    await page.tap('Non è partita');
    const sent = bodiesOf('POST /studio/work/portfolio');
    expect(sent).toMatchObject([{ imageUrl: '/media/a.webp' }, { imageUrl: '/media/b.webp' }]);
  });

  it('shows no upload error if only the response was lost, even after the photo is deleted', async () => {
    server
      .on('POST /media/upload', { url: '/media/a.webp' })
      .on('POST /studio/work/portfolio', 0)
      .on('DELETE /studio/work/portfolio/p2', null);
    const page = await open('portfolio');
    server.on('GET /studio/work', {
      portfolio: [photo('p2', 'Lupo', { imageUrl: '/media/a.webp' })],
      flash: [],
    });
    await add(page, 'a.jpg');
    expect(page.find('Lupo, fresco')).toBeDefined();
    expect(page.textsOf('vl-upload-tile, [role=alert]')).toEqual([]);
    await page.tap('Lupo, fresco');
    await page.tap('Togli dal portfolio');
    await page.tap('Sì, togli la foto');
    expect(page.find('Lupo, fresco')).toBeUndefined();
    expect(page.textsOf('vl-upload-tile, [role=alert]')).toEqual([]);
  });

  it('saves the last typed text, however its sheet is closed', async () => {
    server.on('PATCH /studio/work/portfolio/p1', photo('p1', 'Volpe', { sizeCm: 18 }));
    const page = await open('portfolio');
    await page.tap('Volpe, fresco');
    page.all('[placeholder="20"]')[0].focus();
    await page.fill('20', '18');
    page.all('dialog')[0].dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    await page.settle();
    expect(page.all('dialog')).toEqual([]);
    expect(bodiesOf('PATCH /studio/work/portfolio/p1')).toEqual([{ sizeCm: 18 }]);
  });

  it('isn’t marked as healed when an arrow key only moves the focus', async () => {
    server.on('PATCH /studio/work/portfolio/p1', photo('p1', 'Volpe', { healed: true }));
    const page = await open('portfolio');
    await page.tap('Volpe, fresco');
    page.find('Fresco')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
    await page.settle();
    expect(bodiesOf('PATCH /studio/work/portfolio/p1')).toEqual([]);
    expect(document.activeElement?.textContent.trim()).toBe('Guarito');
  });

  it('keeps a saved detail when saving another one fails', async () => {
    const healing = Promise.withResolvers();
    server.on('PATCH /studio/work/portfolio/p1', healing.promise, photo('p1', 'Volpe', { sizeCm: 20 }));
    const page = await open('portfolio');
    await page.tap('Volpe, fresco');
    await page.press('Guarito');
    expect(page.find('Volpe, guarito')).toBeDefined();
    const size = document.querySelector<HTMLInputElement>('[placeholder="20"]');
    if (size) size.value = '20 cm';
    size?.dispatchEvent(new Event('input'));
    size?.dispatchEvent(new Event('blur'));
    healing.resolve(500);
    await page.settle();
    expect(bodiesOf('PATCH /studio/work/portfolio/p1')).toEqual([{ healed: true }, { sizeCm: 20 }]);
    expect([page.find('Volpe, fresco') !== undefined, size?.value]).toEqual([true, '20 cm']);
    expect(page.text()).toContain('Non ho salvato la modifica. Riprova.');
  });
});
