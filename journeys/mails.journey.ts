import { expect, test } from '@playwright/test';
import { renderMail } from '../server/outbox/layout.ts';

test('an email with a long link fits the width of a phone', async ({ page }) => {
  const link = `https://example.org/${'a'.repeat(300)}`;
  const action = { label: 'Apri la conversazione', path: '/' };
  const mail = { subject: `Leo ti ha scritto: ${link}`, lines: [link], action };
  const { html } = renderMail(mail, { webOrigin: 'https://vellora.example', locale: 'it' });
  await page.setContent(html);
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(390);
});
