import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { eq, sql } from 'drizzle-orm';
import sharp from 'sharp';
import { describe, expect, it, vi } from 'vitest';
import { imageSizes } from '../../src/app/domain/pictures/image-sizes.ts';
import { buildApp } from '../app.ts';
import { DAY, isoNow } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import { mediaFiles } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { submissions } from '../database/schema/projects.ts';
import { openTestApp } from '../testing.ts';
import { Browser, signUp } from '../testing/people.ts';
import { newArtist, newRequest } from '../testing/submissions.ts';
import { addMissingBackgrounds } from './backgrounds.ts';
import { convertImage } from './convert.ts';
import { acceptImage, hasImages, storeImage } from './images.ts';
import { deleteUnusedImages, namedAmong } from './unused-images.ts';

const { app, db, settings } = await openTestApp({ uploadMaxMb: 1 });
const guest = new Browser(app);

async function upload(browser: Browser, file: Buffer | string, kind = 'reference', type = 'image/png') {
  const form = new FormData();
  form.set('file', new Blob([new Uint8Array(Buffer.from(file))], { type }), 'photo.png');
  return browser.call('POST', `/media/upload?kind=${kind}`, form);
}

const image = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: { r: 200, g: 20, b: 20 } } });

/** A file of a few bytes that claims to have 5000 × 4001 pixels. */
async function hugeAvif(): Promise<Buffer> {
  const avif = await image(40, 30).avif().toBuffer();
  const size = avif.indexOf('ispe') + 8;
  avif.writeUInt32BE(5000, size);
  avif.writeUInt32BE(4001, size + 4);
  return avif;
}

/** A JPEG whose last scan is repeated a hundred times. */
async function manyScans(): Promise<Buffer> {
  const jpeg = await image(900, 900).jpeg({ progressive: true }).toBuffer();
  const scan = jpeg.subarray(jpeg.lastIndexOf(Buffer.of(0xff, 0xda)), -2);
  return Buffer.concat([jpeg.subarray(0, -2), ...Array<Buffer>(100).fill(scan), jpeg.subarray(-2)]);
}

/** A square on a transparent background. */
const drawing = (colour: string, space = 'srgb', side = 50) =>
  sharp({ create: { width: side, height: side, channels: 4, background: colour } })
    .extend({ ...around((100 - side) / 2), background: '#0000' })
    .toColourspace(space)
    .png()
    .toBuffer();
const around = (edge: number) => ({ top: edge, bottom: edge, left: edge, right: edge });

/** Colour in the corner of a stored image, or null if it is transparent. */
async function groundOf(path: string): Promise<string | null> {
  const pixels = await sharp(join(settings.dataDir, path)).ensureAlpha().raw().toBuffer();
  return pixels[3] ? `#${pixels.toString('hex', 0, 3)}` : null;
}

