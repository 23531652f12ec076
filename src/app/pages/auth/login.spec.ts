import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { LocaleService } from '../../core/language/locale.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { translate } from '../../domain/translate.ts';
import { LoginPage } from './login.ts';
import { openPage } from './page-under-test.ts';
import { AUTH_MESSAGES } from './sign-in-rules.ts';

const refusal = (code: string, statusCode = 400, message = '') => ({ code, statusCode, message });

it('explains that cookies are blocked if the browser doesn’t keep the session', async () => {
  const user = { id: 'u1', email: 'a@b.it', studios: [] };
  const server = new FakeServer().on('POST /auth/login', { user });
  const page = await openPage(LoginPage, server.on('GET /auth/session', { refreshable: false }));
  await page.submit({ email: 'a@b.it', password: 'tatuaggio1' });
  expect(page.problem().text).toBe(translate(AUTH_MESSAGES.cookies));
});

it.each<[string, unknown, string | null, keyof typeof AUTH_MESSAGES]>([
  ['signup', refusal('EMAIL_INVALID', 400, 'Il nome non va'), 'email', 'email'],
  ['signup', refusal('NAME_INVALID'), 'name', 'name'],
  ['signup', refusal('PASSWORD_WEAK'), 'password', 'weak'],
  ['signup', refusal('EMAIL_TAKEN', 409), 'email', 'exists'],
  ['signup', refusal('EMAIL_TAKEN', 400), 'email', 'exists'],
  ['signup', refusal('OTHER', 400, 'Your EMAIL is odd'), 'email', 'email'],
  ['signup', refusal('OTHER', 400, 'Il nome è strano'), 'name', 'name'],
  ['signup', refusal('OTHER', 400, 'Richiesta non valida'), 'password', 'weak'],
  ['signup', 401, null, 'generic'],
  ['login', 401, 'password', 'credentials'],
  ['login', 403, 'password', 'credentials'],
  ['login', 400, 'password', 'credentials'],
  ['login', refusal('OTHER', 400, 'Serve un indirizzo email valido.'), 'email', 'email'],
  ['login', 429, null, 'tooMany'],
  ['login', 503, null, 'generic'],
  ['login', 0, null, 'network'],
])('in mode %s, shows the error %j at the field %s', async (mode, answer, field, message) => {
  const isNew = mode === 'signup';
  const server = new FakeServer().on(`POST /auth/${isNew ? 'register' : 'login'}`, answer);
  const page = await openPage(LoginPage, server, isNew ? { registrati: '' } : {});
  const password = 'tatuaggio1';
  await page.submit({ email: 'a@b.it', password, ...(isNew && { name: 'Noa', repeat: password }) });
  expect(page.problem()).toEqual({ text: translate(AUTH_MESSAGES[message]), field, focus: field });
});

it('switches the language on selection, not when an arrow key moves the focus', async () => {
  const page = await openPage(LoginPage, new FakeServer());
  const locale = TestBed.inject(LocaleService).locale;
  const [italian, english] = document.querySelectorAll<HTMLElement>('[role=radio][lang]');
  italian.focus();
  italian.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }));
  expect([locale(), document.activeElement]).toEqual(['it', english]);
  english.click();
  await page.settle();
  expect(locale()).toBe('en');
});
