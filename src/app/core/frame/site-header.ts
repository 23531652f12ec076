import { Component, booleanAttribute, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { msg } from '../../domain/translate.ts';
import { Logo } from '../../ui/logo.ts';
import { Tr } from '../../ui/tr.ts';
import { RouteMetaService } from '../route-meta.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { isPlainClick } from './plain-click.ts';

export interface SiteLink {
  readonly key: string;
  /** Italian source text. */
  readonly label: string;
  readonly link: string;
  readonly fragment?: string;
  /** The section of the home page that shows the same. */
  readonly anchor?: string;
}

/** A call to action that leads to a section of the current page. */
export interface SiteCta {
  /** In the shown language. */
  readonly label: string;
  readonly anchor: string;
}

const SITE_LINKS: readonly SiteLink[] = [
  { key: 'artisti', label: msg('Tatuatori'), link: '/artisti', anchor: 'artisti' },
  { key: 'come', label: msg('Come funziona'), link: '/demo', fragment: 'come', anchor: 'come' },
  { key: 'per-artisti', label: msg('Per artisti'), link: '/per-artisti', anchor: 'per-artisti' },
];

/** The bar above the pages of the public site. */
@Component({
  selector: 'vl-site-header',
  imports: [Logo, RouterLink, Tr],
  templateUrl: './site-header.html',
  styleUrl: './site-header.css',
  host: { '[class.on-phone]': 'phone()' },
})
export class SiteHeader {
  /** The key of the section that is shown. */
  readonly current = input<string>();
  readonly links = input(SITE_LINKS);
  readonly loginLabel = input<string>();
  readonly loginLink = input('/accedi');
  readonly navLabel = input<string>();
  /** On the home page the sections are on the page itself. */
  readonly home = input(false, { transform: booleanAttribute });
  /** Shown on phones too. */
  readonly phone = input(false, { transform: booleanAttribute });
  readonly cta = input<SiteCta | null>(null);

  private readonly scroll = inject(ScrollService);
  private readonly page = inject(RouteMetaService).meta;

  /** The document has a base address, so a bare fragment would lead to another page. */
  protected anchorAddress(anchor: string): string {
    return `${this.page().path}#${anchor}`;
  }

  protected goToAnchor(event: MouseEvent, anchor: string): void {
    if (!isPlainClick(event)) return;
    event.preventDefault();
    this.scroll.scrollToId(anchor, true);
  }

  protected goToTop(event: MouseEvent): void {
    if (!isPlainClick(event)) return;
    event.preventDefault();
    this.scroll.scrollToTop();
  }
}
