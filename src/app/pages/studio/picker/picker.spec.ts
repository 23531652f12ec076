import { Router } from '@angular/router';
import { TestBed } from '@angular/core/testing';
import { expect, it, vi } from 'vitest';
import { openPage } from '../../../core/testing/fake-page.ts';
import { FakeServer } from '../../../core/testing/fake-server.ts';
import { StudioPickerPage } from './picker.ts';

it('can retry accepting an invitation if there was no response', async () => {
  const server = new FakeServer()
    .on('GET /studios/mine', { studios: [], invitations: [] })
    .on('POST /studios/invitations/accept', 0, { studioId: 's1' });
  const page = await openPage(StudioPickerPage, server, { inputs: { invito: 't' } });
  await vi.waitFor(() => expect(page.find('Riprova')).toBeDefined());
  expect(page.text()).not.toContain('Invito non accettato');
  await page.tap('Riprova');
  await vi.waitFor(() => expect(TestBed.inject(Router).url).toBe('/studio/s1'));
});
