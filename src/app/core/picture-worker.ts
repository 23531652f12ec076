import { LONGEST_SIDE } from '../domain/picture-sizes.ts';

/** Draws a picture as large as the server keeps it, apart from the page, which would stand still meanwhile. */
async function draw(file: Blob): Promise<Blob | null> {
  const picture = await createImageBitmap(file);
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map((side) => Math.round(side * scale));
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) return null;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, width, height);
  picture.close();
  // A JPEG has no gaps. Where memory is short, browsers draw nothing at all and say nothing.
  // Where a whole picture is drawn smaller, Safari's engine leaves some pixels at 254.
  const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer);
  const isWhole = pixels.every((pixel) => pixel >>> 24 > 250);
  return isWhole ? context.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }) : null;
}

addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  void draw(data).then(postMessage, () => postMessage(null));
});
