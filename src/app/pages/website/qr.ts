import {
  Component,
  DOCUMENT,
  DestroyRef,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { Environment } from '../../core/device/platform.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { normalizeSourceCode } from '../../domain/preregistration.ts';
import { translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Logo } from '../../ui/logo.ts';
import { qrDataUrl } from '../../ui/qr-data-url.ts';
import { Tr } from '../../ui/tr.ts';
import { keepScreenOn } from './wake-lock.ts';

const SIZE = 1024;

/** WebKit's prefixed names, which iPads still need. */
interface WebKitDocument {
  readonly webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?(): void;
}
interface WebKitElement {
  webkitRequestFullscreen?(): void;
}

/**
 * Page with a QR code for a screen or a poster at a trade fair. The code leads artists to the
 * pre-registration, or to their sign-up once the marketplace is open.
 */
@Component({
  selector: 'vl-page-qr',
  imports: [Button, Logo, RouterLink, Tr],
  templateUrl: './qr.html',
  styleUrl: './qr.css',
})
export class QrStandPage {
  /** Campaign code of the fair. */
  readonly src = input<string>();

  private readonly document: Document & WebKitDocument = inject(DOCUMENT);
  /** Only known in the browser, because the site may have several domains. */
  private readonly origin = signal('');
  protected readonly image = signal<string | null>(null);
  protected readonly failed = signal(false);
  private readonly target = computed(() => {
    const origin = this.origin();
    return origin && `${origin}/?src=${normalizeSourceCode(this.src()) ?? 'fiera'}`;
  });
  protected readonly shown = computed(() => this.origin().replace(/^https?:\/\/(www\.)?/, ''));
  protected readonly size = SIZE;
  protected readonly canPreRegister = Environment.preregistration;

  constructor() {
    const destroyed = inject(DestroyRef);
    inject(SeoService).apply({
      title: `${translate('QR fiera')} · Vellora`,
      description: translate('Inquadra e pre-registrati in 30 secondi.'),
      path: '/qr',
      noIndex: true,
    });
    afterNextRender(() => {
      this.origin.set(this.document.location.origin);
      qrDataUrl(this.target(), SIZE).then(
        (image) => this.image.set(image),
        () => this.failed.set(true),
      );
      destroyed.onDestroy(keepScreenOn(this.document));
    });
  }

  protected fullscreen(): void {
    const page: HTMLElement & WebKitElement = this.document.documentElement;
    if (this.document.fullscreenElement ?? this.document.webkitFullscreenElement) {
      if (this.document.exitFullscreen) void this.document.exitFullscreen();
      else this.document.webkitExitFullscreen?.();
    } else if (page.requestFullscreen) {
      page.requestFullscreen().catch(() => undefined);
    } else {
      page.webkitRequestFullscreen?.();
    }
  }

  protected print(): void {
    this.document.defaultView?.print();
  }
}
