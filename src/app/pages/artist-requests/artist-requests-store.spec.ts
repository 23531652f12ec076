import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { expect, it } from 'vitest';
import { FakeServer } from '../../core/fake-server.ts';
import { AuthService } from '../../core/session/auth.ts';
import { ArtistRequestsStore } from './artist-requests-store.ts';

const counts = { nuove: 2, inCorso: 1, prenotate: 0, declinate: 0 };
const NADIA = { artistId: 'a2', name: 'Nadia' };

function open(...colleagues: unknown[]) {
  const server = new FakeServer().on('GET /studio/colleagues', ...colleagues).on('POST /auth/logout', null);
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  return { server, store: TestBed.inject(ArtistRequestsStore) };
}

it('forgets the lists when a request moves, and everything when somebody else signs in', async () => {
  const { store } = open();
  store.lastTab.set('declinate');
  store.remember('prenotate', { items: [], counts });
  store.invalidate();
  expect([store.pages(), store.counts(), store.lastTab()]).toEqual([{}, counts, 'declinate']);

  store.remember('prenotate', { items: [], counts });
  await TestBed.inject(AuthService).logout();
  expect([store.pages(), store.counts(), store.lastTab()]).toEqual([{}, null, 'nuove']);
});

it('asks for the colleagues once, and again only after a failure', async () => {
  const { store, server } = open(500, { items: [NADIA] });
  const ask = () => firstValueFrom(store.colleagues());
  expect(await Promise.all([ask(), ask()])).toEqual([[], []]);
  expect(await ask()).toEqual([NADIA]);
  expect(await ask()).toEqual([NADIA]);
  expect(server.calls).toHaveLength(2);
});
