import { DOCUMENT } from '@angular/common';
import { Injectable, inject } from '@angular/core';
import { PlatformService } from './platform.ts';

/** How long a browser may take to read what it saves. */
const READ_MS = 2000;

/** Hands a file over to the device. */
@Injectable({ providedIn: 'root' })
export class FileSaver {
  private readonly document = inject(DOCUMENT);
  private readonly platform = inject(PlatformService);

  /** The web view of a phone saves no files, though most can share them. Where not, its browser must fetch them. */
  canSave(): boolean {
    return !this.platform.isNative() || shareable(new Blob(), 'file.json') !== null;
  }

  /** Fails when the person closes the phone's share sheet. */
  async save(content: Blob, name: string): Promise<void> {
    const file = this.platform.isNative() ? shareable(content, name) : null;
    if (file) await navigator.share({ files: [file], title: name });
    else this.download(content, name);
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

function shareable(content: Blob, name: string): File | null {
  if (typeof File !== 'function' || typeof navigator.share !== 'function') return null;
  const file = new File([content], name, { type: content.type || 'application/json' });
  return (navigator.canShare?.({ files: [file] }) ?? true) ? file : null;
}
