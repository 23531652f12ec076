import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { EMPTY } from 'rxjs';
import { expect, it, vi } from 'vitest';
import { AuthService } from '../../core/session/auth.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { fakeStudio } from './fake-studio.ts';
import { StudioStore } from './studio-store.ts';

function open(server: FakeServer): StudioStore {
  TestBed.configureTestingModule({ providers: [server.providers, provideRouter([])] });
  return TestBed.inject(StudioStore);
}
const [ago, filo] = ['ago', 'filo'].map((id) => fakeStudio({ id }));

it('loads a studio only once, and keeps the one that was opened last', async () => {
  const late = Promise.withResolvers();
  const server = new FakeServer().on('GET /studios/ago', late.promise).on('GET /studios/filo', filo);
  const store = open(server);
  const first = [store.open('ago'), store.open('ago')];
  await store.open('filo');
  late.resolve(ago);
  expect(await Promise.all(first)).toEqual([ago, ago]);
  expect([store.studio(), store.activeId()]).toEqual([filo, 'filo']);
  expect(server.calls).toEqual(['GET /studios/ago', 'GET /studios/filo']);
});

it('clears everything when another user signs in, and ignores responses in flight', async () => {
  const late = Promise.withResolvers();
  const store = open(new FakeServer().on('GET /studios/mine', late.promise));
  const load = store.loadMemberships();
  store.clear();
  late.resolve({ studios: [ago], invitations: [] });
  expect([await load, store.memberships()]).toEqual([[], null]);
  expect(await store.refresh()).toBeNull();
  await expect(store.savePreferences({ stationsEnabled: true })).rejects.toThrow('No studio open');
});

it('offers the stations page only to owners while stations are off', async () => {
  const store = open(new FakeServer());
  store.set(fakeStudio({ role: 'MANAGER' }));
  expect(store.destinations()).toMatchObject({ stations: false, guests: true, settings: false });
  store.set(fakeStudio());
  expect(store.destinations()).toMatchObject({ stations: true, settings: true });
});

it('updates only the fields that were saved, and keeps a studio that was opened in the meantime', async () => {
  const late = Promise.withResolvers();
  const server = new FakeServer()
    .on('GET /studios/ago', ago)
    .on('GET /studios/filo', filo)
    .on('PATCH /studios/ago', { ...ago, name: 'Ago Nero', logoUrl: null }, late.promise);
  const store = open(server);
  await store.open('ago');
  store.set({ ...ago, logoUrl: '/img/logo.webp' });
  await store.saveProfile({ name: 'Ago Nero' });
  expect(store.studio()).toMatchObject({ name: 'Ago Nero', logoUrl: '/img/logo.webp' });

  const saving = store.saveProfile({ name: 'Ago' });
  await store.open('filo');
  late.resolve(ago);
  await saving;
  expect([store.studio(), store.activeId()]).toEqual([filo, 'filo']);
});

it('keeps a change that was saved while the studio was being reloaded', async () => {
  const late = Promise.withResolvers();
  const saved = { ...ago, name: 'Ago e Filo' };
  const server = new FakeServer()
    .on('GET /studios/ago', ago, late.promise, saved)
    .on('PATCH /studios/ago', saved);
  const store = open(server);
  await store.open('ago');
  const reading = store.refresh();
  await store.saveProfile({ name: saved.name });
  late.resolve(ago);
  await reading;
  expect(store.studio()?.name).toBe(saved.name);
});

it('reloads the studio when the user’s role in it has changed', async () => {
  const studios = signal([{ id: 'ago', role: 'OWNER' }]);
  const auth = { studios, events: EMPTY };
  const server = new FakeServer().on('GET /studios/ago', ago, fakeStudio({ id: 'ago', role: 'ARTIST' }));
  TestBed.configureTestingModule({
    providers: [server.providers, provideRouter([]), { provide: AuthService, useValue: auth }],
  });
  const store = TestBed.inject(StudioStore);
  await store.open('ago');
  studios.set([{ id: 'ago', role: 'ARTIST' }]);
  TestBed.tick();
  await vi.waitFor(() => expect(store.role()).toBe('ARTIST'));
  expect(server.calls).toHaveLength(2);
});
