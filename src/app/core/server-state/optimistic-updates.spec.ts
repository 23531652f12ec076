import { HttpErrorResponse } from '@angular/common/http';
import { TestBed } from '@angular/core/testing';
import { defer, type Observable, Subject } from 'rxjs';
import { expect, it } from 'vitest';
import { STORAGE_KEYS } from '../device/storage.ts';
import { OptimisticUpdates } from './optimistic-updates.ts';

/** A switch that is on, according to the server. The test responds to each request itself. */
function openSwitch() {
  const updates = TestBed.runInInjectionContext(() => new OptimisticUpdates<boolean>());
  const server = { on: true };
  const page = { on: true };
  const sent: {
    readonly on: boolean;
    readonly answer: () => void;
    readonly fail: (status?: number) => void;
  }[] = [];
  const request = (on: boolean): Observable<boolean> =>
    defer(() => {
      const reply = new Subject<boolean>();
      sent.push({
        on,
        answer: () => {
          server.on = on;
          reply.next(on);
        },
        fail: (status = 500) => reply.error(new HttpErrorResponse({ status })),
      });
      return reply;
    });
  const flip = (on: boolean) =>
    updates.send('s', on, request(on), {
      task: 'spegnere',
      stored: (stored) => (page.on = stored),
      fallback: 'Riprova.',
    });
  return { flip, sent, server, wishes: updates, shows: () => updates.of('s') ?? page.on };
}

it('sends only the latest change once the request in progress has ended', () => {
  const { flip, sent, server, shows } = openSwitch();
  for (const on of [false, true, false, true]) flip(on);
  expect([sent.length, shows()]).toEqual([1, true]);
  sent[0].answer();
  expect([sent.length, shows()]).toEqual([2, true]);
  sent[1].answer();
  expect([sent.map(({ on }) => on), shows(), server.on]).toEqual([[false, true], true, true]);
});

it('shows an error only for the latest change, and returns to the last saved value', () => {
  const { flip, sent, wishes, shows } = openSwitch();
  flip(false);
  flip(true);
  sent[0].fail();
  expect([shows(), wishes.error()]).toEqual([true, null]);
  flip(false);
  sent[1].answer();
  sent[2].fail();
  expect([shows(), wishes.error()]).toEqual([true, 'Riprova.']);
});

it('sends the latest change when the page is closed before it was saved', () => {
  const { flip, sent } = openSwitch();
  const close = () => window.dispatchEvent(new Event('pagehide'));
  flip(false);
  flip(true);
  close();
  expect(sent.map(({ on }) => on)).toEqual([false, true]);
  sent[0].answer();
  sent[2].answer();
  close();
  expect(sent).toHaveLength(3);
});

it('neither sends pending changes nor shows errors after the user has signed out', () => {
  const { flip, sent } = openSwitch();
  flip(false);
  flip(true);
  window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEYS.signingOut, newValue: '1' }));
  window.dispatchEvent(new Event('pagehide'));
  sent[0].fail(0);
  expect(sent).toHaveLength(1);
});
