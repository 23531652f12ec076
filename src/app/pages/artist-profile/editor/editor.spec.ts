import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { RefetchTrigger } from '../../../core/server-state/refetch-trigger.ts';
import { fakeProfile } from '../fake-profile.ts';
import { ArtistEditPage } from './editor.ts';
import { toggleLanguage, withTypedLanguage } from './languages.ts';

const STYLE = { slug: 'blackwork', name: 'Blackwork' };

let server: FakeServer;

async function open(...answers: unknown[]) {
  server = new FakeServer().on('GET /studio/profile', fakeProfile()).on('PATCH /studio/profile', ...answers);
  const page = await openPage(ArtistEditPage, server);
  const sent = () =>
    server.calls.flatMap((call, index) => (call.startsWith('PATCH') ? [server.bodies[index]] : []));
  const isPublic = () => page.find('Profilo pubblico visibile')?.getAttribute('aria-checked') === 'true';
  return { page, sent, isPublic };
}

describe('the profile’s visibility switch', () => {
  it('sends one request at a time, and returns to the saved state if it fails', async () => {
    const first = Promise.withResolvers();
    const { page, sent, isPublic } = await open(first.promise, 500);
    const flip = () => page.press('Profilo pubblico visibile');
    await flip();
    await flip();
    await flip();
    expect(sent()).toEqual([{ published: false }]);
    await flip();
    first.resolve(500);
    await page.settle();
    expect(sent()).toEqual([{ published: false }, { published: true }]);
    expect(isPublic()).toBe(true);
    expect(page.text()).toContain('Il profilo non è stato pubblicato. Riprova.');
  });
});

it('sends only the first and the last of several quick style changes', async () => {
  const first = Promise.withResolvers();
  const { page, sent } = await open(first.promise, fakeProfile({ stylesMain: [STYLE] }));
  await page.press('Blackwork');
  await page.press('Fineline');
  await page.press('Fineline');
  first.resolve(fakeProfile({ stylesMain: [STYLE] }));
  await page.settle();
  expect(sent()).toEqual([
    { styleSlugs: ['blackwork'], from: { styleSlugs: [] } },
    { secondaryStyleSlugs: ['fineline'], from: { secondaryStyleSlugs: [] } },
  ]);
});

it('saves one section without losing unsaved text in another', async () => {
  const saved = fakeProfile({ bio: 'Linee sottili.', missing: ['COVER'] });
  const { page, sent } = await open(saved);
  await page.fill('nome.cognome', '@nina.ferri');
  await page.fill('Due righe su di te e su come lavori.', ' Linee sottili. ');
  expect(page.find('Salva')?.getAttribute('aria-disabled')).toBeNull();
  await page.tap('Salva');
  expect(sent()).toEqual([{ bio: 'Linee sottili.' }]);
  expect(page.text()).toContain('Manca ancora la foto di copertina.');
  expect(page.text()).toContain('Salvato ✓');
  expect(document.querySelector<HTMLInputElement>('[placeholder="nome.cognome"]')?.value).toBe('@nina.ferri');
});

it('says that the contacts are saved', async () => {
  const { page } = await open(
    fakeProfile({ socials: { instagram: 'nina.ferri', publicEmail: null, website: null } }),
  );
  await page.fill('nome.cognome', '@nina.ferri');
  page.all('vl-profile-contacts-block button').at(-1)?.click();
  await page.settle();
  expect(page.textsOf('vl-profile-contacts-block button').at(-1)).toBe('Salvato ✓');
});

it('merges changes from another device with unsaved edits', async () => {
  const newer = fakeProfile({ city: 'Torino', bio: 'Nuova.', languages: ['Italiano', 'Deutsch'] });
  const { page, sent } = await open(newer);
  await page.fill('Due righe su di te e su come lavori.', 'Linee sottili.');
  await page.tap('English');
  server.on('GET /studio/profile', newer);
  TestBed.inject(RefetchTrigger).next();
  await page.settle();
  await page.tap('Salva');
  expect(sent()).toEqual([
    {
      ...{ bio: 'Linee sottili.', languages: ['Italiano', 'Deutsch', 'English'] },
      from: { languages: ['Italiano', 'Deutsch'] },
    },
  ]);
});

it('names the photo that wasn’t uploaded in the error below the photos, and says why', async () => {
  const { page } = await open();
  const refusal = { code: 'IMAGE_TOO_LARGE', statusCode: 413, message: 'Troppo pesante.' };
  server.on('POST /media/upload', refusal, 0);
  const chooser = page.all('vl-image-picker input')[0];
  Object.defineProperty(chooser, 'files', { value: [new File(['x'], 'a.png')] });
  chooser.dispatchEvent(new Event('change'));
  await page.settle();
  const [alert] = page.all('[role=alert]');
  expect(alert.textContent).toContain('Foto di copertina');
  expect(alert.previousElementSibling?.className).toContain('pictures');

  // Without a response, the user can't check whether the photo was stored, because no page shows it yet.
  chooser.dispatchEvent(new Event('change'));
  await page.settle();
  expect(page.textsOf('[role=alert]')[0]).toContain('La foto non è partita.');
});

it('asks for the missing email address if the artist wants to show it on the profile', async () => {
  const { page } = await open();
  await page.tap('Mostra l’email sul profilo');
  expect(page.text()).toContain('Per mostrare l’email sul profilo, scrivila qui sopra.');
});

it('stores at most eight languages, without duplicates', () => {
  const eight = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
  expect(toggleLanguage(['Italiano'], 'italiano ')).toEqual([]);
  expect(toggleLanguage(eight, 'Polski')).toBe(eight);
  expect(withTypedLanguage(['Polski'], ' polski ')).toEqual(['Polski']);
  expect(withTypedLanguage([], '  Lingua   dei segni ')).toEqual(['Lingua dei segni']);
});
