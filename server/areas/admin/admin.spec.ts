import { eq } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { ProfileClaim, UnclaimedProfile } from '../../../contract/admin.ts';
import { mailLinks, outbox, users } from '../../database/schema/accounts.ts';
import { artists, unclaimedProfiles } from '../../database/schema/artists.ts';
import { openTestApp } from '../../testing.ts';
import { Browser, PASSWORD, signUp } from '../../testing/people.ts';
import { setAdmin } from './rights.ts';

const { app, db } = await openTestApp();
const guest = new Browser(app, { 'accept-language': 'de-AT,de;q=0.9,it;q=0.5' });
const { browser: staff, user } = await signUp(app, { email: 'staff@example.org' });

const PAGE = {
  displayName: 'Ada Remoldini',
  where: 'Como',
  city: 'Como',
  instagram: 'ada.remoldini',
  styleSlugs: ['fineline', 'blackwork', 'dotwork', 'realismo'],
  sourceText: null,
  sourceUrl: null,
};
let count = 0;
/** Creates an unclaimed page, and a claim on it from each email address. */
async function claimed(...emails: string[]) {
  const page = await staff.post('/admin/unclaimed', { ...PAGE, displayName: `Ada ${++count}` });
  const { slug } = page.json<UnclaimedProfile>();
  for (const email of emails) await guest.post(`/artists/${slug}/claim`, { instagram: 'ada', email });
  const claims = (await staff.get('/admin/claims')).json<ProfileClaim[]>();
  return { slug, claims: claims.filter(({ unclaimed }) => unclaimed.slug === slug) };
}
const approve = async ({ id }: ProfileClaim) => {
  const answer = await staff.post(`/admin/claims/${id}/approve`);
  return answer.statusCode === 204 ? 'done' : answer.json().code;
};
const accountOf = async (email: string) => {
  const [account] = await db
    .select({ account: users, artist: artists })
    .from(users)
    .leftJoin(artists, eq(artists.userId, users.id))
    .where(eq(users.email, email));
  return account;
};
const mailsTo = async (email: string) => {
  const mails = await db.select().from(outbox).where(eq(outbox.toEmail, email));
  return mails.map(({ template }) => template);
};

it('grants admin rights only to accounts with a verified email address', async () => {
  expect(await setAdmin(db, user.email, true)).toBe(false);
  expect((await staff.get('/admin/claims')).statusCode).toBe(403);
  await db.update(users).set({ emailProvenAt: new Date().toISOString() }).where(eq(users.id, user.id));
  expect(await setAdmin(db, ' Staff@example.org', true)).toBe(true);
  expect((await staff.get('/admin/claims')).statusCode).toBe(200);
  expect((await guest.get('/admin/unclaimed')).statusCode).toBe(401);
});

describe('an unclaimed page', () => {
  it('can’t replace an existing page', async () => {
    const made = await staff.post('/admin/unclaimed', PAGE);
    expect(made.json()).toMatchObject({ slug: 'ada-remoldini', hidden: false, pendingClaims: 0 });
    const { user: artist } = await signUp(app, { name: 'Berta Lodi', intent: 'ARTIST' });
    expect(artist.artistSlug).toBe('berta-lodi');
    for (const displayName of ['ADA Remoldinì', 'Berta & Lodi', 'Berta Lodi', 'Cities']) {
      const again = await staff.post('/admin/unclaimed', { ...PAGE, displayName, where: 'Altrove' });
      expect([displayName, again.json().code]).toEqual([
        displayName,
        displayName === 'Berta & Lodi' ? undefined : 'PAGE_EXISTS',
      ]);
    }
    expect((await guest.get('/artists/ada-remoldini')).json()).toMatchObject({ where: 'Como' });
  });

  it.each([
    ['javascript:alert(1)', 400],
    ['https://localhost/x', 400],
    [`https://a.it/${'x'.repeat(490)}`, 400],
    ['https://a.it/fiera', 200],
  ])('with the source %s returns %i', async (sourceUrl, status) => {
    const body = { ...PAGE, displayName: `Fonte ${++count}`, sourceUrl };
    expect((await staff.post('/admin/unclaimed', body)).statusCode).toBe(status);
  });

  it('can’t be viewed or claimed once removed', async () => {
    const { slug, claims } = await claimed('presto@example.org');
    const remove = async () => (await staff.call('DELETE', `/admin/unclaimed/${slug}`)).statusCode;
    expect([await remove(), await remove()]).toEqual([204, 404]);
    expect((await guest.get(`/artists/${slug}`)).statusCode).toBe(404);
    const late = await guest.post(`/artists/${slug}/claim`, { instagram: 'ada', email: 'tardi@example.org' });
    expect(late.statusCode).toBe(404);
    expect(await approve(claims[0])).toBe('PAGE_REMOVED');
    const pages = (await staff.get('/admin/unclaimed')).json<UnclaimedProfile[]>();
    expect(pages.find((page) => page.slug === slug)).toMatchObject({ hidden: true, pendingClaims: 1 });
  });
});

