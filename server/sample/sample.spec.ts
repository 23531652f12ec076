import { eq, gt } from 'drizzle-orm';
import { describe, expect, it } from 'vitest';
import type { AppointmentList, Match, Project, ProjectDetail } from '../../contract/projects.ts';
import type { RequestList } from '../../contract/requests.ts';
import type { Thread } from '../../contract/threads.ts';
import { BUDGET_BANDS } from '../../src/app/domain/brief/brief-options.ts';
import { selectionCapCm } from '../../src/app/domain/catalog/zone-sizes.ts';
import { outbox, users } from '../database/schema/accounts.ts';
import { artists, artistSettings, flashDesigns, portfolioItems } from '../database/schema/artists.ts';
import { projects, proposals, submissions } from '../database/schema/projects.ts';
import { openTestApp } from '../testing.ts';
import { Browser } from '../testing/people.ts';
import { fillWithSamples } from './fill.ts';

const { app, db, settings } = await openTestApp();
const fresh = { db, embedded: true };

const untouched = [
  await fillWithSamples({ db, embedded: false }, { ...settings, sampleData: true }),
  await fillWithSamples(fresh, { ...settings, sampleData: false }),
  await db.$count(users),
];
it('adds no sample data to a database server, or when it is switched off', () => {
  expect(untouched).toEqual([null, null, 0]);
});

describe('a new database', async () => {
  const samples = await fillWithSamples(fresh, { ...settings, sampleData: true });
  if (!samples) throw new Error('The new database was not filled.');
  const { password, people } = samples;
  const [client, artist, owner] = await Promise.all(
    people.map(async ({ email }) => {
      const browser = new Browser(app);
      const answer = await browser.post('/auth/login', { email, password, native: false });
      expect([email, answer.statusCode]).toEqual([email, 200]);
      return browser;
    }),
  );
  const read = async <T>(browser: Browser, path: string) => {
    const answer = await browser.get(path);
    expect([path, answer.statusCode]).toEqual([path, 200]);
    return answer.json<T>();
  };

  it('is filled once, without sending any email', async () => {
    expect(await fillWithSamples(fresh, { ...settings, sampleData: true })).toBeNull();
    expect(await db.$count(outbox)).toBe(0);
  });

  it('has client projects in nearly every state', async () => {
    const projects = await read<Project[]>(client, '/me/projects');
    const states = new Set(projects.flatMap(({ replies = [] }) => replies.map(({ state }) => state)));
    expect([...states].sort()).toEqual([
      'BOOKED',
      'DATE_CHOSEN',
      'DECLINED',
      'DONE',
      'INFO_REQUESTED',
      'PROPOSAL',
      'WAITING',
      'WITHDRAWN',
    ]);
    expect(projects.filter(({ status }) => status === 'DRAFT')).toHaveLength(1);
    const { next, upcoming, past } = await read<AppointmentList>(client, '/me/appointments');
    expect([next !== null, upcoming.length, past.length]).toEqual([true, 1, 1]);
    for (const { publicToken } of projects) {
      const { replies } = await read<ProjectDetail>(client, `/me/projects/${publicToken}`);
      for (const { artist, appointment } of replies) {
        const path = `/me/projects/${publicToken}/artists/${artist.slug}/thread`;
        const { items } = await read<Thread>(client, path);
        const told = items.find(({ kind }) => kind === 'DATE_CHOSEN')?.data?.startsAt;
        expect([path, told]).toEqual([path, appointment?.startsAt]);
      }
    }
  });

  it('contains only plausible requests', async () => {
    const requests = await db
      .select({ project: projects, artist: artists.displayName, terms: artistSettings, proposal: proposals })
      .from(submissions)
      .innerJoin(projects, eq(projects.id, submissions.projectId))
      .innerJoin(artists, eq(artists.id, submissions.artistId))
      .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
      .leftJoin(proposals, eq(proposals.submissionId, submissions.id));
    const faults = requests.flatMap(({ project, artist, terms, proposal }) => {
      const { zoneSlugs, hasExistingTattoo, budgetBand } = project;
      const sizeCm = project.sizeCm ?? 0;
      const most = BUDGET_BANDS.find(({ id }) => id === budgetBand)?.maxCents ?? Infinity;
      const rules: [string, boolean][] = [
        ['is larger than its zone', sizeCm > selectionCapCm(zoneSlugs)],
        ['has no size', !sizeCm],
        ['is too small for the artist', sizeCm < (terms.minSizeCm ?? 0)],
        ['is too large for the artist', sizeCm > terms.maxSizeCm],
        ['is a cover-up that the artist refuses', hasExistingTattoo === true && !terms.acceptsCoverUp],
        ['has too small a budget', project.sourceFlashId === null && terms.priceMinCents > most],
        ['costs less than the artist ever takes', (proposal?.priceCents ?? Infinity) < terms.priceMinCents],
      ];
      return rules.filter(([, isBroken]) => isBroken).map(([rule]) => `${artist}: ${project.title} ${rule}`);
    });
    expect(faults).toEqual([]);

    const asking = await db.select().from(artistSettings).where(gt(artistSettings.depositCents, 0));
    expect(
      asking.filter(({ paymentLink, paymentMethods }) => !paymentLink && !paymentMethods.length),
    ).toEqual([]);
  });

  it('never shows a design in its artist’s portfolio or as their cover', async () => {
    const shown = await db
      .select({ cover: artists.coverUrl, work: portfolioItems.imageUrl, design: flashDesigns.imageUrl })
      .from(flashDesigns)
      .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
      .innerJoin(portfolioItems, eq(portfolioItems.artistId, artists.id));
    expect(shown.filter(({ cover, work, design }) => [cover, work].includes(design))).toEqual([]);
  });

  it('has matching artists for a new project', async () => {
    const { publicToken } = (await client.post('/projects', { origin: { city: 'Milano' } })).json<Project>();
    const brief = { zoneSlugs: ['avambraccio-sx'], styleSlugs: ['fineline'], radiusKm: 150 };
    await client.call('PATCH', `/projects/${publicToken}`, brief);
    const [best] = await read<Match[]>(client, `/projects/${publicToken}/matches`);
    expect(best).toMatchObject({ fitLabel: 'ALTA', next: { kind: 'FIRST_SLOT' } });
    expect((await read<{ items: [] }>(client, '/catalog/styles/fineline/examples')).items).toHaveLength(12);
  });

  it('has requests in every tab of an artist', async () => {
    await read(artist, '/studio/today');
    await read(artist, '/studio/calendar/times?durationMin=120');
    for (const tab of ['nuove', 'in-corso', 'prenotate', 'declinate']) {
      const { items } = await read<RequestList>(artist, `/studio/requests?tab=${tab}`);
      expect([tab, items.length > 0]).toEqual([tab, true]);
      for (const { id } of items) await read(artist, `/studio/requests/${id}`);
    }
    expect((await read<{ studios: [] }>(owner, '/studios/mine')).studios).toHaveLength(1);
  });
});
