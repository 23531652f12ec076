import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it } from 'vitest';
import { WEB_ORIGIN } from '../device/platform.ts';
import { DEFAULT_SEO_IMAGE, SeoService, breadcrumbJsonLd, faqJsonLd } from './seo.ts';

const page = { title: 'Anna — Vellora', description: 'Tatuatrice a Milano', path: '/artisti/anna' };
const content = (key: string) =>
  [...document.head.querySelectorAll(`[name="${key}"], [property="${key}"]`)].map((tag) =>
    tag.getAttribute('content'),
  );
const scripts = () => [...document.head.querySelectorAll('script[type="application/ld+json"]')];

afterEach(() => document.head.replaceChildren());

it('sets the meta tags of a page, and replaces them on the next page', () => {
  const seo = TestBed.inject(SeoService);
  seo.apply({ ...page, type: 'profile', image: 'https://pictures.example/anna.jpg', noIndex: true });
  expect(content('robots')).toEqual(['noindex, nofollow']);
  expect(content('og:type')).toEqual(['profile']);
  expect(content('twitter:image')).toEqual(['https://pictures.example/anna.jpg']);

  seo.apply({ ...page, title: 'Tatuatori', path: '/artisti' });
  expect(document.title).toBe('Tatuatori');
  expect(content('robots')).toEqual(['index, follow, max-image-preview:large']);
  expect(content('og:type')).toEqual(['website']);
  expect(content('og:image')).toEqual([DEFAULT_SEO_IMAGE]);
  expect(content('og:url')).toEqual([`${WEB_ORIGIN}/artisti`]);
  const canonical = [...document.head.querySelectorAll('link[rel="canonical"]')];
  expect(canonical.map((link) => link.getAttribute('href'))).toEqual([`${WEB_ORIGIN}/artisti`]);
});

it('replaces its own structured data, but not that of index.html', () => {
  document.head.innerHTML = '<script type="application/ld+json">{"own":true}</script>';
  const seo = TestBed.inject(SeoService);
  seo.apply({ ...page, jsonLd: [faqJsonLd([]), breadcrumbJsonLd([])] });
  expect(scripts()).toHaveLength(3);
  seo.apply(page);
  expect(scripts().map((script) => script.textContent)).toEqual(['{"own":true}']);
});

it('escapes names in structured data, so that they can’t close the script element', () => {
  const name = '</script><script>alert(1)</script><!--';
  TestBed.inject(SeoService).apply({ ...page, jsonLd: breadcrumbJsonLd([{ name, path: '/' }]) });
  const text = scripts()[0].textContent;
  expect(text).not.toContain('<');
  expect(JSON.parse(text)).toMatchObject({
    itemListElement: [{ position: 1, name, item: `${WEB_ORIGIN}/` }],
  });
});
