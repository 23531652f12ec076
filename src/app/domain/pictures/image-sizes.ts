/** Longest side of a stored image in pixels. Larger uploads are scaled down. */
export const LONGEST_SIDE = 2560;

/** Widths of the smaller copies that are stored with an uploaded image. Images are never enlarged. */
const WIDTHS = [160, 320, 640, 1280];

/**
 * URL of an uploaded image, which ends with the image's width. Older images have no width in their URL, and only one
 * size.
 */
const SIZED = /^(.*\/media\/[0-9a-f]{32}-)(\d+)\.webp$/;

/** URL of one of the site's own flash drawings, in either width. */
const DRAWN = /^(\/img\/flash-[a-z-]+?)(?:-320)?\.webp$/;

export interface ImageSize {
  readonly width: number;
  readonly url: string;
}

/** Returns all sizes of an uploaded image or a flash drawing, smallest first. Empty for other URLs. */
export function imageSizes(url: string | null | undefined): ImageSize[] {
  const [, design] = DRAWN.exec(url ?? '') ?? [];
  if (design) {
    return [
      { width: 320, url: `${design}-320.webp` },
      { width: 600, url: `${design}.webp` },
    ];
  }
  const [, name, full] = SIZED.exec(url ?? '') ?? [];
  if (!name) return [];
  const smaller = WIDTHS.filter((width) => width < Number(full));
  return [...smaller, Number(full)].map((width) => ({ width, url: `${name}${width}.webp` }));
}

/** Returns the value for `srcset`, or null if the image's sizes aren't known. */
export function imageSrcset(url: string | null | undefined): string | null {
  return (
    imageSizes(url)
      .map((size) => `${size.url} ${size.width}w`)
      .join(', ') || null
  );
}

/** Returns the URL of the smallest size, for small tiles. */
export function imageThumb<Address extends string | null | undefined>(url: Address): Address | string {
  return imageSizes(url)[0]?.url ?? url;
}
