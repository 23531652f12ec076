import { describe, expect, it } from 'vitest';
import type { Consent } from '../../../../../contract/consents.ts';
import { consentActions, consentRow, consentSummaryLine, tabAdmitsConsent } from './form-texts.ts';
import { fakeConsent } from './fake-consent.ts';

const ROME = 'Europe/Rome';
const NOW = '2026-05-04T21:30:00.000Z';

describe('a consent form', () => {
  it.each([
    ['2026-05-04T13:00:00.000Z', 'oggi 15:00'],
    ['2026-05-04T22:30:00.000Z', 'domani 00:30'],
    ['2026-05-07T08:00:00.000Z', '7 mag 10:00'],
    ['2026-05-03T08:00:00.000Z', '3 mag'],
  ])('for an appointment at %s shows "%s"', (startsAt, when) => {
    expect(consentRow(fakeConsent({ startsAt }), NOW, ROME).when).toBe(when);
  });

  it('shows the client, the work and the artist', () => {
    const known = fakeConsent({ zones: ['Avambraccio sx', 'Polso sx'], style: 'Fineline' });
    expect(consentRow(known, NOW, ROME).what).toBe('Avambraccio sx, polso sx · fineline · Nina Ferri');
    expect(consentSummaryLine(known, NOW, ROME)).toBe(
      'Marta R. · avambraccio sx, polso sx, fineline · oggi 15:00',
    );
    const titled = fakeConsent({ zones: [' '], title: ' Manica · Terza seduta ' });
    expect(consentRow(titled, NOW, ROME).what).toBe('Manica · Terza seduta · Nina Ferri');
    expect(consentSummaryLine(titled, NOW, ROME)).toBe('Marta R. · manica, terza seduta · oggi 15:00');
  });

  it.each<[Partial<Consent>, string[]]>([
    [{}, ['send', 'fill']],
    [{ canSend: false }, ['print', 'fill']],
    [{ canSend: false, printedAt: NOW }, ['print', 'signed']],
    [{ state: 'SENT' }, ['print', 'signed']],
    [{ state: 'SIGNED', printedAt: NOW }, ['view']],
  ])('with %j offers the actions %j', (changes, actions) => {
    const { primary, alt } = consentActions(fakeConsent(changes));
    expect([primary, alt].flatMap((button) => button?.action ?? [])).toEqual(actions);
  });

  it('stays in today’s list whatever its state, and in the other lists only if its state fits', () => {
    const tabs = ['oggi', 'da-stampare', 'archivio'] as const;
    expect(tabs.map((tab) => tabAdmitsConsent(tab, 'SIGNED'))).toEqual([true, false, true]);
    expect(tabs.map((tab) => tabAdmitsConsent(tab, 'SENT'))).toEqual([true, true, false]);
  });
});
