import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Environment, WEB_ORIGIN } from '../../core/device/platform.ts';
import { SeoService, breadcrumbJsonLd } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { LOCALES, LOCALE_NAMES } from '../../domain/locales.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Tr } from '../../ui/tr.ts';
import { KeyValueList } from '../../ui/key-values.ts';
import { StoreBadges } from './store-badges.ts';

const TEST_APK_URL = `${WEB_ORIGIN}/download/vellora-test.apk`;
/** Not translated: each language is listed under its own name ("Italiano", "English"). */
const APP_LANGUAGES_LINE = LOCALES.map((locale) => LOCALE_NAMES[locale]).join(', ');

const PLATFORMS = [
  {
    name: 'Android',
    needs: msg('Android 8.0 o successivo'),
    devices: msg('Telefoni e tablet'),
    note: Environment.testApp
      ? msg(
          'Questa è la versione di prova: apri il file scaricato e, se Android lo chiede, consenti l’installazione da questa fonte.',
        )
      : msg(
          'Presto su Google Play. Intanto Vellora funziona nel browser del telefono, con lo stesso account.',
        ),
  },
  {
    name: 'iOS',
    needs: msg('iOS 16 o successivo'),
    devices: msg('iPhone e iPad'),
    note: msg(
      'Presto su App Store. Intanto Vellora funziona nel browser dell’iPhone, con lo stesso account.',
    ),
  },
] as const;

@Component({
  selector: 'vl-page-scarica',
  imports: [Button, KeyValueList, RouterLink, StoreBadges, Tr],
  templateUrl: './download.html',
  styleUrls: ['./site.css', './download.css'],
})
export class DownloadPage {
  protected readonly signedIn = inject(AuthService).isAuthenticated;
  protected readonly hasTestApp = Environment.testApp;
  protected readonly sendsPush = Environment.push;
  protected readonly apk = TEST_APK_URL;
  protected readonly platforms = computed(() =>
    PLATFORMS.map(({ name, needs, devices, note }) => ({
      name,
      note: translate(note),
      specs: [
        { key: translate('RICHIEDE'), value: translate(needs) },
        { key: translate('DISPOSITIVI'), value: translate(devices) },
        { key: translate('LINGUE'), value: APP_LANGUAGES_LINE },
        { key: translate('PREZZO'), value: translate('Gratis') },
      ],
    })),
  );

  constructor() {
    inject(SeoService).apply({
      title: translate('Scarica Vellora per Android e iPhone'),
      description: translate(
        'L’app per trovare chi può tatuarti, mandargli il tuo progetto e sapere quando i books riaprono.',
      ),
      path: '/scarica',
      jsonLd: breadcrumbJsonLd([
        { name: translate('Home'), path: '/' },
        { name: translate('Scarica'), path: '/scarica' },
      ]),
    });
  }
}
