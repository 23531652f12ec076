import { inject, Injectable } from '@angular/core';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';

const SIZE = { quality: 85, targetWidth: 2000, targetHeight: 2000, correctOrientation: true };

/** The phone's camera and photo library. Returns an empty list if the user cancels. */
@Injectable({ providedIn: 'root' })
export class DevicePhotos {
  private readonly plugins = inject(NATIVE_PLUGINS);

  async cameraPhoto(): Promise<Blob[]> {
    try {
      const { Camera } = await this.plugins.camera();
      return await readAll([await Camera.takePhoto(SIZE)]);
    } catch {
      return [];
    }
  }

  async galleryPhotos(limit: number): Promise<Blob[]> {
    try {
      const { Camera, MediaTypeSelection } = await this.plugins.camera();
      const { results } = await Camera.chooseFromGallery({
        mediaType: MediaTypeSelection.Photo,
        allowMultipleSelection: true,
        limit,
      });
      return await readAll(results.slice(0, limit));
    } catch {
      return [];
    }
  }
}

/** Skips photos that can't be read. */
async function readAll(photos: readonly { readonly webPath?: string }[]): Promise<Blob[]> {
  const read = await Promise.all(photos.map(({ webPath = '' }) => blobFromPath(webPath)));
  return read.filter((photo) => photo !== null);
}

async function blobFromPath(path: string): Promise<Blob | null> {
  try {
    const answer = await fetch(path);
    if (!answer.ok) return null;
    const photo = await answer.blob();
    return new File([photo], 'lavoro.jpg', { type: photo.type });
  } catch {
    return null;
  }
}
