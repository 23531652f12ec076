import { expect, test } from './journey.ts';

test.use({ settings: { preregistration: false, sampleData: true } });

test('the open marketplace is at `/`, and artists are led to their sign-up', async ({
  page,
  request,
  server: { url },
}) => {
  const home = await request.get('/demo');
  expect(home.url()).toBe(`${url}/`);
  const html = await home.text();
  expect(html).toContain('Dimmi cosa vuoi tatuarti</title>');
  const preloaded = [...html.matchAll(/"modulepreload" href="(.+?)"/g)].map(([, script]) =>
    request.get(script),
  );
  const scripts = await Promise.all(preloaded.map(async (script) => (await script).text()));
  expect(scripts.join()).toContain('vl-page-home');
  expect(await (await request.get('/sitemap-1.xml')).text()).not.toContain('/demo');

  await page.goto('/per-artisti');
  await page.getByRole('link', { name: 'Come funziona' }).first().click();
  await expect(page).toHaveURL('/#come');
  await expect(
    page.getByRole('heading', { name: 'Tre passi, dalla tua idea alla poltrona.' }),
  ).toBeInViewport();

  await page.getByRole('link', { name: 'Sei un tatuatore?' }).first().click();
  await expect(page).toHaveURL('/accedi?registrati=artista');
  await page.goto('/?src=fiera');
  await expect(page).toHaveURL('/accedi?registrati=artista');
});
