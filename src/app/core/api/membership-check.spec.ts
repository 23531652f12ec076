import { provideHttpClient } from '@angular/common/http';
import { HttpTestingController, provideHttpClientTesting } from '@angular/common/http/testing';
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';
import { expect, it, vi } from 'vitest';
import { GlobalErrors } from '../frame/global-errors.ts';
import { AuthService } from '../session/auth.ts';
import { StudiosApi } from './studios-api.ts';

const ID = '1b2c3d4e-0000-4000-8000-1234567890ab';

@Component({ template: '' })
class Page {}

it.each([
  ['was removed from the team', 404, 1, [], '/studio'],
  ['requests a deleted record', 404, 1, [{ id: ID }], `/studio/${ID}/agenda`],
  ['has lost a permission', 403, 1, [{ id: ID }], `/studio/${ID}/agenda`],
  ['gets a server error', 500, 0, [], `/studio/${ID}/agenda`],
])('when a user %s, a %i reloads the memberships %i times', async (_who, status, times, studios, url) => {
  const loadStudios = vi.fn().mockResolvedValue(studios);
  const auth = { loadStudios, membership: () => ({ name: 'Ago Nero' }), person: () => 0 };
  TestBed.configureTestingModule({
    providers: [
      provideHttpClient(),
      provideHttpClientTesting(),
      provideRouter([{ path: '**', component: Page }]),
      { provide: AuthService, useValue: auth },
    ],
  });
  const router = TestBed.inject(Router);
  await router.navigateByUrl(`/studio/${ID}/agenda`);
  const api = TestBed.inject(StudiosApi);
  for (const call of [api.requests(ID), api.requests(ID, 'ASSIGNED')])
    call.subscribe({ error: () => undefined });
  for (const call of TestBed.inject(HttpTestingController).match(({ method }) => method === 'GET')) {
    call.flush(null, { status, statusText: 'failed' });
  }
  await new Promise((resolve) => setTimeout(resolve));
  expect([router.url, auth.loadStudios.mock.calls.length]).toEqual([url, times]);
  const told = TestBed.inject(GlobalErrors).shown()?.text();
  expect(told).toBe(url === '/studio' ? 'Non fai più parte del team di Ago Nero.' : undefined);
});
