import { imageSizes } from './image-sizes.ts';

/** Chat apps leave out preview images that are too large. */
const WIDEST = 1280;

/** Returns the URL of a size that is suitable for link previews. */
export function linkPreviewImage(url: string | null | undefined): string | null | undefined {
  return imageSizes(url).findLast(({ width }) => width <= WIDEST)?.url ?? url;
}
