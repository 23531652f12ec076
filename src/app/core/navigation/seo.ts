import { DOCUMENT, Injectable, inject } from '@angular/core';
import { Title } from '@angular/platform-browser';
import { WEB_ORIGIN } from '../device/platform.ts';

export type JsonLd = Readonly<Record<string, unknown>>;

export interface SeoMeta {
  readonly title: string;
  readonly description: string;
  /** The page's path on the public site. */
  readonly path: string;
  /** Absolute URL of the preview image for shared links. */
  readonly image?: string;
  readonly type?: string;
  readonly noIndex?: boolean;
  readonly jsonLd?: JsonLd | readonly JsonLd[];
}

export const DEFAULT_SEO_IMAGE = `${WEB_ORIGIN}/brand/vellora-logo.jpg`;

export const SCHEMA = 'https://schema.org';

/**
 * Sets the title, meta tags, canonical URL and structured data of public pages. Each call replaces what the
 * previous page has set.
 */
@Injectable({ providedIn: 'root' })
export class SeoService {
  private readonly title = inject(Title);
  private readonly head = inject(DOCUMENT).head;

  apply({
    title,
    description,
    path,
    image = DEFAULT_SEO_IMAGE,
    type = 'website',
    noIndex,
    jsonLd,
  }: SeoMeta): void {
    const url = WEB_ORIGIN + path;
    this.title.setTitle(title);
    const named = {
      description,
      robots: noIndex ? 'noindex, nofollow' : 'index, follow, max-image-preview:large',
    };
    const shared = {
      'og:site_name': 'Vellora',
      'og:type': type,
      'og:title': title,
      'og:description': description,
      'og:url': url,
      'og:image': image,
      'og:locale': 'it_IT',
    };
    const card = {
      'twitter:card': 'summary_large_image',
      'twitter:title': title,
      'twitter:description': description,
      'twitter:image': image,
    };
    this.setTags('name', named);
    this.setTags('property', shared);
    this.setTags('name', card);
    this.setCanonical(url);
    this.setJsonLd(jsonLd);
  }

  /**
   * Iterates over the head's children: on the server, one selector query per tag takes as long as rendering a
   * small page.
   */
  private setTags(key: 'name' | 'property', contents: Readonly<Record<string, string>>): void {
    const known = new Map(Array.from(this.head.children, (tag) => [tag.getAttribute(key), tag]));
    for (const [name, content] of Object.entries(contents)) {
      (known.get(name) ?? this.append('meta', { [key]: name })).setAttribute('content', content);
    }
  }

  setCanonical(url: string): void {
    const link =
      Array.from(this.head.children).find((tag) => tag.getAttribute('rel') === 'canonical') ??
      this.append('link', { rel: 'canonical' });
    link.setAttribute('href', url);
  }

  /** Replaces the structured data of the previous page. Scripts in index.html stay. */
  setJsonLd(jsonLd: SeoMeta['jsonLd'] = []): void {
    for (const tag of Array.from(this.head.children)) if (tag.hasAttribute('data-seo')) tag.remove();
    for (const item of [jsonLd].flat()) {
      // Escape "<", so that a name chosen by a user can't close the script element.
      const text = JSON.stringify(item).replaceAll('<', '\\u003c');
      this.append('script', { type: 'application/ld+json', 'data-seo': '' }).textContent = text;
    }
  }

  private append<K extends 'link' | 'meta' | 'script'>(
    tag: K,
    attributes: Readonly<Record<string, string>>,
  ): HTMLElementTagNameMap[K] {
    const element = this.head.ownerDocument.createElement(tag);
    for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, value);
    this.head.appendChild(element);
    return element;
  }
}

export function webApplicationJsonLd(): JsonLd {
  return {
    '@context': SCHEMA,
    '@type': 'WebApplication',
    name: 'Vellora',
    url: WEB_ORIGIN,
    logo: DEFAULT_SEO_IMAGE,
    image: DEFAULT_SEO_IMAGE,
    applicationCategory: 'LifestyleApplication',
    operatingSystem: 'iOS, Android, Web',
    inLanguage: 'it-IT',
    description:
      'Vellora trova il tatuatore giusto per il tuo progetto e ti dice quando puoi prenotarlo: ' +
      'books aperti, guest spot e convention in un posto solo.',
    offers: { '@type': 'Offer', price: '0', priceCurrency: 'EUR' },
  };
}

export function breadcrumbJsonLd(items: readonly { name: string; path: string }[]): JsonLd {
  return {
    '@context': SCHEMA,
    '@type': 'BreadcrumbList',
    itemListElement: items.map(({ name, path }, index) => ({
      '@type': 'ListItem',
      position: index + 1,
      name,
      item: WEB_ORIGIN + path,
    })),
  };
}

export function faqJsonLd(items: readonly { q: string; a: string }[]): JsonLd {
  return {
    '@context': SCHEMA,
    '@type': 'FAQPage',
    mainEntity: items.map(({ q, a }) => ({
      '@type': 'Question',
      name: q,
      acceptedAnswer: { '@type': 'Answer', text: a },
    })),
  };
}
