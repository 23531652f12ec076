import { Component, booleanAttribute, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { msg } from '../../domain/translate.ts';
import { Logo } from '../../ui/logo.ts';
import { Tr } from '../../ui/tr.ts';
import { RouteMetaService } from '../navigation/route-meta.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { isPlainClick } from './plain-click.ts';

export interface SiteLink {
  readonly key: string;
  /** Italian source text. */
  readonly label: string;
  readonly link: string;
  readonly fragment?: string;
  /** Id of the home page's section with the same content. */
  readonly anchor?: string;
}

/** A call to action that leads to a section of the current page. */
export interface SiteCta {
  /** Already translated. */
  readonly label: string;
  readonly anchor: string;
}

const SITE_LINKS: readonly SiteLink[] = [
  { key: 'artisti', label: msg('Tatuatori'), link: '/artisti', anchor: 'artisti' },
  { key: 'come', label: msg('Come funziona'), link: '/demo', fragment: 'come', anchor: 'come' },
  { key: 'per-artisti', label: msg('Per artisti'), link: '/per-artisti', anchor: 'per-artisti' },
];

@Component({
  selector: 'vl-site-header',
  imports: [Logo, RouterLink, Tr],
  templateUrl: './site-header.html',
  styleUrl: './site-header.css',
  host: { '[class.on-phone]': 'phone()' },
})
export class SiteHeader {
  /** Key of the current section. */
  readonly current = input<string>();
  readonly links = input(SITE_LINKS);
  readonly loginLabel = input<string>();
  readonly loginLink = input('/accedi');
  readonly navLabel = input<string>();
  /** On the home page, links scroll to its sections instead of opening other pages. */
  readonly home = input(false, { transform: booleanAttribute });
  /** Shown on phones too. */
  readonly phone = input(false, { transform: booleanAttribute });
  readonly cta = input<SiteCta | null>(null);

  private readonly scroll = inject(ScrollService);
  private readonly page = inject(RouteMetaService).meta;

  /**
   * Returns a link to a section of the current page. It needs the full path: because of the document's
   * `<base>`, "#…" alone would open another page.
   */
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
