import { LONGEST_SIDE } from '../../domain/pictures/image-sizes.ts';

/**
 * Scales an image down to the largest size that the server stores. Runs in a worker, so that the page doesn't
 * freeze.
 */
async function draw(file: Blob): Promise<Blob | null> {
  const image = await createImageBitmap(file);
  const scale = Math.min(1, LONGEST_SIDE / Math.max(image.width, image.height));
  const [width, height] = [image.width, image.height].map((side) => Math.round(side * scale));
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) return null;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  image.close();
  // Discard the scaled image if it has transparent pixels. It may be a drawing, whose transparency a JPEG would
  // lose. Or memory is short: browsers then draw nothing and report no error. The limit isn't 255, because
  // WebKit leaves some pixels at 254 when it scales an image.
  const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer);
  const isWhole = pixels.every((pixel) => pixel >>> 24 > 250);
  return isWhole ? context.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 }) : null;
}

addEventListener('message', ({ data }: MessageEvent<Blob>) => {
  void draw(data).then(postMessage, () => postMessage(null));
});
