/**
 * The last image in the queue. Images are resized one at a time, because each can fill the memory of an old
 * phone.
 */
let last: Promise<unknown> = Promise.resolve();

/** Timeout for resizing an image. A slow phone takes some seconds for a photo. */
const LONGEST_MS = 20_000;

/**
 * Scales an image down before its upload: an original photo takes a minute on a slow connection. Returns the
 * original if resizing fails, or saves less than half of its size.
 */
export function compressImage(file: Blob): Promise<Blob> {
  const drawn = last.then(() => draw(file)).catch(() => null);
  last = drawn;
  return drawn.then((image) => (image && image.size < file.size / 2 ? image : file));
}

async function draw(file: Blob): Promise<Blob | null> {
  const worker = new Worker(new URL('./image-worker.ts', import.meta.url), { type: 'module' });
  try {
    return await new Promise((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<Blob | null>) => resolve(data);
      worker.onerror = reject;
      setTimeout(reject, LONGEST_MS);
      worker.postMessage(file);
    });
  } finally {
    worker.terminate();
  }
}
