import { Component } from '@angular/core';
import { Tr } from '../../ui/tr.ts';
import { WEB_ORIGIN } from '../device/platform.ts';
import { ExternalLink } from './external-link.ts';

/**
 * Link to the privacy policy, for forms in which visitors enter their contact details. Opens separately, so
 * that the form keeps its content.
 */
@Component({
  selector: 'vl-privacy-link',
  imports: [ExternalLink, Tr],
  template: `<a vlExternal [href]="url">{{ 'Leggi l’informativa privacy' | tr }}</a>`,
  styles: `
    a {
      display: inline-block;
      padding-block: 6px;
      color: var(--vl-muted);
      font-size: var(--vl-size-help);
      text-decoration: underline;
      text-underline-offset: 3px;
    }
  `,
})
export class PrivacyLink {
  protected readonly url = `${WEB_ORIGIN}/privacy`;
}
