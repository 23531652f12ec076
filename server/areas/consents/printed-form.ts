import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { zonedParts } from '../../../src/app/domain/dates/day-keys.ts';
import { formatTime } from '../../../src/app/domain/dates/times.ts';
import { intlDate } from '../../../src/app/domain/intl-formats.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { studioAddressLine } from '../../../src/app/domain/place-line.ts';
import { formatShortName } from '../../../src/app/domain/short-texts.ts';
import {
  CONSENT_CLIENT_TEXTS,
  CONSENT_DOUBT_NOTE,
  consentWork,
  MINOR_CONSENT_NOTE,
} from '../../../src/app/domain/studios/consent-texts.ts';
import { inCatalogue, translate } from '../../../src/app/domain/translate.ts';
import { html, Markup, policyHash } from '../../base/html.ts';
import { catalogueOf } from '../../base/translations.ts';
import type { ConsentForm } from './forms.ts';

const STYLE = readFileSync(join(import.meta.dirname, 'printed-form.css'), 'utf8');
const PRINT = 'addEventListener("load", () => document.fonts.ready.then(() => print()));';

/** Studio names longer than this are printed smaller. */
const LONG_NAME = 30;

/**
 * Content Security Policy of the printed form. The page is on the site's own origin and contains text typed
 * by strangers, so only the style and script above may run.
 */
export const PRINTED_FORM_POLICY = [
  `default-src 'none'`,
  `style-src ${policyHash(STYLE)}`,
  `script-src ${policyHash(PRINT)}`,
  `font-src 'self'`,
  `img-src 'self'`,
  `base-uri 'none'`,
  `form-action 'none'`,
  `frame-ancestors 'none'`,
].join('; ');

/**
 * Renders a one-page form for the client to fill in and sign. With `printsItself`, the page opens the print
 * dialog.
 */
export function printedForm(
  form: ConsentForm,
  { locale, printsItself }: { locale: LocaleCode; printsItself: boolean },
): string {
  return inCatalogue(catalogueOf(locale), () => sheet(form, locale, printsItself)).toString();
}

function sheet(form: ConsentForm, locale: LocaleCode, printsItself: boolean): Markup {
  const { studio, isMinor, questions } = form;
  const title = translate('Questionario di consenso');
  return html`<!doctype html>
    <html lang="${locale}">
      <head>
        <meta charset="utf-8" />
        <meta name="viewport" content="width=870" />
        <title>${title}</title>
        ${new Markup(`<style>${STYLE}</style>`)}
        ${printsItself ? new Markup(`<script>${PRINT}</script>`) : ''}
      </head>
      <body>
        <main class="${isMinor ? 'sheet is-minor' : 'sheet'}">
          <header>
            <p class="${studio.name.length > LONG_NAME ? 'studio is-long' : 'studio'}">${studio.name}</p>
            <address>
              <span>${studioAddressLine(studio)}</span>
              <span>${studio.publicEmail ?? ''}</span>
            </address>
          </header>
          <section>
            <h1>${title}</h1>
            <dl class="facts">
              ${factsOf(form).map(
                ([name, value]) =>
                  html` <div>
                    <dt>${name}</dt>
                    <dd>${value}</dd>
                  </div>`,
              )}
            </dl>
          </section>
          <section class="answers">
            <ul class="points">
              ${questions.map((key) => html` <li>${translate(CONSENT_CLIENT_TEXTS[key])}</li>`)}
            </ul>
            <p class="note">${translate(CONSENT_DOUBT_NOTE)}</p>
            <div class="free"></div>
          </section>
          <section class="lines">
            <p class="line"><span>${translate('Nome e cognome')}</span></p>
            <p class="line"><span>${translate('Data di nascita')}</span></p>
            <p class="line long"><span>${translate('Documento e numero')}</span></p>
            <p class="attached">${translate('Documento allegato')}</p>
            <p class="line short sign"><span>${translate('Data')}</span></p>
            <p class="line long sign"><span>${translate('Firma del cliente')}</span></p>
          </section>
          ${isMinor ? guardian() : ''}
          <footer>
            ${translate('Questo foglio resta allo studio. L’app non conserva dati sanitari.')}<img
              src="/brand/mark.svg"
              alt=""
            />
          </footer>
        </main>
      </body>
    </html> `;
}

/** Details of the appointment, without empty ones. */
function factsOf(form: ConsentForm): [name: string, value: string][] {
  const { client, artistName, startsAt, studio } = form;
  const day = intlDate(zonedParts(studio.timezone, startsAt), {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    year: 'numeric',
  });
  const facts: [string, string][] = [
    [translate('Cliente'), formatShortName(client)],
    [translate('Appuntamento'), `${day}, ${formatTime(startsAt, studio.timezone)}`],
    [translate('Artista'), artistName],
    [translate('Lavoro'), consentWork(form)],
  ];
  return facts.filter(([, value]) => value);
}

/** The section that a minor's legal guardian signs. */
const guardian = () =>
  html`<section class="guardian">
    <h2>${translate('Minore')}</h2>
    <p>${translate(MINOR_CONSENT_NOTE)}</p>
    <div class="lines">
      <p class="line"><span>${translate('Nome e cognome')}</span></p>
      <p class="line"><span>${translate('Documento e numero')}</span></p>
      <p class="line long sign">
        <span>${translate('Firma di chi esercita la responsabilità genitoriale')}</span>
      </p>
      <p class="attached">${translate('Documento allegato')}</p>
    </div>
  </section>`;
