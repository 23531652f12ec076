import { describe, expect, it } from 'vitest';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { NewPasswordPage } from './new-password.ts';
import { openPage } from './page-under-test.ts';
import { AUTH_MESSAGES } from './sign-in-rules.ts';

const CHECK = 'GET /auth/password/reset/k%2F1';
const RESET = 'POST /auth/password/reset';
const NEW = { password: 'tatuaggio1', repeat: 'tatuaggio1' };

const open = (server: FakeServer, token = ' k/1 ') => openPage(NewPasswordPage, server, { token });

describe('the password reset link', () => {
  it.each([
    [{ status: 'VALID' }, null],
    [{ status: 'EXPIRED' }, 'Link scaduto'],
    [{ status: 'USED' }, 'Link già usato'],
    [{ status: 'REPLACED' }, 'Link sostituito'],
    [{ status: 'INVALID' }, 'Link non valido'],
    [{ status: 'SOMETHING_NEW' }, 'Link non valido'],
    [0, null],
    [500, null],
  ])('with the status %j, shows the heading %j', async (answer, heading) => {
    const page = await open(new FakeServer().on(CHECK, answer));
    expect(page.textOf('h1')).toBe(heading);
    expect(page.textOf('form') === null).toBe(heading !== null);
  });

  it('isn’t checked without a token', async () => {
    const server = new FakeServer();
    const page = await open(server, ' ');
    expect(page.textOf('h1')).toBe('Link non valido');
    expect(server.calls).toEqual([]);
  });

  it('can become invalid while the password is being typed', async () => {
    const used = { code: 'RESET_USED', statusCode: 400, message: 'Link già usato' };
    const page = await open(new FakeServer().on(CHECK, 0).on(RESET, used));
    await page.submit(NEW);
    expect(page.textOf('h1')).toBe('Link già usato');
  });
});

it('rejects a short password without sending it', async () => {
  const server = new FakeServer().on(CHECK, { status: 'VALID' }).on(RESET, 400);
  const page = await open(server);
  const weak = { text: AUTH_MESSAGES.weak, field: 'password', focus: 'password' };
  await page.submit({ password: '1234567', repeat: '1234567' });
  expect(page.problem()).toEqual(weak);
  expect(server.calls).not.toContain(RESET);
  await page.submit(NEW);
  expect(page.problem()).toEqual(weak);
  expect(server.bodies.at(-1)).toEqual({ token: 'k/1', password: 'tatuaggio1', native: false });
});
