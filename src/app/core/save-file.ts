import { DOCUMENT } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { ServerFile } from './api/api-client.ts';
import { NATIVE_PLUGINS } from './native/plugins.ts';
import { PlatformService } from './platform.ts';

/** How long a browser may take to read what it saves. */
const READ_MS = 2000;

/** Hands the server's files over to the device. */
@Injectable({ providedIn: 'root' })
export class FileSaver {
  private readonly document = inject(DOCUMENT);
  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);

  /** Answers the name under which the person has it, or null when they closed the phone's share sheet. */
  async save(file: ServerFile): Promise<string | null> {
    // The web view of a phone saves no files, though most can share them. Where not, the phone's browser saves them.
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
