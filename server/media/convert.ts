import { randomBytes, randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { open, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import sharp, { type FlattenOptions, type Raw } from 'sharp';
import { LONGEST_SIDE, pictureSizes } from '../../src/app/domain/picture-sizes.ts';
import { Refusal } from '../base/errors.ts';
import { turnsOf } from '../base/turns.ts';

/** What cameras call 50 megapixels is up to 50.4 million. */
const MAX_PIXELS = 51_000_000;
/** An AVIF takes ten times as long, and a file of one kilobyte can hold as many pixels as it likes. */
const MAX_AVIF_PIXELS = 20_000_000;
/** Each scan of a JPEG goes over the whole picture. Cameras and programs write up to twenty. */
const MAX_SCANS = 100;

/** All sizes of a sharp photo take less. What goes beyond is noise, which nobody misses. */
const HEAVY = 4_000_000;

/** A single one is full at some million names. Installed apps find the sizes of a picture by the last `media` in its path. */
export const PICTURE_FOLDERS = Array.from({ length: 256 }, (_, index) => `/media/${index}/media`);

/** Any that is there. Where none could be made, the old place takes what still fits. */
function pickFolder(dataDir: string): string {
  const start = randomInt(PICTURE_FOLDERS.length);
  const inTurn = [...PICTURE_FOLDERS.slice(start), ...PICTURE_FOLDERS.slice(0, start)];
  return inTurn.find((folder) => existsSync(join(dataDir, folder))) ?? '/media';
}

const PAPER = '#fff';
/** What our pages have under a picture. */
const PAGE = '#20231c';

// The content alone says what a file is, and for anything but these four there is nothing here to read it.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['Png', 'Jpeg', 'Webp', 'Heif'].map((format) => `VipsForeignLoad${format}File`),
});

/** Decoding fills the memory and the threads that passwords need too: the others wait for their turn. */
const inTurn = turnsOf(2);

interface ConvertedPicture {
  readonly path: string;
  readonly width: number;
  readonly height: number;
  readonly bytes: number;
}

/**
 * Writes the picture anew as WebP, in every size that pages ask for: upright, no larger than a screen can use,
 * and free of what a camera notes down, such as the place.
 */
export const convertPicture = (file: string, dataDir: string): Promise<ConvertedPicture> =>
  inTurn(() => convert(file, dataDir));

async function convert(file: string, dataDir: string): Promise<ConvertedPicture> {
  if (await isHeic(file)) throw new Refusal('IMAGE_HEIC');
  const picture = sharp(file, { limitInputPixels: false, failOn: 'error' });
  const { format, width: wide, height: high } = await picture.metadata().catch(refuseType);
  const isTooLarge =
    wide * high > (format === 'heif' ? MAX_AVIF_PIXELS : MAX_PIXELS) ||
    (format === 'jpeg' && countScans(await readFile(file)) > MAX_SCANS);
  if (isTooLarge) throw new Refusal('IMAGE_TOO_LARGE');
  const { data, info } = await picture
    .autoOrient()
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch(refuseType);

  const { width, height, channels } = info;
  const ground = channels === 4 ? await groundFor(data, { width, height, channels }) : false;
  const path = `${pickFolder(dataDir)}/${randomBytes(16).toString('hex')}-${width}.webp`;
  // Apart from the reading: a full disk is no fault of the picture's.
  const writeSizes = async (quality: number) => {
    const writing = pictureSizes(path).map((size) =>
      sharp(data, { raw: { width, height, channels } })
        .flatten(ground)
        .resize({ width: size.width })
        // Half the time of the usual effort, for files a twentieth larger.
        .webp({ quality, effort: 2 })
        .toFile(join(dataDir, size.url)),
    );
    const sizes = await Promise.all(writing).catch(async (error) => {
      // What was written already has no record. Every new try would take a little more of a full disk, for good.
      await Promise.allSettled(writing);
      await removePicture(path, dataDir);
      throw error;
    });
    return sizes.reduce((sum, { size }) => sum + size, 0);
  };
  let bytes = await writeSizes(82);
  if (bytes > HEAVY) bytes = await writeSizes(40);
  return { path, width, height, bytes };
}

/** Removes the files of all its sizes. */
export async function removePicture(path: string, dataDir: string): Promise<void> {
  // Those from before there were sizes have one file.
  const files = new Set([path, ...pictureSizes(path).map(({ url }) => url)]);
  await Promise.all([...files].map((file) => rm(join(dataDir, file), { force: true })));
}

/** Whether a stored picture would get a ground if it came today. */
export async function lacksGround(file: string): Promise<boolean> {
  const picture = sharp(file);
  if (!(await picture.metadata()).hasAlpha) return false;
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  return (await groundFor(data, info)) !== false;
}

/**
 * Drawings without a ground are made for paper: on our dark pages their lines would be invisible. What is light stays as
 * it is, such as a white or a golden logo, and so does what has hardly any gap, such as a photo with round corners.
 */
async function groundFor(data: Buffer, raw: Raw): Promise<FlattenOptions | false> {
  const { channels } = await sharp(data, { raw }).stats();
  if (channels[3].mean > 0.95 * 255) return false;
  const [onPaper, onPage] = await Promise.all([PAPER, PAGE].map((ground) => contrastOn(ground, data, raw)));
  return onPage < 1.5 * onPaper && { background: PAPER };
}

/** How much there is to see of it. */
async function contrastOn(background: string, data: Buffer, raw: Raw): Promise<number> {
  const grey = await sharp(data, { raw }).flatten({ background }).greyscale().raw().toBuffer();
  const { channels } = await sharp(grey, { raw: { ...raw, channels: 1 } }).stats();
  return channels[0].stdev;
}

/** What phones write unless they are asked for something else, in a form that nothing here can read. */
async function isHeic(file: string): Promise<boolean> {
  const handle = await open(file);
  try {
    const { buffer } = await handle.read(Buffer.alloc(12), 0, 12, 0);
    return /^ftyp(hei|hev)[cmsx]$/.test(buffer.toString('latin1', 4));
  } finally {
    await handle.close();
  }
}

function countScans(jpeg: Buffer): number {
  let scans = 0;
  let at = jpeg.indexOf(0xff, 2);
  while (at !== -1 && at + 3 < jpeg.length) {
    const marker = jpeg[at + 1];
    if (marker === 0xd9) break;
    if (marker === 0xda) scans++;
    // Within a scan these are data. Everything else begins with its own length.
    const hasLength = marker > 0x01 && marker < 0xff && (marker < 0xd0 || marker > 0xd7);
    at = jpeg.indexOf(0xff, at + (hasLength ? 2 + jpeg.readUInt16BE(at + 2) : 1));
  }
  return scans;
}

function refuseType(): never {
  throw new Refusal('IMAGE_TYPE');
}
