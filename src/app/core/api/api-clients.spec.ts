import { type HttpRequest, provideHttpClient, withInterceptors } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { PLATFORM_ID, type Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { firstValueFrom, type Observable } from 'rxjs';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { UnloadQueue, keepaliveInterceptor } from '../http/unload-queue.ts';
import { MediaApi } from '../pictures/media-api.ts';
import { AccountApi } from './account-api.ts';
import { AppointmentsApi } from './appointments-api.ts';
import { ArtistApi } from './artist-api.ts';
import { DiscoverApi } from './discover-api.ts';
import { ProjectsApi } from './projects-api.ts';
import { PublicApi } from './public-api.ts';
import { StudiosApi } from './studios-api.ts';

const configure = (platformId = 'browser') =>
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(withInterceptors([keepaliveInterceptor])),
      provideHttpClientTesting(),
      { provide: PLATFORM_ID, useValue: platformId },
    ],
  });

/** Calls the API and returns the one request that was sent. */
function sent<T>(client: Type<T>, call: (api: T) => Observable<unknown>): HttpRequest<unknown> {
  call(TestBed.inject(client)).subscribe();
  return TestBed.inject(HttpTestingController).expectOne(() => true).request;
}

const tokens = Array.from({ length: 60 }, (_, index) => `t${index}`);

describe('an API request', () => {
  beforeEach(() => configure());

  it.each([
    [
      'the first fifty projects of a device',
      sentUrl(ProjectsApi, (api) => api.myProjects(tokens)),
      `/api/me/projects?tokens=${tokens.slice(0, 50).join(',')}`,
    ],
    [
      'the projects of a device without any',
      sentUrl(ProjectsApi, (api) => api.myProjects()),
      '/api/me/projects',
    ],
    [
      'artists nearby, ignoring conflicting options',
      sentUrl(PublicApi, (api) => api.nearbyArtists({ style: '', pageSize: 3, availability: 'all' }, 12)),
      '/api/artists?pageSize=12&availability=on_platform&sort=near&withinKm=100',
    ],
    [
      'designs, including sold ones',
      sentUrl(DiscoverApi, (api) => api.flash()),
      '/api/flash?includeSold=true',
    ],
    [
      'an empty search at the counter',
      sentUrl(StudiosApi, (api) => api.clients('s/1', '')),
      '/api/studios/s%2F1/clients?q=',
    ],
  ])('has the right URL for %s', (_, urlOf, url) => {
    expect(urlOf()).toBe(url);
  });

  it('leaves out a missing email address, but sends empty lists', () => {
    expect(sent(DiscoverApi, (api) => api.notifyWhenBooksOpen('anna')).body).toEqual({
      kind: 'ARTIST_BOOKS',
      artistId: 'anna',
    });
    expect(sent(ArtistApi, (api) => api.offerOpenSlot('o1', ['r1'])).body).toEqual({
      submissionIds: ['r1'],
      waitlistIds: [],
    });
  });

  it('sends the confirmation in the body when deleting an account', () => {
    const request = sent(AccountApi, (api) => api.deleteAccount({ confirm: 'ELIMINA' }));
    expect([request.method, request.url, request.body]).toEqual([
      'DELETE',
      '/api/me',
      { confirm: 'ELIMINA' },
    ]);
  });

  it('uploads an image under its own name, a given one or a default', () => {
    const nameOf = (image: Blob, name?: string) => {
      const { body } = sent(MediaApi, (api) => api.upload(image, 'flash', name));
      return ((body as FormData).get('file') as File).name;
    };
    const file = new File([''], 'rosa.png');
    expect([nameOf(file), nameOf(file, 'reference'), nameOf(new Blob())]).toEqual([
      'rosa.png',
      'reference',
      'image',
    ]);
  });

  it('uploads the original of a large image that can’t be scaled down', async () => {
    const image = new Blob([new Uint8Array(2_000_000)]);
    TestBed.inject(MediaApi).upload(image, 'flash').subscribe();
    const isSent = () => TestBed.inject(HttpTestingController).expectOne(() => true);
    const { body } = (await vi.waitFor(isSent)).request;
    expect(((body as FormData).get('file') as File).size).toBe(image.size);
  });

  it('uses a default name for a downloaded file if the server sends none', async () => {
    const exported = firstValueFrom(TestBed.inject(AccountApi).dataExport.content());
    TestBed.inject(HttpTestingController).expectOne('/api/me/export').flush(null);
    const { blob, name } = await exported;
    expect([name, blob.size]).toEqual(['vellora-dati.json', 0]);
  });

  it('builds the URLs of calendar files and printable forms', () => {
    const appointments = TestBed.inject(AppointmentsApi);
    const studios = TestBed.inject(StudiosApi);
    expect([
      appointments.icsUrl('a1'),
      appointments.icsUrl('a1', 'k/1'),
      studios.consentPrintUrl('s1', 'c1'),
      studios.consentPrintUrl('s1', 'c1', true),
    ]).toEqual([
      '/api/me/appointments/a1/ics',
      '/api/me/appointments/a1/ics?t=k%2F1',
      '/api/studios/s1/consents/c1/print',
      '/api/studios/s1/consents/c1/print?autoprint=1',
    ]);
  });
});

it('sets keepalive on requests that are sent while the page is closing', () => {
  configure();
  const isKept = () => sent(ProjectsApi, (api) => api.withdraw('t1', 'anna')).keepalive;
  const kept: boolean[] = [];
  const callOff = TestBed.inject(UnloadQueue).add(() => kept.push(isKept()));
  const close = () => window.dispatchEvent(new Event('pagehide'));
  close();
  callOff();
  close();
  expect([kept, isKept()]).toEqual([[true], false]);
});

function sentUrl<T>(client: Type<T>, call: (api: T) => Observable<unknown>): () => string {
  return () => sent(client, call).urlWithParams;
}
