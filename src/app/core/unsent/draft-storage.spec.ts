import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { STORAGE_KEYS } from '../device/storage.ts';
import { AuthService } from '../session/auth.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { DraftStorage, savedDraft } from './draft-storage.ts';

const [ada, bea] = ['ada', 'bea'].map((id) => ({ id, studios: [] }));

let server: FakeServer;
beforeEach(() => {
  localStorage.clear();
  document.cookie = 'vellora_session=1';
  server = new FakeServer().on('GET /auth/session', { user: ada, refreshable: true });
});
afterEach(() => {
  document.cookie = 'vellora_session=; max-age=0';
});

/** Opens a tab on the same device, with a field for a note to Noa. */
async function openTab() {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [server.providers] });
  const auth = TestBed.inject(AuthService);
  await auth.restore();
  const field = (first = '') =>
    TestBed.runInInjectionContext(() =>
      savedDraft(
        () => 'note/noa',
        () => first,
      ),
    );
  return { auth, field, note: field(), words: TestBed.inject(DraftStorage) };
}

it.each([
  { then: 'the same user signs in again', end: 'elsewhere', next: ada, left: 'Ciao Noa' },
  { then: 'another user signs in', end: 'elsewhere', next: bea, left: '' },
  { then: 'the same user signs in again', end: 'here', next: ada, left: '' },
])('keeps "$left" of the typed text if the session ended $end and $then', async ({ end, next, left }) => {
  server.on('POST /auth/refresh', 401).on('POST /auth/logout', null).on('POST /auth/login', { user: next });
  const { auth, note } = await openTab();
  note.set('Ciao Noa');
  await (end === 'here' ? auth.logout() : auth.refresh());
  expect(auth.wasEnded()).toBe(end === 'elsewhere');
  await auth.login('x@example.org', 'segretissima');
  expect(note()).toBe(left);
  server.on('GET /auth/session', { user: next, refreshable: true });
  expect((await openTab()).note()).toBe(left);
});

it('starts with the page’s initial text, and returns to it after sending', async () => {
  const { field, words } = await openTab();
  const note = field('Due sedute');
  note.set('Una seduta');
  expect((await openTab()).field('Due sedute')()).toBe('Una seduta');
  words.forget('note/noa');
  expect(note()).toBe('Due sedute');
  expect((await openTab()).field('Due sedute')()).toBe('Due sedute');
});

it('syncs typed text between tabs, and clears it in all of them after sending', async () => {
  const tellTabs = () => window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEYS.words }));
  const { note } = await openTab();
  note.set('Ciao');
  const other = await openTab();
  other.note.set(`${other.note()} Noa`);
  tellTabs();
  expect(note()).toBe('Ciao Noa');
  other.words.forget('note/noa');
  tellTabs();
  expect(note()).toBe('');
});
