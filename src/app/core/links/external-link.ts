import { Directive, booleanAttribute, inject, input } from '@angular/core';
import { PlatformService } from '../device/platform.ts';
import { attempt, NATIVE_PLUGINS } from '../native/plugins.ts';

/** External link: opens in a new tab or, in the native app, in the in-app browser. */
@Directive({
  selector: 'a[vlExternal]',
  host: {
    '[attr.target]': "outside() ? '_blank' : null",
    '[attr.rel]': "outside() ? 'noopener noreferrer' : null",
    '(click)': 'follow($event)',
  },
})
export class ExternalLink {
  /** False for links that the device handles itself, such as an email address. */
  readonly outside = input(true, { alias: 'vlExternal', transform: booleanAttribute });

  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);

  protected follow(event: Event): void {
    if (!this.outside() || !this.isNative()) return;
    event.preventDefault();
    const { href } = event.currentTarget as HTMLAnchorElement;
    void attempt(async () => {
      const { Browser } = await this.plugins.browser();
      await Browser.open({ url: href });
    });
  }
}
