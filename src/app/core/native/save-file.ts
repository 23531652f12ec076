import { DOCUMENT } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { ServerFile } from '../api/api-client.ts';
import { PlatformService } from '../device/platform.ts';
import { NATIVE_PLUGINS } from './plugins.ts';

/** Delay before a download's object URL is revoked, so that the browser can read it first. */
const READ_MS = 2000;

/** Saves files from the server on the device: as a download or, in the native app, through the share sheet. */
@Injectable({ providedIn: 'root' })
export class FileSaver {
  private readonly document = inject(DOCUMENT);
  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);

  /** Resolves to the name of the saved file, or to null if the user closed the share sheet. */
  async save(file: ServerFile): Promise<string | null> {
    // The native app's web view can't download files, but usually it can share them. If not, open the file in
    // the phone's browser.
    if (this.isNative() && !shareable(new Blob(), file.name)) return this.openInBrowser(file);
    const { blob, name } = await firstValueFrom(file.content());
    const shared = this.isNative() && shareable(blob, name);
    if (!shared) this.download(blob, name);
    else if (!(await isTaken(shared))) return null;
    return name;
  }

  private async openInBrowser({ name, link }: ServerFile): Promise<string> {
    const { url } = await firstValueFrom(link());
    const { Browser } = await this.plugins.browser();
    await Browser.open({ url });
    return name;
  }

  private download(content: Blob, name: string): void {
    const link = this.document.createElement('a');
    link.href = URL.createObjectURL(content);
    link.download = name;
    link.rel = 'noopener';
    this.document.body.append(link);
    link.click();
    link.remove();
    setTimeout(() => URL.revokeObjectURL(link.href), READ_MS);
  }
}

const isTaken = (file: File) =>
  navigator.share({ files: [file], title: file.name }).then(
    () => true,
    () => false,
  );

function shareable(content: Blob, name: string): File | null {
  if (typeof File !== 'function' || typeof navigator.share !== 'function') return null;
  const file = new File([content], name, { type: content.type || 'application/json' });
  return (navigator.canShare?.({ files: [file] }) ?? true) ? file : null;
}
