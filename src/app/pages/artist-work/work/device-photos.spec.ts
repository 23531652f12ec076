import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { DevicePhotos } from './device-photos.ts';

afterEach(() => vi.unstubAllGlobals());

function launch(chooseFromGallery: () => Promise<unknown>) {
  const camera = async () => ({ Camera: { chooseFromGallery }, MediaTypeSelection: { Photo: 0 } });
  TestBed.configureTestingModule({ providers: [{ provide: NATIVE_PLUGINS, useValue: { camera } }] });
  return TestBed.inject(DevicePhotos);
}

it('returns only the chosen photos that can be read', async () => {
  const answers: Record<string, Response> = {
    a: new Response('a', { headers: { 'Content-Type': 'image/jpeg' } }),
    b: new Response('', { status: 404 }),
  };
  vi.stubGlobal('fetch', async (path: string) => answers[path] ?? Promise.reject(new Error('gone')));
  const device = launch(async () => ({ results: [{ webPath: 'a' }, { webPath: 'b' }, { webPath: 'c' }] }));
  expect(await device.galleryPhotos(10)).toMatchObject([{ name: 'lavoro.jpg', type: 'image/jpeg', size: 1 }]);
});

it('returns no photos if the user cancels', async () => {
  const device = launch(() => Promise.reject(new Error('cancelled')));
  expect(await device.galleryPhotos(10)).toEqual([]);
});
