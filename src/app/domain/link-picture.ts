import { pictureSizes } from './picture-sizes.ts';

/** Chats leave out the picture of a link that is too heavy. */
const WIDEST = 1280;

/** The size of a picture that stands for its page where the page's link is shared. */
export function linkPicture(url: string | null | undefined): string | null | undefined {
  return pictureSizes(url).findLast(({ width }) => width <= WIDEST)?.url ?? url;
}
