/** No more is kept of an uploaded picture. */
export const LONGEST_SIDE = 2560;

/** An uploaded picture is also kept in these widths, as far as they are below its own. */
const WIDTHS = [160, 320, 640, 1280];

/** Its name ends with its width. Those from before that have one size only. */
const SIZED = /^(.*\/media\/[0-9a-f]{32}-)(\d+)\.webp$/;

/** The site's own drawings of designs, in either width. */
const DRAWN = /^(\/img\/flash-[a-z-]+?)(?:-320)?\.webp$/;

export interface PictureSize {
  readonly width: number;
  readonly url: string;
}

/** All sizes of an uploaded picture or a drawn design, the smallest first; none for any other address. */
export function pictureSizes(url: string | null | undefined): PictureSize[] {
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

/** What `srcset` takes, or null when there is nothing to choose from. */
export function pictureSrcset(url: string | null | undefined): string | null {
  return (
    pictureSizes(url)
      .map((size) => `${size.url} ${size.width}w`)
      .join(', ') || null
  );
}

/** The address for a small tile. */
export function pictureThumb<Address extends string | null | undefined>(url: Address): Address | string {
  return pictureSizes(url)[0]?.url ?? url;
}
