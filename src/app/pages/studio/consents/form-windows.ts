import { DOCUMENT, Injectable, inject } from '@angular/core';
import { firstValueFrom, type Observable } from 'rxjs';
import type { UrlAnswer } from '../../../../../contract/shared.ts';
import { NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { PlatformService } from '../../../core/platform.ts';
import { parseUrl } from '../../../domain/web-link.ts';

/** How long a browser may take to read what it prints. */
const READ_MS = 1000;

/**
 * Opens what is filled in or printed beside the app. Both are to be called within the tap: later a browser would
 * refuse the new tab.
 */
@Injectable({ providedIn: 'root' })
export class FormWindows {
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
   * In a tab that prints itself, or else through a frame that nobody sees. The web view of a phone prints nothing: there
   * the phone's browser does, behind a link of its own. False when nobody here knows whether the tab has got its sheet.
   */
  async print(address: string, sheet: Observable<string>, link: Observable<UrlAnswer>): Promise<boolean> {
    if (this.isNative()) await this.follow(link);
    else if (open(address, '_blank')) return false;
    else this.printInFrame(await firstValueFrom(sheet));
    return true;
  }

  /** The studio may have come by another name of the site than the one in its links. */
  private onThisOrigin(url: string): string {
    const link = parseUrl(url);
    return link ? location.origin + link.pathname + link.search + link.hash : url;
  }

  private printInFrame(sheet: string): void {
    const frame = this.document.createElement('iframe');
    // It stands on the app's own origin and holds what strangers have typed: no script may run in it.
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
