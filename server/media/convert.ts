import { randomBytes, randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { open, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import sharp, { type FlattenOptions, type Raw } from 'sharp';
import { LONGEST_SIDE, imageSizes } from '../../src/app/domain/pictures/image-sizes.ts';
import { HttpError } from '../base/errors.ts';
import { fairQueue } from '../base/fair-queue.ts';

/** Photos of a "50 megapixel" camera have up to 50.4 million pixels. */
const MAX_PIXELS = 51_000_000;
/** Decoding an AVIF takes ten times as long, and a file of one kilobyte can claim any number of pixels. */
const MAX_AVIF_PIXELS = 20_000_000;
/**
 * Maximum number of scans in a JPEG. Each one is decoded across the whole image. Cameras and programs write
 * up to twenty.
 */
const MAX_SCANS = 100;

/**
 * Total size in bytes above which an image is saved at lower quality. Sharp photos stay below it, so only
 * noise is lost.
 */
const HEAVY = 4_000_000;

/**
 * Images are spread over many folders, because a single one is full after a few million files. Installed apps
 * find the sizes of an image by the last `media` in its path.
 */
export const IMAGE_FOLDERS = Array.from({ length: 256 }, (_, index) => `/media/${index}/media`);

/** Picks a random folder among those that exist. If none could be created, returns the old one. */
function pickFolder(dataDir: string): string {
  const start = randomInt(IMAGE_FOLDERS.length);
  const inTurn = [...IMAGE_FOLDERS.slice(start), ...IMAGE_FOLDERS.slice(0, start)];
  return inTurn.find((folder) => existsSync(join(dataDir, folder))) ?? '/media';
}

const PAPER = '#fff';
/** Background colour of our pages. */
const PAGE = '#20231c';

// Recognise files by their content alone, and load no decoder but those of these four formats.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['Png', 'Jpeg', 'Webp', 'Heif'].map((format) => `VipsForeignLoad${format}File`),
});

/**
 * Limits parallel conversions, because decoding uses a lot of memory and the same threads as password
 * hashing.
 */
const inTurn = fairQueue(2);

interface ConvertedImage {
  readonly path: string;
  readonly width: number;
  readonly height: number;
  readonly bytes: number;
}

/**
 * Converts an image to WebP, in every size that pages use: upright, no larger than a screen can show, and
 * without camera metadata such as the location.
 */
export const convertImage = (file: string, dataDir: string): Promise<ConvertedImage> =>
  inTurn(() => convert(file, dataDir));

async function convert(file: string, dataDir: string): Promise<ConvertedImage> {
  if (await isHeic(file)) throw new HttpError('IMAGE_HEIC');
  const image = sharp(file, { limitInputPixels: false, failOn: 'error' });
  const { format, width: wide, height: high } = await image.metadata().catch(refuseType);
  const isTooLarge =
    wide * high > (format === 'heif' ? MAX_AVIF_PIXELS : MAX_PIXELS) ||
    (format === 'jpeg' && countScans(await readFile(file)) > MAX_SCANS);
  if (isTooLarge) throw new HttpError('IMAGE_TOO_LARGE');
  const { data, info } = await image
    .autoOrient()
    .resize({ width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true })
    .raw()
    .toBuffer({ resolveWithObject: true })
    .catch(refuseType);

  const { width, height, channels } = info;
  const background = channels === 4 ? await backgroundFor(data, { width, height, channels }) : false;
  const path = `${pickFolder(dataDir)}/${randomBytes(16).toString('hex')}-${width}.webp`;
  // Separate from decoding, so that a full disk isn't reported as an invalid image.
  const writeSizes = async (quality: number) => {
    const writing = imageSizes(path).map((size) =>
      sharp(data, { raw: { width, height, channels } })
        .flatten(background)
        .resize({ width: size.width })
        // Takes half the time of the default effort, for files that are 5% larger.
        .webp({ quality, effort: 2 })
        .toFile(join(dataDir, size.url)),
    );
    const sizes = await Promise.all(writing).catch(async (error) => {
      // Delete the files already written. They have no record, so no job would ever delete them, and every
      // retry would take up more of a full disk.
      await Promise.allSettled(writing);
      await removeImage(path, dataDir);
      throw error;
    });
    return sizes.reduce((sum, { size }) => sum + size, 0);
  };
  let bytes = await writeSizes(82);
  if (bytes > HEAVY) bytes = await writeSizes(40);
  return { path, width, height, bytes };
}

/** Deletes the files of all sizes of an image. */
export async function removeImage(path: string, dataDir: string): Promise<void> {
  // Old images have only one size.
  const files = new Set([path, ...imageSizes(path).map(({ url }) => url)]);
  await Promise.all([...files].map((file) => rm(join(dataDir, file), { force: true })));
}

/** Whether a stored image would get a background if it were uploaded today. */
export async function lacksBackground(file: string): Promise<boolean> {
  const image = sharp(file);
  if (!(await image.metadata()).hasAlpha) return false;
  const { data, info } = await image.raw().toBuffer({ resolveWithObject: true });
  return (await backgroundFor(data, info)) !== false;
}

/**
 * Returns the background that a transparent image needs. Drawings are made for white paper: on our dark pages
 * their lines would be invisible. Light images, such as a white or golden logo, stay as they are. So do
 * images with hardly any transparency, such as a photo with round corners.
 */
async function backgroundFor(data: Buffer, raw: Raw): Promise<FlattenOptions | false> {
  const { channels } = await sharp(data, { raw }).stats();
  if (channels[3].mean > 0.95 * 255) return false;
  const [onPaper, onPage] = await Promise.all([PAPER, PAGE].map((ground) => contrastOn(ground, data, raw)));
  return onPage < 1.5 * onPaper && { background: PAPER };
}

/** How well the image stands out against this background. */
async function contrastOn(background: string, data: Buffer, raw: Raw): Promise<number> {
  const grey = await sharp(data, { raw }).flatten({ background }).greyscale().raw().toBuffer();
  const { channels } = await sharp(grey, { raw: { ...raw, channels: 1 } }).stats();
  return channels[0].stdev;
}

/** Whether the file is a HEIC image. Phones write them by default, but nothing here can decode them. */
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
    // These markers occur within a scan and have no length. All others start with their length.
    const hasLength = marker > 0x01 && marker < 0xff && (marker < 0xd0 || marker > 0xd7);
    at = jpeg.indexOf(0xff, at + (hasLength ? 2 + jpeg.readUInt16BE(at + 2) : 1));
  }
  return scans;
}

function refuseType(): never {
  throw new HttpError('IMAGE_TYPE');
}