describe('approving a claim', () => {
  it('moves the page to a new account that only the mailed link opens', async () => {
    const { slug, claims } = await claimed('ada@example.org', 'altra@example.org');
    expect(await approve(claims[0])).toBe('done');
    const owner = await accountOf('ada@example.org');
    expect(owner.account).toMatchObject({ passwordHash: null, emailProvenAt: null });
    expect(owner.artist).toMatchObject({
      slug,
      published: false,
      styleSlugs: ['fineline', 'blackwork', 'dotwork'],
      secondaryStyleSlugs: ['realismo'],
    });
    const [link] = await db.select().from(mailLinks).where(eq(mailLinks.userId, owner.account.id));
    expect((Date.parse(link.expiresAt) - Date.now()) / 86_400_000).toBeCloseTo(7, 2);
    expect([await mailsTo('ada@example.org'), await mailsTo('altra@example.org')]).toEqual([
      ['claim-approved'],
      [],
    ]);

    const rejected = (await staff.get('/admin/claims?status=REJECTED')).json<ProfileClaim[]>();
    expect(rejected.find(({ email }) => email === 'altra@example.org')).toMatchObject({
      reviewNote: 'Profilo assegnato a un altro richiedente',
    });
    expect(await approve(claims[1])).toBe('CLAIM_REVIEWED');
    const pages = (await staff.get('/admin/unclaimed')).json<UnclaimedProfile[]>();
    expect(pages.some((page) => page.slug === slug)).toBe(false);
    expect((await guest.get(`/artists/${slug}`)).json()).toMatchObject({ claimed: false });
  });

  it('locks out a stranger who had signed up with the claimant’s email address', async () => {
    const email = 'occupata@example.org';
    const { browser: stranger } = await signUp(app, { email, intent: 'ARTIST', name: 'Finta Ada' });
    const { slug, claims } = await claimed(email);
    expect(await approve(claims[0])).toBe('done');
    expect((await stranger.get('/me/account')).statusCode).toBe(401);
    expect((await guest.post('/auth/login', { email, password: PASSWORD, native: false })).statusCode).toBe(
      401,
    );
    expect((await accountOf(email)).artist?.slug).toBe(slug);
    expect((await staff.post('/admin/unclaimed', { ...PAGE, displayName: 'Finta Ada' })).statusCode).toBe(
      200,
    );
  });

  it('keeps the password and sessions of a verified account, which can’t get a second page', async () => {
    const email = 'vera@example.org';
    const { browser, user: owner } = await signUp(app, { email });
    await db.update(users).set({ emailProvenAt: new Date().toISOString() }).where(eq(users.id, owner.id));
    const [first, second] = [await claimed(email), await claimed(email)];
    expect(await approve(first.claims[0])).toBe('done');
    expect((await browser.get('/me/account')).statusCode).toBe(200);
    expect(await approve(second.claims[0])).toBe('ALREADY_ARTIST');
    const [page] = await db.select().from(unclaimedProfiles).where(eq(unclaimedProfiles.slug, second.slug));
    expect(page.artistId).toBeNull();
    const claims = (await staff.get('/admin/claims?status=PENDING')).json<ProfileClaim[]>();
    expect(claims.find((claim) => claim.email === email)?.artistSlug).toBe(first.slug);
  });

  it('succeeds only once when two claims are approved at the same time', async () => {
    const { claims } = await claimed('uno@example.org', 'due@example.org');
    expect((await Promise.all(claims.map(approve))).sort()).toEqual(['CLAIM_REVIEWED', 'done']);
  });
});

it('mails a rejected claimant the reason, only once', async () => {
  const { claims } = await claimed('no@example.org');
  const reject = (note?: string) => staff.post(`/admin/claims/${claims[0].id}/reject`, { note });
  expect((await reject('x'.repeat(301))).statusCode).toBe(400);
  expect((await reject('L’Instagram non risponde')).statusCode).toBe(204);
  expect((await reject()).json().code).toBe('CLAIM_REVIEWED');
  const [mail] = await db.select().from(outbox).where(eq(outbox.toEmail, 'no@example.org'));
  expect(mail).toMatchObject({
    template: 'claim-rejected',
    locale: 'de',
    data: { reason: 'L’Instagram non risponde' },
  });
});
