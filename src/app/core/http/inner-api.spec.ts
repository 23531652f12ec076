import {
  FetchBackend,
  HttpClient,
  HttpErrorResponse,
  type HttpRequest,
  provideHttpClient,
} from '@angular/common/http';
import { RESPONSE_INIT } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { EMPTY, throwError } from 'rxjs';
import { expect, it } from 'vitest';
import { provideInnerApi } from './inner-api.ts';

it.each(['/api/artists?page=2', 'http://chosen-by-a-stranger.example/api/artists?page=2'])(
  'sends a request for %s to the internal API during server-side rendering',
  (url) => {
    const asked: string[] = [];
    const handle = ({ urlWithParams }: HttpRequest<unknown>) => (asked.push(urlWithParams), EMPTY);
    TestBed.configureTestingModule({
      providers: [
        provideHttpClient(),
        provideInnerApi(() => 'http://127.0.0.1:3000'),
        { provide: FetchBackend, useValue: { handle } },
      ],
    });
    TestBed.inject(HttpClient)
      .get(url, { params: { q: 'a b' } })
      .subscribe();
    expect(asked).toEqual(['http://127.0.0.1:3000/api/artists?page=2&q=a%20b']);
  },
);

it.each([
  [500, 503],
  [0, 503],
  [404, undefined],
])('sets the page’s HTTP status after a failed API request: %i → %s', (status, answered) => {
  const page: ResponseInit = {};
  const handle = () => throwError(() => new HttpErrorResponse({ status }));
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(),
      provideInnerApi(() => 'http://127.0.0.1:3000'),
      { provide: FetchBackend, useValue: { handle } },
      { provide: RESPONSE_INIT, useValue: page },
    ],
  });
  TestBed.inject(HttpClient)
    .get('/api/artists')
    .subscribe({ error: () => undefined });
  expect(page.status).toBe(answered);
});
