import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { expect, it } from 'vitest';
import { AuthService } from '../../core/session/auth.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { ArtistRequestsStore } from './artist-requests-store.ts';

const counts = { nuove: 2, inCorso: 1, prenotate: 0, declinate: 0 };

it('clears the cached lists when a request changes tab, and everything on sign-out', async () => {
  const server = new FakeServer().on('POST /auth/logout', null);
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  const store = TestBed.inject(ArtistRequestsStore);
  store.lastTab.set('declinate');
  store.remember('prenotate', { items: [], counts });
  store.invalidate();
  expect([store.pages(), store.counts(), store.lastTab()]).toEqual([{}, counts, 'declinate']);

  store.remember('prenotate', { items: [], counts });
  await TestBed.inject(AuthService).logout();
  expect([store.pages(), store.counts(), store.lastTab()]).toEqual([{}, null, 'nuove']);
});
