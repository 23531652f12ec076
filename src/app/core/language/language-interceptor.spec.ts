import { HttpClient, provideHttpClient, withInterceptors } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it } from 'vitest';
import { languageInterceptor } from './language-interceptor.ts';
import { showCatalogue } from './locale.ts';

afterEach(() => showCatalogue('it'));

it.each([
  { shown: 'de', url: '/api/projects', asked: 'de' },
  { shown: 'de', url: '/i18n/de/mail.json', asked: null },
  { shown: 'it', url: '/api/projects', asked: 'it' },
] as const)('sends Accept-Language only to the API: $asked for $url in $shown', ({ shown, url, asked }) => {
  const providers = [provideHttpClient(withInterceptors([languageInterceptor])), provideHttpClientTesting()];
  TestBed.configureTestingModule({ providers });
  showCatalogue(shown);
  TestBed.inject(HttpClient).get(url).subscribe();
  const { request } = TestBed.inject(HttpTestingController).expectOne(url);
  expect(request.headers.get('Accept-Language')).toBe(asked);
});
