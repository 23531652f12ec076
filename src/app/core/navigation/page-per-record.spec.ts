import { Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter, RouteReuseStrategy, withComponentInputBinding } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';
import { expect, it } from 'vitest';
import { PagePerRecord } from './page-per-record.ts';

@Component({ template: '{{ id() }}' })
class Page {
  readonly id = input('');
}

it.each([
  { change: 'another record', from: '/records/1', to: '/records/2', isSamePage: false },
  { change: 'another query', from: '/records/1', to: '/records/1?day=2', isSamePage: true },
  { change: 'another record if the route allows it', from: '/groups/1', to: '/groups/2', isSamePage: true },
])('keeps the page’s component for $change: $isSamePage', async ({ from, to, isSamePage }) => {
  const routes = [
    { path: 'records/:id', component: Page },
    { path: 'groups/:id', component: Page, data: { staysOpen: true } },
  ];
  TestBed.configureTestingModule({
    providers: [
      provideRouter(routes, withComponentInputBinding()),
      { provide: RouteReuseStrategy, useClass: PagePerRecord },
    ],
  });
  const harness = await RouterTestingHarness.create();
  const first = await harness.navigateByUrl(from, Page);
  expect((await harness.navigateByUrl(to, Page)) === first).toBe(isSamePage);
});
