import { beforeEach, describe, expect, it } from 'vitest';
import type { ClaimStatus, ProfileClaim } from '../../../../contract/admin.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { openPage } from '../../core/testing/fake-page.ts';
import { AdminClaimsPage } from './claims.ts';
import { claimCard, claimTab, claimTone } from './claims/claim-cards.ts';

const HOUR = 3_600_000;
const claim = (id: string, change: Partial<ProfileClaim> = {}): ProfileClaim => ({
  id,
  status: 'PENDING',
  createdAt: new Date(Date.now() - HOUR).toISOString(),
  reviewedAt: null,
  reviewNote: null,
  email: `${id}@example.org`,
  name: null,
  instagram: '@Ada.Remoldini ',
  artistSlug: null,
  unclaimed: { slug: 'ada', displayName: 'Ada', instagram: 'ada.remoldini' },
  ...change,
});
const PAGE = { slug: 'ada', displayName: 'Ada', where: 'Como', styles: [], hidden: false, pendingClaims: 3 };
const refusal = {
  code: 'CLAIM_REVIEWED',
  statusCode: 409,
  message: 'Questa richiesta è già stata esaminata.',
};

let server: FakeServer;
/** The page requests the three lists at once, in the order of the tabs. */
const lists = (...pending: ProfileClaim[]) => server.on('GET /admin/claims', pending, [], []);
beforeEach(() => {
  server = new FakeServer().on('GET /admin/unclaimed', [PAGE]);
});
const open = async () => {
  const page = await openPage(AdminClaimsPage, server, { user: { id: 'u', email: 'staff@example.org' } });
  await page.settle();
  return page;
};

it('approves a claim in two taps, and rejects the other claims for the same page', async () => {
  lists(claim('a'), claim('b'), claim('c'));
  server.on('POST /admin/claims/a/approve', null);
  const page = await open();
  expect(page.text()).toContain('È lo stesso Instagram della pagina.');
  expect(page.text()).toContain('3 RICHIESTE');
  await page.tap('Approva: Ada');
  expect(page.text()).toContain(
    'Le altre 2 richieste per questa pagina si chiudono come rifiutate, senza mail.',
  );
  expect(server.calls).not.toContain('POST /admin/claims/a/approve');
  await page.tap('Sì, approva');
  expect(page.textsOf('vl-admin-claim-card vl-badge')).toEqual(['APPROVATA', 'RIFIUTATA', 'RIFIUTATA']);
  expect(page.text()).toContain('Approvata. Abbiamo scritto ad a@example.org per scegliere la password.');
  expect(page.text()).toContain('Motivo: Profilo assegnato a un altro richiedente');
  expect(page.textsOf('[role=radio]')).toEqual(['Da verificare', 'Approvate · 1', 'Rifiutate · 2']);
  expect(page.text()).toContain('Nessuna pagina non rivendicata.');
});

it('still shows a claim that was decided elsewhere, with its new status', async () => {
  server.on('GET /admin/claims', [claim('a')], [], [], [], [], [claim('a', { status: 'REJECTED' })]);
  server.on('POST /admin/claims/a/approve', refusal);
  const page = await open();
  await page.tap('Approva: Ada');
  await page.tap('Sì, approva');
  await page.settle();
  expect(page.text()).toContain(refusal.message);
  expect(page.textsOf('vl-admin-claim-card vl-badge')).toEqual(['RIFIUTATA']);
});

it('shows the new status of a claim if only the response was lost', async () => {
  server.on('GET /admin/claims', [claim('a')], [], [], [], [], [claim('a', { status: 'REJECTED' })]);
  server.on('POST /admin/claims/a/reject', 0);
  const page = await open();
  await page.tap('Rifiuta: Ada');
  await page.tap('Rifiuta la richiesta');
  await page.settle();
  expect(page.text()).toContain('controlla prima di riprovare');
  expect(page.textsOf('vl-admin-claim-card vl-badge')).toEqual(['RIFIUTATA']);
});

it('rejects a claim with a reason', async () => {
  lists(claim('a', { artistSlug: 'ada-2' }));
  server.on('POST /admin/claims/a/reject', null);
  const page = await open();
  expect(page.find('Approva:')).toBeUndefined();
  await page.tap('Rifiuta: Ada');
  await page.fill('Il motivo, se vuoi (es. l’Instagram non risponde)', '  Non risponde ');
  await page.tap('Rifiuta la richiesta');
  expect(server.bodies.at(-1)).toEqual({ note: 'Non risponde' });
  expect(page.text()).toContain('Rifiutata. Abbiamo scritto ad a@example.org.');
  expect(page.text()).toContain('2 RICHIESTE');
});

it('keeps a typed reason until another claim is opened', async () => {
  lists(claim('a'), claim('b', { unclaimed: { slug: 'bea', displayName: 'Bea', instagram: null } }));
  const page = await open();
  const reason = async (name: string) => {
    await page.tap(`Rifiuta: ${name}`);
    return page.all('textarea')[0] as HTMLTextAreaElement;
  };
  await reason('Ada');
  await page.fill('Il motivo, se vuoi (es. l’Instagram non risponde)', 'Non risponde');
  await page.tap('Chiudi');
  expect((await reason('Ada')).value).toBe('Non risponde');
  await page.tap('Chiudi');
  expect((await reason('Bea')).value).toBe('');
});

it('keeps the form for a new page when its sheet is closed', async () => {
  lists();
  const page = await open();
  await page.tap('Aggiungi un profilo');
  await page.fill('Nome d’arte', 'Ada');
  await page.submit();
  await page.tap('Chiudi');
  await page.tap('Aggiungi un profilo');
  expect((page.all('[placeholder="Nome d’arte"]')[0] as HTMLInputElement).value).toBe('Ada');
  expect(page.text()).toContain('C’è già una pagina con questo nome: Ada.');
});

describe('a staff page that fails to load', () => {
  it.each([
    [401, 'Accedi per continuare'],
    [403, 'Sei entrato come staff@example.org.'],
    [500, 'Le richieste non si sono caricate'],
  ])('explains why after status %s', async (status, text) => {
    server.on('GET /admin/claims', status);
    expect((await open()).text()).toContain(text);
    expect(server.calls).not.toContain('GET /admin/unclaimed');
  });
});

it.each<[string | undefined, ClaimStatus]>([
  ['Approvate ', 'APPROVED'],
  ['rifiutate', 'REJECTED'],
  ['altro', 'PENDING'],
  [undefined, 'PENDING'],
])('with the URL parameter %j, opens the tab %s', (stato, status) => {
  expect(claimTab(stato).status).toBe(status);
});

it('escapes the claimant’s email address, so that no other recipient can be added', () => {
  const { mailto } = claimCard(claim('a', { email: 'x@y.it?bcc=z@y.it' }), Date.now());
  expect(mailto).toBe('mailto:x@y.it%3Fbcc%3Dz@y.it');
});

it('highlights a claim that has been pending for more than two days', () => {
  const at = claim('a', { createdAt: '2026-05-01T10:00:00.000Z' });
  const then = Date.parse(at.createdAt) + 48 * HOUR;
  expect([claimTone(at, then), claimTone(at, then + 1)]).toEqual(['neutral', 'amber']);
});