describe('an uploaded image', () => {
  it('is returned upright, no larger than needed, and without the location where it was taken', async () => {
    const photo = await image(3000, 1000)
      .jpeg()
      .withExif({ IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '45/1 27/1 0/1' } })
      .withMetadata({ orientation: 6 })
      .toBuffer();
    expect(photo.includes('Exif')).toBe(true);
    const { url } = (await upload(guest, photo, 'reference', 'text/plain')).json();
    expect(url).toMatch(new RegExp(`^${settings.apiOrigin}/api/media/\\d+/media/[0-9a-f]{32}-853\\.webp$`));

    const served = await app.inject(new URL(url).pathname);
    expect(served.headers).toMatchObject({
      'content-type': 'image/webp',
      'x-content-type-options': 'nosniff',
      'cache-control': 'public, max-age=31536000, immutable',
    });
    expect(served.rawPayload.includes('EXIF')).toBe(false);
    const [stored] = await db.select().from(mediaFiles);
    expect(stored).toMatchObject({ width: 853, height: 2560, userId: null });
    expect(await acceptImage(db, url)).toBe(stored.path);
  });

  it('is available in every size that its URL promises', async () => {
    const { url } = (await upload(guest, await image(1000, 500).png().toBuffer())).json();
    const sizes = imageSizes(new URL(url).pathname);
    expect(sizes.map(({ width }) => width)).toEqual([160, 320, 640, 1000]);
    for (const { url: path, width } of sizes) {
      expect((await app.inject(path)).statusCode).toBe(200);
      const file = join(settings.dataDir, path.replace('/api', ''));
      expect(await sharp(file).metadata()).toMatchObject({ width, height: width / 2 });
    }
  });

  it('takes up no more space than the original, however noisy it is', async () => {
    const file = join(settings.dataDir, 'noise.jpg');
    const raw = { width: 2560, height: 1920, channels: 3 } as const;
    const { size } = await sharp(randomBytes(2560 * 1920 * 3), { raw })
      .jpeg({ quality: 90 })
      .toFile(file);
    expect((await convertImage(file, settings.dataDir)).bytes).toBeLessThan(size);
  });

  it('can be a PNG, a WebP or an AVIF', async () => {
    for (const format of ['png', 'webp', 'avif'] as const) {
      const file = await image(40, 30).toFormat(format).toBuffer();
      expect((await upload(guest, file)).statusCode).toBe(200);
    }
  });

  it.each([
    ['a black drawing', drawing('#000'), '#ffffff'],
    ['a black drawing in greyscale', drawing('#000', 'b-w'), '#ffffff'],
    ['a red drawing', drawing('#d11'), '#ffffff'],
    ['a white logo', drawing('#fff'), null],
    ['a golden drawing', drawing('#d4af37'), null],
    ['a photo with rounded corners', drawing('#222', 'srgb', 98), null],
  ])('gets a white background only if our pages would hide it: %s', async (_what, file, ground) => {
    const { url } = (await upload(guest, await file)).json();
    expect(await groundOf(new URL(url).pathname.replace('/api', ''))).toBe(ground);
  });

  it.each([
    ['a GIF', () => image(10, 10).gif().toBuffer(), 'IMAGE_TYPE'],
    ['an SVG', () => '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>', 'IMAGE_TYPE'],
    ['a text file', () => 'not a picture at all', 'IMAGE_TYPE'],
    ['a HEIC photo', () => '\0\0\0\x18ftypheic\0\0\0\0mif1heic', 'IMAGE_HEIC'],
    [
      'a truncated image',
      async () => (await image(900, 900).png().toBuffer()).subarray(0, 900),
      'IMAGE_TYPE',
    ],
    ['a file that is too large', () => Buffer.alloc(1024 * 1024 + 1), 'IMAGE_TOO_LARGE'],
    ['an image with too many pixels', () => image(10_000, 5_101).png().toBuffer(), 'IMAGE_TOO_LARGE'],
    ['an AVIF that takes seconds to decode', hugeAvif, 'IMAGE_TOO_LARGE'],
    ['a JPEG that takes minutes to decode', manyScans, 'IMAGE_TOO_LARGE'],
  ])('can’t be %s', async (_case, make, code) => {
    expect((await upload(guest, await make())).json().code).toBe(code);
  });

  it('isn’t reported as invalid when it can’t be stored', async () => {
    const stored = storeImage(db, '/no/such/folder', 'public/img/corpse-bride.webp', { kind: 'logo' });
    // Don't check the message: it may still be about an image that was refused earlier.
    await expect(stored).rejects.not.toBeInstanceOf(HttpError);
  });

  it('leaves no files behind when the disk is full', async () => {
    const files = () => readdirSync(join(settings.dataDir, 'media'), { recursive: true });
    const before = files();
    vi.spyOn(sharp.prototype, 'toFile').mockRejectedValueOnce(new Error('No space left on device'));
    const file = await image(1000, 500).png().toBuffer();
    expect((await upload(guest, file)).statusCode).toBe(500);
    expect(files()).toEqual(before);
    expect((await upload(guest, file)).statusCode).toBe(200);
    expect(files()).toHaveLength(before.length + 4);
  });

  it('is stored in any folder that exists, and in the old one if there is none', async () => {
    const dataDir = mkdtempSync(join(settings.dataDir, 'full-'));
    mkdirSync(join(dataDir, 'media'));
    // Files with the same names prevent all folders but the last one from being created.
    for (let folder = 0; folder < 255; folder++) writeFileSync(join(dataDir, `media/${folder}`), '');
    const full = await buildApp({ settings: { ...settings, dataDir }, db });
    const store = () => storeImage(db, dataDir, 'public/img/corpse-bride.webp', { kind: 'logo' });
    expect(await store()).toMatch('/media/255/media/');
    rmSync(join(dataDir, 'media/255'), { recursive: true });
    expect((await full.inject(`/api${await store()}`)).statusCode).toBe(200);
    await full.close();
  });

  it('shows whether the data folder belongs to the database', async () => {
    expect(await hasImages(db, settings.dataDir)).toBe(true);
    expect(await hasImages(db, '/no/such/folder')).toBe(false);
  });

  it('is refused if the upload is cut off', async () => {
    const headers = { 'content-type': 'multipart/form-data; boundary=x' };
    const payload = '--x\r\nContent-Disposition: form-data; name="file"; filename="a.png"\r\n\r\nPNG';
    const url = '/api/media/upload?kind=reference';
    expect((await app.inject({ method: 'POST', url, headers, payload })).json().code).toBe('INVALID');
  });

  it('can be uploaded without an account only for a project', async () => {
    const { browser, user } = await signUp(app);
    const file = await image(10, 10).png().toBuffer();
    expect((await upload(guest, file, 'logo')).statusCode).toBe(401);
    expect((await upload(browser, file, 'logo')).statusCode).toBe(200);
    expect((await db.select().from(mediaFiles)).at(-1)?.userId).toBe(user.id);
  });
});

