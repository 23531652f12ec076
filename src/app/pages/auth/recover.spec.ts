import { afterEach, expect, it, vi } from 'vitest';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { translate } from '../../domain/translate.ts';
import { openPage } from './page-under-test.ts';
import { RecoverPage } from './recover.ts';
import { RECOVER_MESSAGES, RESEND_DELAY_MS } from './recovery-rules.ts';
import { AUTH_MESSAGES } from './sign-in-rules.ts';

const FORGOT = 'POST /auth/password/forgot';
const RESEND = 'Non è arrivata? Rimandala';

afterEach(() => {
  vi.useRealTimers();
  history.replaceState(null, '');
});

it.each([
  [null, null],
  [404, null],
  [400, translate(AUTH_MESSAGES.email)],
  [429, RECOVER_MESSAGES.tooMany],
  [500, AUTH_MESSAGES.generic],
  [0, AUTH_MESSAGES.network],
])(
  'for the response %j, shows the error %j, or says that the email was sent if there is none',
  async (answer, problem) => {
    const server = new FakeServer().on(FORGOT, answer);
    const page = await openPage(RecoverPage, server);
    await page.submit({ email: ' Eva@Example.org ' });
    expect(server.bodies).toEqual([{ email: 'eva@example.org', locale: 'it' }]);
    expect(page.problem().text).toBe(problem);
    expect(page.textOf('h1')).toBe(problem ? null : 'Controlla la posta');
  },
);

it('offers to resend the link after a delay', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const server = new FakeServer().on(FORGOT, null, 429, null);
  const page = await openPage(RecoverPage, server);
  await page.submit({ email: 'eva@example.org' });
  const shownAfterDelay = async () => {
    await vi.advanceTimersByTimeAsync(RESEND_DELAY_MS);
    await page.settle();
    return page.textOf('[aria-live]');
  };
  expect(page.textOf('[aria-live]')).toBe('');
  expect(await shownAfterDelay()).toBe(RESEND);

  await page.press(RESEND);
  expect([page.textOf('[aria-live]'), page.textOf('[role=alert]')]).toEqual([
    RESEND,
    RECOVER_MESSAGES.tooMany,
  ]);
  await page.press(RESEND);
  expect([page.textOf('[aria-live]'), page.textOf('[role=alert]')]).toEqual([
    translate(RECOVER_MESSAGES.resent),
    null,
  ]);
  expect(await shownAfterDelay()).toBe(RESEND);
  expect(server.calls).toHaveLength(3);
});
