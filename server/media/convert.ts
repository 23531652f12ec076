import { writeFile } from 'node:fs/promises';
import sharp, { type OutputInfo } from 'sharp';
import { Refusal } from '../errors.ts';

const MAX_PIXELS = 50_000_000;
const MAX_SIDE = 2560;

// The content alone says what a file is, and for anything but these four there is nothing here to read it.
sharp.block({ operation: ['VipsForeignLoad'] });
sharp.unblock({
  operation: ['Png', 'Jpeg', 'Webp', 'Heif'].map((format) => `VipsForeignLoad${format}File`),
});

/** Decoding fills the memory and the threads that passwords need too: the others wait for their turn. */
const AT_ONCE = 2;
let working = 0;
const waiting: (() => void)[] = [];

/**
 * Writes the picture anew as WebP: upright, no larger than a screen can use, and free of what a camera notes
 * down, such as the place.
 */
export async function convertPicture(file: string, target: string): Promise<OutputInfo> {
  while (working >= AT_ONCE) await new Promise<void>((resolve) => waiting.push(resolve));
  working++;
  try {
    const picture = sharp(file, { limitInputPixels: false, failOn: 'error' });
    const { width, height } = await picture.metadata().catch(refuseType);
    if (width * height > MAX_PIXELS) throw new Refusal('IMAGE_TOO_LARGE');
    const { data, info } = await picture
      .autoOrient()
      .resize({ width: MAX_SIDE, height: MAX_SIDE, fit: 'inside', withoutEnlargement: true })
      // Half the time of the usual effort, for files a twentieth larger.
      .webp({ quality: 82, effort: 2 })
      .toBuffer({ resolveWithObject: true })
      .catch(refuseType);
    // Apart from the rest: a full disk is no fault of the picture's.
    await writeFile(target, data);
    return info;
  } finally {
    working--;
    waiting.shift()?.();
  }
}

function refuseType(): never {
  throw new Refusal('IMAGE_TYPE');
}
