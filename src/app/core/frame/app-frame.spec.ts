import { HttpClient } from '@angular/common/http';
import { Component, DestroyRef, inject, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { NavigationStart, Router, provideRouter } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { BackNavigationService } from '../navigation/back-navigation.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { fakeVisit } from '../testing/fake-visit.ts';
import { Environment } from '../device/platform.ts';
import { clientRouteData, publicRouteData } from '../navigation/route-data.ts';
import { RouteMetaService } from '../navigation/route-meta.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { AuthService } from '../session/auth.ts';
import { AppFrame } from './app-frame.ts';

const still = () => document.querySelector('.vl-pull-still');
const destroyed = vi.fn();

@Component({ selector: 'vl-page-news', template: '{{ news() }}' })
class NewsPage {
  protected readonly news = signal('…');

  constructor() {
    inject(DestroyRef).onDestroy(destroyed);
    void this.load(inject(HttpClient));
  }

  private async load(http: HttpClient): Promise<void> {
    await firstValueFrom(http.get('/api/reader'));
    this.news.set(await firstValueFrom(http.get<string>('/api/news')));
  }
}

afterEach(() => {
  destroyed.mockClear();
  localStorage.clear();
});

describe('a refreshed page', () => {
  /** Opens a page with its first response. Its second response arrives when `arrive` is called. */
  async function showNews() {
    const later = Promise.withResolvers<string>();
    const server = new FakeServer().on('GET /reader', {}).on('GET /news', 'uno', later.promise);
    const data = publicRouteData('news', 'Notizie');
    const routes = ['news', 'other'].map((path) => ({ path, component: NewsPage, data }));
    TestBed.configureTestingModule({ providers: [server.providers, provideRouter(routes)] });
    const fixture = TestBed.createComponent(AppFrame);
    const router = TestBed.inject(Router);
    await router.navigateByUrl('/news');
    await fixture.whenStable();
    const page = () => fixture.nativeElement.querySelector('vl-page-news') as HTMLElement;
    return { frame: fixture.componentInstance, router, page, arrive: () => later.resolve('due') };
  }

  it('stays hidden behind the old one until it has loaded, without a navigation', async () => {
    const { frame, router, page, arrive } = await showNews();
    const oldPage = page();
    const navigations = vi.fn();
    router.events.subscribe(navigations);

    const done = frame.recreatePage();
    await vi.waitFor(() => expect(still()?.textContent).toBe('uno'));
    expect(still()?.contains(oldPage)).toBe(true);
    expect(oldPage.inert).toBe(true);
    expect(page().textContent).toBe('…');
    expect(destroyed).not.toHaveBeenCalled();

    arrive();
    await done;
    expect(still()).toBeNull();
    expect(page().textContent).toBe('due');
    expect(destroyed).toHaveBeenCalledTimes(1);
    expect(navigations).not.toHaveBeenCalled();
  });

  it('removes the old page as soon as the user navigates', async () => {
    const { frame, router, arrive } = await showNews();
    const done = frame.recreatePage();
    await vi.waitFor(() => expect(still()).not.toBeNull());
    const started = vi.fn(() => expect(still()).toBeNull());
    router.events.subscribe((event) => event instanceof NavigationStart && started());
    await router.navigateByUrl('/other');
    expect(started).toHaveBeenCalled();
    arrive();
    await done;
  });
});

describe('the bars of the app frame', () => {
  async function openSearch() {
    TestBed.configureTestingModule({ providers: [fakeVisit({ id: 'c1', artistSlug: null }, [])] });
    const fixture = TestBed.createComponent(AppFrame);
    fixture.componentRef.setInput('shell', 'cli');
    fixture.componentRef.setInput('tabs', true);
    const router = TestBed.inject(Router);
    const navigation = TestBed.inject(BackNavigationService);
    await router.navigateByUrl('/app/flash');
    await router.navigateByUrl('/app/cerca');
    await fixture.whenStable();
    const tab = (link: string) =>
      vi.waitFor(() => fixture.nativeElement.querySelector(`vl-tab-bar a[href="${link}"]`) as HTMLElement);
    return { fixture, router, navigation, tab };
  }

  it('scroll to the top or open another section when a tab is tapped, and clear the back history', async () => {
    const { router, navigation, tab } = await openSearch();
    const scrollToTop = vi.spyOn(TestBed.inject(ScrollService), 'scrollToTop').mockReturnValue();
    expect(navigation.previous()).toBe('/app/flash');
    (await tab('/app/cerca')).click();
    expect(scrollToTop).toHaveBeenCalled();
    expect(navigation.previous()).toBeNull();

    await router.navigateByUrl('/app/flash');
    (await tab('/app/progetti')).click();
    await vi.waitFor(() => expect(router.url).toBe('/app/progetti'));
    expect(navigation.previous()).toBeNull();
  });

  it.each([
    ['/funzioni', 'header on phones, footer on phones'],
    ['/artisti', 'header, footer on phones'],
    ['/accedi', 'header, footer'],
    ['/qr', ''],
    ['/app/cerca', ''],
  ])('include the public site’s header and footer where they belong: %s', async (url, expected) => {
    TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
    const fixture = TestBed.createComponent(AppFrame);
    await TestBed.inject(Router).navigateByUrl(url);
    fixture.componentRef.setInput('shell', TestBed.inject(RouteMetaService).shell());
    await fixture.whenStable();
    const bars = [
      ...fixture.nativeElement.querySelectorAll('vl-site-header, vl-site-footer'),
    ] as HTMLElement[];
    const name = (bar: HTMLElement) => bar.localName.slice('vl-site-'.length);
    const place = (bar: HTMLElement) => (bar.classList.contains('on-phone') ? ' on phones' : '');
    expect(bars.map((bar) => name(bar) + place(bar)).join(', ')).toBe(expected);
  });

  it.each([
    ['a visitor', null, '/artisti', true],
    ['a client', { id: 'c1', artistSlug: null }, '/artisti', true],
    ['an artist', { id: 'a1', artistSlug: 'nina' }, '/artisti', false],
    ['a studio', { id: 'c1', artistSlug: null }, '/studio/nuovo', false],
    ['the staff', { id: 'c1', artistSlug: null }, '/admin/rivendicazioni', false],
  ])('invite only potential artists to pre-register in demo mode: %s', async (_, user, url, isInvited) => {
    Object.assign(Environment, { demoMode: true });
    TestBed.configureTestingModule({ providers: [fakeVisit(user, [])] });
    const fixture = TestBed.createComponent(AppFrame);
    await TestBed.inject(Router).navigateByUrl(url);
    fixture.componentRef.setInput('shell', TestBed.inject(RouteMetaService).shell());
    await TestBed.inject(AuthService).restore();
    await fixture.whenStable();
    const band = fixture.nativeElement.querySelector('.demo') as HTMLElement;
    const invitation = isInvited ? '. Sei un tatuatore? Pre-registrati' : '';
    expect(band.textContent.trim()).toBe(`Sito in modalità demo, tatuatori non reali${invitation}`);
    Object.assign(Environment, { demoMode: false });
  });

  it('have a large title only on top-level pages', async () => {
    const pages = {
      progetti: clientRouteData('progetti', 'I miei progetti'),
      progetto: clientRouteData('progetto', 'Dettaglio progetto', 'Progetti', { back: '/progetti' }),
      brief: clientRouteData('brief', 'Il tuo progetto'),
    };
    const routes = Object.entries(pages).map(([path, data]) => ({ path, data, children: [] }));
    TestBed.configureTestingModule({ providers: [new FakeServer().providers, provideRouter(routes)] });
    const fixture = TestBed.createComponent(AppFrame);
    for (const input of ['header', 'tabs']) fixture.componentRef.setInput(input, true);
    const large: string[] = [];
    for (const path of Object.keys(pages)) {
      await TestBed.inject(Router).navigateByUrl(`/${path}`);
      await fixture.whenStable();
      if (fixture.nativeElement.querySelector('vl-app-header.is-main')) large.push(path);
    }
    expect(large).toEqual(['progetti']);
  });
});