it('accepts only our own images in a record', async () => {
  expect(await acceptImage(db, '/img/rose.webp')).toBe('/img/rose.webp');
  expect(await acceptImage(db, null)).toBeNull();
  const unknown = `${settings.apiOrigin}/api/media/${'0'.repeat(32)}.webp`;
  for (const url of [unknown, 'https://example.org/a.webp', '/img/../secret', 'javascript:alert(1)']) {
    await expect(acceptImage(db, url)).rejects.toThrow('IMAGE_UNKNOWN');
  }
});

it('looks for uses of an image without scanning the tables that grow with every request', async () => {
  const plan = await db.transaction(async (tx) => {
    // With so few rows, PostgreSQL would otherwise scan the tables despite their indexes.
    await tx.execute(sql`SET LOCAL enable_seqscan = off`);
    return tx.execute(sql`EXPLAIN ${namedAmong(['/media/a.webp'])}`);
  });
  const readWhole = JSON.stringify(plan.rows).match(/(?<=Seq Scan on )\w+/g);
  expect(readWhole).toContain('conventions');
  const growing = ['thread_items', 'submissions', 'project_references', 'portfolio_items', 'flash_designs'];
  expect(growing.filter((table) => readWhole?.includes(table))).toEqual([]);
});

it('gives an old image its background once, and replaces it wherever it is shown', async () => {
  const artist = await newArtist(db);
  const stored = async (file: Promise<Buffer>) => {
    const { url } = (await upload(guest, await image(100, 100).png().toBuffer())).json();
    const path = await acceptImage(db, url);
    writeFileSync(join(settings.dataDir, path), await file);
    await db.update(mediaFiles).set({ shownAs: null }).where(eq(mediaFiles.path, path));
    return { url, path };
  };
  const [black, white] = [await stored(drawing('#000')), await stored(drawing('#fff'))];
  const answerAttachments = [white.path, black.path];
  const { where } = await newRequest(db, artist);
  await db.update(submissions).set({ answerAttachments }).where(where);
  await db.update(artists).set({ logoUrl: black.path }).where(eq(artists.id, artist.id));

  await addMissingBackgrounds(db, settings.dataDir);
  const [{ logoUrl }] = await db.select().from(artists).where(eq(artists.id, artist.id));
  expect(logoUrl).not.toBe(black.path);
  expect(await groundOf(logoUrl ?? '')).toBe('#ffffff');
  const [answer] = await db.select().from(submissions).where(where);
  expect(answer.answerAttachments).toEqual([white.path, logoUrl]);

  // A page that was already open still has the old URL.
  expect(await acceptImage(db, black.url)).toBe(logoUrl);
  const files = await db.$count(mediaFiles);
  await addMissingBackgrounds(db, settings.dataDir);
  expect(await db.$count(mediaFiles)).toBe(files);

  await db.update(artists).set({ coverUrl: black.path }).where(eq(artists.id, artist.id));
  await db.update(mediaFiles).set({ checkedAt: isoNow(-2 * DAY) });
  await deleteUnusedImages(db, settings.dataDir);
  const [{ coverUrl }] = await db.select().from(artists).where(eq(artists.id, artist.id));
  expect(coverUrl).toBe(logoUrl);
  expect(existsSync(join(settings.dataDir, black.path))).toBe(false);
});
