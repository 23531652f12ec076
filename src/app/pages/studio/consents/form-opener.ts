import { DOCUMENT, Injectable, inject } from '@angular/core';
import { firstValueFrom, type Observable } from 'rxjs';
import type { UrlAnswer } from '../../../../../contract/shared.ts';
import { PlatformService } from '../../../core/device/platform.ts';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { parseUrl } from '../../../domain/contacts/web-link.ts';

/** How long the frame stays in the DOM after printing, because the browser may still be reading it. */
const READ_MS = 1000;

/**
 * Opens forms outside the app, to be filled in or printed. Call these methods directly in the click handler:
 * otherwise the browser blocks the new tab.
 */
@Injectable({ providedIn: 'root' })
export class FormOpener {
  private readonly document = inject(DOCUMENT);
  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);

  async follow(link: Observable<UrlAnswer>): Promise<void> {
    if (this.isNative()) {
      const { url } = await firstValueFrom(link);
      const { Browser } = await this.plugins.browser();
      await Browser.open({ url });
      return;
    }
    const tab = open('', '_blank');
    try {
      const { url } = await firstValueFrom(link);
      (tab ?? window).location.href = this.onThisOrigin(url);
    } catch (error) {
      tab?.close();
      throw error;
    }
  }

  /**
   * Prints a form in a new tab, or in a hidden frame if no tab can be opened. The native app opens `link` in
   * the phone's browser, because its web view can't print. Returns false if it is unknown whether the tab has
   * loaded the form.
   */
  async print(address: string, sheet: Observable<string>, link: Observable<UrlAnswer>): Promise<boolean> {
    if (this.isNative()) await this.follow(link);
    else if (open(address, '_blank')) return false;
    else this.printInFrame(await firstValueFrom(sheet));
    return true;
  }

  /** Replaces the link's origin with the current one, because the site may have several host names. */
  private onThisOrigin(url: string): string {
    const link = parseUrl(url);
    return link ? location.origin + link.pathname + link.search + link.hash : url;
  }

  private printInFrame(sheet: string): void {
    const frame = this.document.createElement('iframe');
    // The frame has the app's origin and contains text typed by clients, so it must not run scripts.
    frame.setAttribute('sandbox', 'allow-same-origin allow-modals');
    frame.setAttribute('aria-hidden', 'true');
    frame.style.cssText =
      'position: fixed; right: 0; bottom: 0; width: 0; height: 0; border: 0; visibility: hidden';
    frame.srcdoc = sheet;
    frame.addEventListener('load', () => {
      try {
        frame.contentWindow?.focus();
        frame.contentWindow?.print();
      } finally {
        setTimeout(() => frame.remove(), READ_MS);
      }
    });
    this.document.body.append(frame);
  }
}
