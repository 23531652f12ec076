import { DOCUMENT, Injectable, inject } from '@angular/core';
import { PlatformService } from '../../../core/device/platform.ts';
import { attempt, NATIVE_PLUGINS } from '../../../core/native/plugins.ts';

/** Opens the payment page of a deposit in a separate window. */
@Injectable({ providedIn: 'root' })
export class PaymentWindow {
  private readonly window = inject(DOCUMENT).defaultView;
  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);

  /**
   * Opens a blank window for the payment page. Browsers only allow that during the tap itself, before the
   * server has responded. Not needed in the phone app, which opens the phone's browser.
   */
  prepare(): Window | null {
    if (this.isNative()) return null;
    const blank = this.window?.open('', '_blank') ?? null;
    if (blank) blank.opener = null;
    return blank;
  }

  show(page: string, prepared: Window | null): void {
    if (this.isNative()) {
      void attempt(async () => {
        const { Browser } = await this.plugins.browser();
        await Browser.open({ url: page });
      });
    } else if (prepared && !prepared.closed) {
      prepared.location.replace(page);
    } else {
      this.window?.open(page, '_blank', 'noopener,noreferrer');
    }
  }
}
