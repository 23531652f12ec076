/** One at a time: each fills the memory of an old phone. */
let last: Promise<unknown> = Promise.resolve();

/** Drawing a camera's photo takes a slow phone some seconds. Whatever takes longer doesn't come any more. */
const LONGEST_MS = 20_000;

/**
 * The picture as large as the server keeps it: a camera's own takes a minute on a weak line. What can't be drawn here, or is
 * hardly lighter then, stays as it is.
 */
export function lighterPicture(file: Blob): Promise<Blob> {
  const drawn = last.then(() => draw(file)).catch(() => null);
  last = drawn;
  return drawn.then((picture) => (picture && picture.size < file.size / 2 ? picture : file));
}

async function draw(file: Blob): Promise<Blob | null> {
  const worker = new Worker(new URL('./picture-worker.ts', import.meta.url), { type: 'module' });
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
