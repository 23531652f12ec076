import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { expect, it } from 'vitest';
import type { StudioRole } from '../../../../../contract/studios.ts';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { DEFAULT_STUDIO_PREFERENCES } from '../../../domain/studios/studio-options.ts';
import { fakeStudio } from '../fake-studio.ts';
import { StudioHubPage } from './hub.ts';

const EXITS = ['Cambia studio', 'Il tuo account', 'Esci'];

it.each<[StudioRole, string[]]>([
  ['OWNER', ['Walk-in al bancone', 'Team', 'Postazioni', 'Guest', 'Profilo pubblico', 'Impostazioni']],
  ['MANAGER', ['Walk-in al bancone', 'Team']],
  ['GUEST', []],
])('shows %s only the pages that the role allows', async (role, areas) => {
  const preferences = { ...DEFAULT_STUDIO_PREFERENCES, guestManagement: false };
  const server = new FakeServer().on('GET /studios/s1', fakeStudio({ role, preferences }));
  const page = await openPage(StudioHubPage, server, {
    inputs: { id: 's1' },
    user: { email: 'nadia@example.org', role: 'CLIENT' },
  });
  // Owners and managers have this button on their own member page instead.
  const exits = role === 'GUEST' ? EXITS.toSpliced(2, 0, 'Esci dal team') : EXITS;
  expect(page.textsOf('.heading')).toEqual([...areas, ...exits]);
  expect(page.text().includes('Il tuo ruolo qui non gestisce altro')).toBe(!areas.length);
  expect(page.all('.account button').at(-1)?.textContent).toContain('nadia@example.org');
});

it('can retry when the studio fails to load', async () => {
  const server = new FakeServer().on('GET /studios/s1', 500, fakeStudio());
  const page = await openPage(StudioHubPage, server, { inputs: { id: 's1' }, user: { artistSlug: 'nadia' } });
  await page.settle();
  expect(page.text()).toContain('Lo studio non si è caricato');
  await page.tap('Riprova');
  await page.settle();
  expect(page.text()).toContain('Spente: la prima sedia le accende');
  expect(page.find('Torna all’area tatuatore')).toBeDefined();
});

it.each([
  ['', null],
  [', even if the first response was lost', 404],
])('lets a guest leave after explaining what happens to their appointments%s', async (_, answer) => {
  const studio = fakeStudio({ role: 'GUEST', memberId: 'm9', ownAppointments: 2 });
  const server = new FakeServer()
    .on('GET /studios/s1', studio)
    .on('GET /studios/mine', { studios: [], invitations: [] })
    .on('DELETE /studios/s1/team/m9', answer);
  const page = await openPage(StudioHubPage, server, { inputs: { id: 's1' }, user: { artistSlug: 'nadia' } });
  await page.tap('Esci dal team');
  expect(page.text()).toContain('2 tuoi appuntamenti cambiano indirizzo');
  page.all('dialog button')[0].click();
  await page.settle();
  expect(server.calls).toContain('DELETE /studios/s1/team/m9');
  expect(TestBed.inject(Router).url).toBe('/studio');
});
