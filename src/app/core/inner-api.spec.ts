import { FetchBackend, HttpClient, type HttpRequest, provideHttpClient } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { EMPTY } from 'rxjs';
import { expect, it } from 'vitest';
import { provideInnerApi } from './inner-api.ts';

it.each(['/api/artists?page=2', 'http://chosen-by-a-stranger.example/api/artists?page=2'])(
  'asks the server’s own API for %s',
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
