/**
 * Stores the images of unsent messages on the device, so that they survive closing the page. Uses the
 * browser's cache storage, which may be unavailable or cleared: the image is lost then.
 */
export const unsentImages = {
  keep: (id: string, image: Blob) => use((store) => store.put(addressOf(id), new Response(image))),

  get: (id: string): Promise<Blob | null> =>
    use(async (store) => (await store.match(addressOf(id)))?.blob() ?? null),

  drop: (id: string) => use((store) => store.delete(addressOf(id))),

  keepOnly: (ids: readonly string[]) =>
    use(async (store) => {
      const wanted = ids.map((id) => addressOf(id));
      const others = (await store.keys()).filter(({ url }) => !wanted.includes(new URL(url).pathname));
      await Promise.all(others.map((other) => store.delete(other)));
    }),
};

const addressOf = (id: string) => `/unsent-pictures/${id}`;

async function use<T>(work: (store: Cache) => Promise<T>): Promise<T | null> {
  try {
    return await work(await caches.open('vellora.unsent-pictures'));
  } catch {
    return null;
  }
}
