import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { User } from '../../../../contract/auth.ts';
import type { DraftPatch, Project } from '../../../../contract/projects.ts';
import { STORAGE_KEYS } from '../../core/device/storage.ts';
import { GlobalErrors } from '../../core/frame/global-errors.ts';
import { AuthService } from '../../core/session/auth.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { OriginService } from '../client-discovery/origin.ts';
import { emptyAnswers } from './brief-answers.ts';
import { BriefStore } from './brief-store.ts';
import { fakeMatch, fakeProject, keepDraft } from './fake-project.ts';

const ARTIST = { id: 'a1', slug: 'noa', displayName: 'Noa', photoUrl: null, booksStatus: 'OPEN' as const };
const PICTURE = { id: 'r1', url: '/api/media/r1.webp', name: 'rosa.png', kind: 'REFERENCE' as const };

let server: FakeServer;
/** Changes the draft on the server, as another device would. */
let changeElsewhere: (patch: DraftPatch) => Project;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  server = new FakeServer().on('POST /media/upload', { url: PICTURE.url });
  changeElsewhere = keepDraft(server);
});
afterEach(() => vi.useRealTimers());

/** Restarts the app on this device. */
function launch(): BriefStore {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [server.providers] });
  return TestBed.inject(BriefStore);
}

async function restored(): Promise<BriefStore> {
  const store = launch();
  await store.restore();
  return store;
}

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const saves = () =>
  server.bodies
    .filter((_, index) => server.calls[index].startsWith('PATCH'))
    .map((body) => {
      const { from, ...changes } = body as DraftPatch;
      return changes;
    });
const calls = (verb: string) => server.calls.filter((call) => call.startsWith(verb));
const stored = (key: string): unknown => JSON.parse(localStorage.getItem(key) ?? 'null');
const localCopy = () => stored(STORAGE_KEYS.projectLocal) as Record<string, unknown> | null;

/** A response that the test resolves later. */
function later<T>() {
  return Promise.withResolvers<T>();
}

/** Stores a draft on the device, as an earlier run of the app would. */
function leaveCopy(copy: Record<string, unknown>): void {
  localStorage.setItem(STORAGE_KEYS.projectLocal, JSON.stringify({ v: 2, ...copy }));
}

describe('saving', () => {
  it('creates one project and saves once, 600 ms after the last of several changes', async () => {
    const store = await restored();
    store.setConcept('Una r');
    await wait(400);
    store.setConcept('Una rosa');
    await wait(599);
    expect(server.calls).toEqual([]);
    await wait(1);
    expect(server.calls).toEqual(['POST /projects', 'PATCH /projects/t1']);
    expect(saves()[0].conceptText).toBe('Una rosa');
    expect(store.saveState()).toBe('saved');
    expect(stored(STORAGE_KEYS.projectTokens)).toEqual(['t1']);
    await wait(5000);
    expect(calls('PATCH')).toHaveLength(1);
  });

  it('never runs two saves at once, and saves later changes afterwards', async () => {
    const slow = later<Project>();
    server.on('PATCH /projects/t1', slow.promise, fakeProject());
    const store = await restored();
    store.setNotes('prima');
    await wait(600);
    store.setNotes('poi');
    await wait(2000);
    expect(saves().map(({ notes }) => notes)).toEqual(['prima']);
    expect(localCopy()).toMatchObject({ dirty: true });

    slow.resolve(fakeProject());
    await wait(600);
    expect(saves().map(({ notes }) => notes)).toEqual(['prima', 'poi']);
    expect(localCopy()).toMatchObject({ dirty: false });
  });

  it('saves only once if several callers wait for a running save', async () => {
    const [first, second] = [later<Project>(), later<Project>()];
    server.on('PATCH /projects/t1', first.promise, second.promise, fakeProject());
    const store = await restored();
    store.setNotes('prima');
    await wait(600);
    store.setNotes('poi');
    const waiting = [store.flush(), store.flush()];
    first.resolve(fakeProject());
    await wait(2000);
    expect(saves().map(({ notes }) => notes)).toEqual(['prima', 'poi']);
    second.resolve(fakeProject());
    await Promise.all(waiting);
    await wait(2000);
    expect(saves()).toHaveLength(2);
  });

  it('creates one project if saving, uploading an image and loading results all need it', async () => {
    const slow = later<Project>();
    server.on('POST /projects', slow.promise).on('GET /projects/t1/matches', []);
    const store = await restored();
    store.setTravel(50);
    const all = Promise.all([store.flush(), store.addReference(new Blob()), store.loadMatches()]);
    await wait(100);
    slow.resolve(fakeProject());
    await all;
    expect(calls('POST /projects')).toEqual(['POST /projects', 'POST /projects/t1/references']);
  });

  it('creates no project for a client who has only looked at the steps', async () => {
    const store = await restored();
    store.goTo(3);
    expect(localCopy()).toMatchObject({ step: 3, empty: true });
    store.goTo(0);
    expect(localCopy()).toBeNull();
    await wait(1000);
    expect(server.calls).toEqual([]);
  });

  it('sends no request for a change that isn’t possible', async () => {
    const store = await restored();
    for (const slug of ['fineline', 'dotwork', 'sketch']) store.toggleStyle(slug);
    await wait(600);
    store.toggleStyle('maori');
    store.setSize(Number.NaN);
    store.setTitle('');
    await wait(600);
    expect(calls('PATCH')).toHaveLength(1);
  });

  it.each([
    ['is gone', 404, 404],
    ['belongs to another account', 403, 403],
  ])('starts a new project with all answers and images if the old one %s', async (_, refusal, found) => {
    const store = await restored();
    await store.addReference(new Blob(), 'rosa.png');
    server.on('PATCH /projects/t1', refusal).on('GET /projects/t1', found);
    store.setNotes('ciao');
    await wait(600);
    expect(store.saveState()).toBe('error');
    expect(store.token()).toBeNull();
    expect(store.references()).toHaveLength(1);

    keepDraft(server, fakeProject({ publicToken: 't2' }));
    await store.flush();
    expect(store.token()).toBe('t2');
    expect(saves().at(-1)).toMatchObject({ notes: 'ciao' });
    expect(server.bodies[server.calls.indexOf('POST /projects/t2/references')]).toEqual({
      url: PICTURE.url,
      name: PICTURE.name,
      kind: PICTURE.kind,
    });
    expect(store.references()).toEqual([PICTURE]);
  });
});

describe('a brief on two devices', () => {
  it('merges the changes of both devices, even after a reload', async () => {
    const store = await restored();
    store.setConcept('Una rosa');
    store.pickZone('polso-sx', 'braccio-sx');
    await store.flush();
    changeElsewhere({ conceptText: 'Una rosa con le spine', budgetBand: 'UPTO_300' });
    store.setTitle('Rosa');
    await store.flush();
    expect(saves().at(-1)).toEqual({ title: 'Rosa' });
    expect(store.answers()).toMatchObject({ conceptText: 'Una rosa con le spine', budgetBand: 'UPTO_300' });

    const reloaded = await restored();
    changeElsewhere({ conceptText: 'Una peonia' });
    reloaded.setNotes('Senza colore');
    await reloaded.flush();
    expect(saves().at(-1)).toEqual({ notes: 'Senza colore' });
    expect(reloaded.answers()).toMatchObject({ title: 'Rosa', conceptText: 'Una peonia' });
  });

  it('merges texts that were changed on both devices, and keeps the newest choice', async () => {
    const store = await restored();
    store.setNotes('Una rosa');
    await store.flush();
    changeElsewhere({ notes: 'Una rosa, sul polso', budgetBand: 'OVER_1200', radiusKm: 50 });
    store.setNotes('Una rosa rossa');
    store.setBudget('B300_600');
    await store.flush();
    const changes = { notes: 'Una rosa, sul polso rossa', budgetBand: 'B300_600' };
    expect(saves().at(-1)).toEqual(changes);
    expect([store.saveState(), store.answers()]).toMatchObject(['saved', { ...changes, radiusKm: 50 }]);
  });

  it('shows changes from the other device when the client returns, but not in text being typed', async () => {
    const store = await restored();
    store.setNotes('Linee ');
    await store.flush();
    expect(store.answers().notes).toBe('Linee ');
    changeElsewhere({ radiusKm: 50, notes: 'Linee' });
    await store.refresh();
    expect(store.answers()).toMatchObject({ radiusKm: 50, notes: 'Linee ' });
    expect(calls('PATCH')).toHaveLength(1);
  });

  it('merges texts that were written offline, but doesn’t overwrite newer choices', async () => {
    const store = await restored();
    store.setConcept('Una rosa');
    store.setBudget('UPTO_300');
    await store.flush();
    server.on('PATCH /projects/t1', 0).on('GET /projects/t1', 0);
    store.setConcept('Una rosa rossa');
    store.setBudget('B300_600');
    store.setTitle('Rosa');
    await store.flush();

    keepDraft(server, changeElsewhere({ conceptText: 'Una rosa, sul polso', budgetBand: 'OVER_1200' }));
    const reloaded = await restored();
    await reloaded.flush();
    const kept = { conceptText: 'Una rosa, sul polso rossa', budgetBand: 'OVER_1200', title: 'Rosa' };
    expect(reloaded.answers()).toMatchObject(kept);
    expect(saves().at(-1)).toEqual({ conceptText: kept.conceptText, title: 'Rosa' });
  });

  it('keeps a choice made offline if the one on the server is older', async () => {
    const store = await restored();
    store.setBudget('UPTO_300');
    await store.flush();
    const older = changeElsewhere({ budgetBand: 'OVER_1200', radiusKm: 50 });
    await wait(1000);
    server.on('PATCH /projects/t1', 0).on('GET /projects/t1', 0);
    store.setBudget('B300_600');
    await store.flush();

    keepDraft(server, older);
    const reloaded = await restored();
    await reloaded.flush();
    expect(saves().at(-1)).toEqual({ budgetBand: 'B300_600' });
    expect(reloaded.answers()).toMatchObject({ budgetBand: 'B300_600', radiusKm: 50 });
  });

  it('recognises its own change if a save arrived but got no response', async () => {
    const store = await restored();
    store.setNotes('Una');
    await store.flush();
    const arrives = (patch: DraftPatch) => changeElsewhere(patch) && 0;
    server.on('PATCH /projects/t1', arrives, changeElsewhere);
    store.setNotes('Una rosa');
    await store.flush();
    store.setNotes('Una rosetta');
    await store.flush();
    expect(saves().at(-1)).toEqual({ notes: 'Una rosetta' });
  });

  it('keeps the latest recipient, even if the page of an earlier one is opened again', async () => {
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    changeElsewhere({ entryMode: 'DIRECT', targetArtistSlug: 'noa' });
    store.setTitle('Rosa');
    await store.flush();
    expect([store.mode(), store.targetName()]).toEqual(['direct', 'Noa']);
    expect(saves().at(-1)).toEqual({ title: 'Rosa' });

    const told = calls('PATCH').length;
    changeElsewhere({ entryMode: 'DISCOVERY' });
    server.on('GET /artists/noa', { claimed: true, ...ARTIST });
    const reloaded = launch();
    await reloaded.enter({ mode: 'direct', artistSlug: 'noa' });
    await reloaded.flush();
    expect([reloaded.mode(), calls('PATCH').length]).toEqual(['discovery', told]);
  });

  it('has to be reviewed before it is sent if it was changed on the other device', async () => {
    server.on('POST /projects/t1/send', { sent: 1, artists: [], project: fakeProject({ status: 'SENT' }) });
    const store = await restored();
    store.setNotes('vecchio');
    await store.flush();
    changeElsewhere({ notes: 'nuovo' });
    expect(await store.send()).toBeNull();
    expect(store.answers().notes).toBe('nuovo');
    expect(server.calls).not.toContain('POST /projects/t1/send');
    expect(await store.send()).toMatchObject({ sent: 1 });
  });

  it('disappears here if its owner deletes it on the other device', async () => {
    localStorage.setItem(STORAGE_KEYS.projectOwned, '["t1"]');
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    server.on('GET /projects/t1', 404);
    await store.refresh();
    await store.flush();
    expect([store.token(), store.answers(), localCopy()]).toEqual([null, emptyAnswers(), null]);
    expect(calls('POST')).toHaveLength(1);
  });

  it('can’t be sent twice, but a new one can be started', async () => {
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    server.on('GET /projects/t1', fakeProject({ status: 'SENT' })).on('PATCH /projects/t1', 400);
    store.setNotes('y');
    expect(await store.send()).toBeNull();
    expect([store.isSent(), store.token(), store.answers().notes]).toEqual([true, 't1', 'y']);
    expect(calls('POST')).toEqual(['POST /projects']);
    await store.startNew();
    expect([store.isSent(), store.answers(), localCopy()]).toEqual([false, emptyAnswers(), null]);
  });
});

describe('a brief in two tabs', () => {
  /** Stores or removes a draft as another tab would, and notifies this tab. */
  function writeInOtherTab(copy: Record<string, unknown> | null): void {
    if (copy) leaveCopy({ id: 7, ...copy });
    else localStorage.removeItem(STORAGE_KEYS.projectLocal);
    window.dispatchEvent(new StorageEvent('storage', { key: STORAGE_KEYS.projectLocal }));
  }

  it('is a single project that both tabs can change', async () => {
    const store = await restored();
    const answers = { ...emptyAnswers(), notes: 'Una rosa' };
    writeInOtherTab({ token: null, dirty: true, answers });
    expect(store.answers().notes).toBe('Una rosa');
    writeInOtherTab({ token: 't1', answers });
    changeElsewhere({ notes: 'Una rosa' });
    store.setTitle('Rosa');
    await store.flush();
    expect(server.calls).toEqual(['GET /projects/t1', 'PATCH /projects/t1']);
    expect(saves()).toEqual([{ title: 'Rosa' }]);
  });

  it('isn’t replaced by another brief in the other tab, but shows if it was sent there', async () => {
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    writeInOtherTab({ token: 't2', answers: { ...emptyAnswers(), notes: 'altro' } });
    await wait();
    expect(store.answers().notes).toBe('x');
    expect(calls('GET')).toEqual([]);
    server.on('GET /projects/t1', fakeProject({ status: 'SENT' }));
    writeInOtherTab(null);
    await wait();
    expect(store.isSent()).toBe(true);
  });
});

describe('the client’s city', () => {
  it('is added to a project that was created without it, and reloads the matches', async () => {
    server.on('GET /projects/t1/matches', []);
    const store = await restored();
    store.setTravel(50);
    await store.loadMatches();
    expect(store.lacksCity()).toBe(true);

    TestBed.inject(OriginService).setCity('Parma');
    expect(store.lacksCity()).toBe(false);
    await store.loadMatches();
    await store.loadMatches();
    expect(saves().map(({ origin }) => origin)).toEqual([undefined, { city: 'Parma' }]);
    expect(calls('GET /projects/t1/matches')).toHaveLength(2);
  });

  it('is taken from the project if this device doesn’t know it', async () => {
    const project = fakeProject({ radiusKm: 50, originCity: 'Parma' });
    server.on('GET /projects/t1', project).on('PATCH /projects/t1', project);
    const store = await restored();
    await store.openDraft('t1');
    store.setNotes('ciao');
    await store.flush();
    expect([store.homeCity(), store.lacksCity()]).toEqual(['Parma', false]);
  });
});

describe('restoring the draft', () => {
  it('sends answers that were given offline', async () => {
    server.on('POST /projects', 0);
    const offline = await restored();
    offline.setNotes('sul treno');
    await wait(600);
    expect(offline.saveState()).toBe('error');

    server.on('POST /projects', fakeProject());
    const store = await restored();
    expect(store.answers().notes).toBe('sul treno');
    await store.flush();
    expect(saves().at(-1)).toMatchObject({ notes: 'sul treno' });
  });

  it('prefers unsaved answers on the device, and saves their recipient too', async () => {
    const entry = { mode: 'direct', artistSlug: 'noa' };
    leaveCopy({ token: 't1', entry, dirty: true, answers: { ...emptyAnswers(), notes: 'device' } });
    changeElsewhere({ notes: 'server' });
    const store = await restored();
    await wait();
    expect(store.answers().notes).toBe('device');
    expect(saves()).toMatchObject([{ notes: 'device', entryMode: 'DIRECT', targetArtistSlug: 'noa' }]);
  });

  it('saves answers that were stored when the brief had fewer questions', async () => {
    const { notes, ...fewer } = emptyAnswers();
    const saved = { entry: { mode: 'discovery' }, answers: fewer };
    const answers = { ...fewer, conceptText: 'device' };
    leaveCopy({ token: 't1', dirty: true, answers, saved, sent: fewer });
    await restored();
    await wait(600);
    expect(saves()).toEqual([{ conceptText: 'device' }]);
  });

  it('takes the server’s answers if the device has saved all of its own', async () => {
    leaveCopy({ token: 't1', step: 2, answers: { ...emptyAnswers(), notes: 'device' } });
    server.on('GET /projects/t1', fakeProject({ notes: 'server' }));
    const store = await restored();
    expect(store.answers().notes).toBe('server');
    expect(store.step()).toBe(2);
  });

  it('knows whether the client chose the size or it is the default', async () => {
    const sizes = [8, null];
    for (const sizeCm of sizes) {
      leaveCopy({ token: 't1', answers: { ...emptyAnswers(), zoneSlugs: ['polso-sx'], sizeCm } });
      const zones = [{ slug: 'polso-sx', name: 'Polso sx', regionId: 'braccio-sx' }];
      server.on('GET /projects/t1', fakeProject({ zones, sizeCm: sizeCm ?? 4 }));
      expect((await restored()).answers().sizeCm).toBe(sizeCm);
    }
  });

  it('keeps text that is typed while the draft is loading', async () => {
    const slow = later<Project>();
    leaveCopy({ token: 't1', answers: { ...emptyAnswers(), notes: 'vecchio' } });
    server.on('GET /projects/t1', slow.promise);
    const store = launch();
    const restoring = store.restore();
    await wait();
    store.setNotes('appena scritto');
    slow.resolve(fakeProject({ notes: 'vecchio' }));
    await restoring;
    await wait();
    expect(store.answers().notes).toBe('appena scritto');
    expect(saves()).toMatchObject([{ notes: 'appena scritto' }]);
  });

  it('treats a draft sent from another device as sent until a new one is started, and remembers its project', async () => {
    leaveCopy({ token: 't1', answers: { ...emptyAnswers(), notes: 'x' } });
    localStorage.setItem(STORAGE_KEYS.projectTokens, '["t1"]');
    server.on('GET /projects/t1', fakeProject({ status: 'SENT' }));
    const store = await restored();
    await store.enter({ mode: 'discovery' });
    expect(store.isSent()).toBe(true);
    await store.start({ mode: 'discovery' });
    expect(store.isSent()).toBe(false);
    expect(store.answers()).toEqual(emptyAnswers());
    expect(localCopy()).toBeNull();
    expect(store.knownTokens()).toEqual(['t1']);
  });

  it.each([
    [0, 't1', ['t1']],
    [404, null, []],
    [403, null, []],
  ])('keeps the answers if loading the project fails with status %s', async (status, token, known) => {
    leaveCopy({ token: 't1', answers: { ...emptyAnswers(), notes: 'x' } });
    localStorage.setItem(STORAGE_KEYS.projectTokens, '["t1"]');
    server.on('GET /projects/t1', status);
    const store = await restored();
    expect([store.answers().notes, store.token(), store.knownTokens()]).toEqual(['x', token, known]);
  });

  it('marks the brief as begun after its first answer, even offline', async () => {
    leaveCopy({ step: 3, empty: true, answers: emptyAnswers() });
    const store = await restored();
    store.setNotes('x');
    expect(localCopy()).not.toHaveProperty('empty');
  });

  it('discards a draft stored in an older format', async () => {
    leaveCopy({ v: 1, answers: { ...emptyAnswers(), notes: 'x' } });
    const store = await restored();
    expect(store.answers().notes).toBe('');
    expect(localCopy()).toBeNull();
  });
});

describe('opening the wizard', () => {
  const NOA = { mode: 'direct', artistSlug: 'noa' } as const;
  const FLASH = { mode: 'flash', flashId: 'f1' } as const;
  const flash = {
    id: 'f1',
    title: 'Luna',
    status: 'AVAILABLE',
    requestable: true,
    priceCents: 12000,
    sizeCm: 8,
    sizeMaxCm: null,
    style: { slug: 'fineline', name: 'Fineline' },
    artist: ARTIST,
  };

  beforeEach(() => {
    server.on('GET /artists/noa', { claimed: true, ...ARTIST }).on('GET /flash/f1', flash);
  });

  it('keeps step and answers for the same recipient, and only the answers for another one', async () => {
    const store = await restored();
    store.setNotes('x');
    await store.enter(NOA);
    store.goTo(3);
    await store.enter(NOA);
    expect([store.step(), store.targetName()]).toEqual([3, 'Noa']);
    await store.enter({ mode: 'discovery' });
    expect([store.step(), store.target(), store.answers().notes]).toEqual([0, null, 'x']);
    expect(calls('GET /artists')).toHaveLength(1);
  });

  it('saves a new recipient as soon as there is a project', async () => {
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    await store.start(NOA);
    await wait();
    expect(saves().at(-1)).toMatchObject({ entryMode: 'DIRECT', targetArtistSlug: 'noa' });
    store.setNotes('y');
    await store.flush();
    expect(saves().at(-1)).not.toHaveProperty('entryMode');
  });

  it('saves the studio, so that the draft can still be sent after it is reopened', async () => {
    server.on('GET /studios/p/bottega', { slug: 'bottega', name: 'Bottega' });
    const store = await restored();
    store.setNotes('x');
    await store.flush();
    await store.start({ mode: 'studio', studioSlug: 'bottega' });
    await wait();
    expect(saves().at(-1)).toMatchObject({ entryMode: 'STUDIO', targetStudioSlug: 'bottega' });
  });

  it('uses the size that a wanted post asks for, unless the client chooses another', async () => {
    const post = {
      id: 'w1',
      title: 'Bestiario',
      styles: [],
      moods: [],
      places: [],
      zones: [],
      artist: ARTIST,
    };
    server.on('GET /wanted/w1', { ...post, sizeMinCm: 30, sizeMaxCm: 100 });
    const store = await restored();
    store.setSize(8);
    await store.start({ mode: 'wanted', wantedId: 'w1' });
    store.pickQuickZone('coscia-sx');
    await store.flush();
    expect(saves().at(-1)).toMatchObject({ sizeCm: 30 });
    store.setSize(12);
    await store.flush();
    expect(saves().at(-1)).toMatchObject({ sizeCm: 12 });
  });

  it('takes over the answers that a flash design decides, and drops them for another recipient', async () => {
    server.on('GET /studios/p/bottega', { slug: 'bottega', name: 'Bottega' });
    const store = await restored();
    await store.start(FLASH);
    store.pickZone('polso-sx', 'braccio-sx');
    store.pickZone('sterno', 'petto');
    expect(store.answers()).toMatchObject({ styleSlugs: ['fineline'], sizeCm: 8 });
    expect(store.missing()).toEqual(['TIMING']);
    expect(store.namePlaceholder()).toBe('Luna');
    await store.start({ mode: 'studio', studioSlug: 'bottega' });
    expect(store.missing()).toEqual(['SCOPE']);
  });

  describe('for a flash design while another brief is in progress', () => {
    const zones = [{ slug: 'sterno', name: 'Sterno', regionId: 'petto' }];
    const styles = [{ slug: 'maori', name: 'Maori' }];
    const written = fakeProject({ zones, styles, references: [PICTURE] });

    beforeEach(() => {
      server
        .on('GET /projects/t1', written)
        .on('GET /flash/f2', { ...flash, id: 'f2', style: { slug: 'dotwork', name: 'Dotwork' } });
      keepDraft(server, fakeProject({ publicToken: 't2' }));
    });

    it('saves nothing until the client answers something', async () => {
      const store = await restored();
      await store.openDraft('t1');
      store.goTo(3);
      for (const flashId of ['f1', 'f2']) await store.enter({ mode: 'flash', flashId });
      expect(store.answers()).toMatchObject({ zoneSlugs: ['sterno'], styleSlugs: ['dotwork'] });
      store.goTo(1);
      await store.flush();
      await wait(1000);
      expect(localCopy()).toMatchObject({ token: 't1', step: 3, answers: { styleSlugs: ['maori'] } });

      await store.enter({ mode: 'discovery' });
      expect([store.token(), store.step(), store.answers().styleSlugs]).toEqual(['t1', 3, ['maori']]);
      expect(server.calls.filter((call) => !call.startsWith('GET'))).toEqual([]);
    });

    it('creates a separate project with the first answer, and copies the other answers', async () => {
      const store = await restored();
      await store.openDraft('t1');
      await store.enter(FLASH);
      store.setTiming('ASAP');
      await store.flush();
      expect(store.token()).toBe('t2');
      expect(calls('P')).toEqual(['POST /projects', 'POST /projects/t2/references', 'PATCH /projects/t2']);
      expect(saves()).toMatchObject([
        { zoneSlugs: ['sterno'], styleSlugs: ['fineline'], timeWindow: 'ASAP' },
      ]);
      expect(store.knownTokens()).toEqual(['t2', 't1']);
      expect(localCopy()).toMatchObject({ token: 't2' });

      await store.enter({ mode: 'flash', flashId: 'f2' });
      await wait();
      expect([store.token(), saves().at(-1)?.styleSlugs]).toEqual(['t2', ['dotwork']]);
    });

    it('lets the client send the new brief as it is, with all answers', async () => {
      server.on('POST /projects/t2/send', { sent: 1, artists: [], project: fakeProject() });
      const store = await restored();
      await store.openDraft('t1');
      await store.enter(FLASH);
      await store.send();
      expect(calls('P').slice(-2)).toEqual(['PATCH /projects/t2', 'POST /projects/t2/send']);
      expect(saves()).toMatchObject([{ zoneSlugs: ['sterno'], sizeCm: 8 }]);
    });

    it('doesn’t restore the other brief if it has been deleted meanwhile', async () => {
      server.on('DELETE /projects/t1', null);
      const store = await restored();
      await store.openDraft('t1');
      await store.enter(FLASH);
      await store.deleteDraft('t1');
      await store.enter({ mode: 'discovery' });
      expect([store.answers(), localCopy()]).toEqual([emptyAnswers(), null]);
    });
  });

  it('goes to the last step if everything is answered, and can open the brief to all artists again', async () => {
    const found = [fakeMatch('a'), fakeMatch('b')];
    server.on('GET /projects/t1/matches', found);
    const store = await restored();
    store.pickQuickZone('sterno');
    store.setTravel(50);
    store.goTo(7);
    await store.loadMatches();
    store.toggleArtist('b');
    await store.enter(NOA);
    expect(store.isSummary()).toBe(true);
    await wait();
    expect(await store.openToAll()).toBe(true);
    expect([store.mode(), store.isSummary()]).toEqual(['discovery', true]);
    await store.loadMatches();
    expect(saves().map(({ entryMode }) => entryMode)).toEqual([undefined, 'DIRECT', 'DISCOVERY']);
    expect(store.selectedArtistIds()).toEqual(['b']);
  });

  it('still shows that the recipient refuses the brief while more answers are being saved', async () => {
    server.on('POST /projects', 409, later<Project>().promise);
    const store = await restored();
    await store.start(NOA);
    for (const notes of ['x', 'y']) {
      store.setNotes(notes);
      await wait(600);
      expect(store.contextError()).toBe('UNAVAILABLE');
    }
    expect(calls('POST /projects')).toHaveLength(2);
  });

  it('ignores a recipient that loads after another one was chosen', async () => {
    const slow = later<unknown>();
    server.on('GET /artists/noa', slow.promise);
    const store = await restored();
    const first = store.start(NOA);
    await wait();
    await store.start({ mode: 'discovery' });
    expect(store.contextLoading()).toBe(false);
    slow.resolve({ claimed: true, ...ARTIST });
    await first;
    expect(store.mode()).toBe('discovery');
  });

  it('uses the last recipient chosen while the draft is loading', async () => {
    const slow = later<Project>();
    leaveCopy({ token: 't1', answers: { ...emptyAnswers(), notes: 'x' } });
    server.on('GET /projects/t1', slow.promise);
    const store = launch();
    const entries = [store.enter(NOA), store.enter({ mode: 'discovery' })];
    await wait();
    slow.resolve(fakeProject());
    await Promise.all(entries);
    expect(store.mode()).toBe('discovery');
  });

  it.each([
    ['an unclaimed artist', NOA, { ...ARTIST, claimed: false }, 'UNAVAILABLE'],
    ['a sold design', FLASH, { ...flash, status: 'SOLD' }, 'UNAVAILABLE'],
    ['a design while books are closed', FLASH, { ...flash, requestable: false }, 'CLOSED'],
    ['an artist who doesn’t exist', NOA, 404, 'NOT_FOUND'],
    ['a network error', NOA, 0, 'NETWORK'],
  ])('leaves the brief unchanged for %s', async (_, entry, answer, error) => {
    server.on('GET /artists/noa', answer).on('GET /flash/f1', answer);
    const store = await restored();
    store.setNotes('x');
    await store.start(entry);
    expect([store.contextError(), store.mode(), store.answers().notes]).toEqual([error, 'discovery', 'x']);
  });
});

describe('another draft', () => {
  const other = fakeProject({ publicToken: 't2', notes: 'altro' });

  beforeEach(() => {
    server.on('GET /projects/t2', other).on('POST /projects/t2/duplicate', other);
  });

  it('never replaces answers that couldn’t be saved', async () => {
    server.on('POST /projects', 500);
    const store = await restored();
    store.setNotes('da non perdere');
    for (const leave of [() => store.startNew(), () => store.openDraft('t2'), () => store.duplicate('t2')]) {
      await expect(leave()).rejects.toMatchObject({ status: 500 });
    }
    expect(store.answers().notes).toBe('da non perdere');
    expect(localCopy()).toMatchObject({ dirty: true, answers: { notes: 'da non perdere' } });
    expect(server.calls).not.toContain('POST /projects/t2/duplicate');
  });

  it('can be started if the recipient refuses the current one, which is then saved without a recipient', async () => {
    server.on('GET /artists/noa', { claimed: true, ...ARTIST });
    server.on('POST /projects', 409, 409, fakeProject());
    const store = await restored();
    await store.start({ mode: 'direct', artistSlug: 'noa' });
    store.setNotes('da non perdere');
    await wait(600);
    expect(store.contextError()).toBe('UNAVAILABLE');
    await store.startNew();
    expect(server.bodies[server.calls.lastIndexOf('POST /projects')]).toEqual({ entryMode: 'DISCOVERY' });
    expect(saves().at(-1)).toMatchObject({ notes: 'da non perdere' });
    expect([store.answers().notes, store.contextError()]).toEqual(['', null]);
  });

  it('is loaded only after the latest changes are saved, even if it is already open', async () => {
    const store = await restored();
    store.setNotes('nuovo');
    await store.openDraft('t1');
    expect(server.calls).toEqual(['POST /projects', 'PATCH /projects/t1', 'GET /projects/t1']);
  });

  it('doesn’t keep the artists selected for the previous one', async () => {
    server.on('GET /projects/t1/matches', [fakeMatch('a')]);
    const store = await restored();
    store.pickQuickZone('sterno');
    await store.loadMatches();
    store.toggleArtist('a');
    await store.openDraft('t1');
    expect(store.selectedArtistIds()).toEqual(['a']);
    await store.openDraft('t2');
    expect(store.selectedArtistIds()).toEqual([]);
  });

  it('gets neither the images nor the project of the previous one', async () => {
    const upload = later<unknown>();
    const creation = later<Project>();
    server.on('POST /media/upload', upload.promise).on('POST /projects', creation.promise);
    const store = await restored();
    const added = store.addReference(new Blob());
    await wait();
    await store.openDraft('t2');
    upload.resolve({ url: PICTURE.url });
    await wait();
    creation.resolve(fakeProject());
    await added;
    expect([store.token(), store.references(), store.answers().notes]).toEqual(['t2', [], 'altro']);
    expect(stored(STORAGE_KEYS.projectLocal)).toMatchObject({ token: 't2' });
    expect(localStorage.getItem(STORAGE_KEYS.projectActive)).toBe('t2');
  });

  it('is removed from the device when it is deleted, even if the server no longer has it', async () => {
    const store = await restored();
    await store.openDraft('t2');
    server.on('DELETE /projects/t2', 500, 404);
    await expect(store.deleteDraft('t2')).rejects.toMatchObject({ status: 500 });
    expect(store.token()).toBe('t2');
    await store.deleteDraft('t2');
    expect([store.token(), store.knownTokens(), localCopy()]).toEqual([null, [], null]);
  });
});

it('saves an answer given after an image without reloading the project', async () => {
  const store = await restored();
  store.setNotes('ciao');
  await store.flush();
  await store.addReference(new Blob());
  store.setTitle('Rosa');
  await store.flush();
  expect(server.calls.slice(-2)).toEqual(['POST /projects/t1/references', 'PATCH /projects/t1']);
});

describe('images', () => {
  it('are deleted with the next save if the first attempt failed, and block sending until then', async () => {
    server.on('DELETE /projects/t1/references/r1', 500).on('POST /projects/t1/send', {});
    const store = await restored();
    await store.addReference(new Blob());
    await store.removeReference('r1');
    expect(store.references()).toEqual([]);
    await expect(store.send()).rejects.toMatchObject({ status: 500 });
    expect(server.calls).not.toContain('POST /projects/t1/send');

    const restarted = await restored();
    server.on('DELETE /projects/t1/references/r1', fakeProject());
    await restarted.flush();
    expect(server.calls.slice(-2)).toEqual(['DELETE /projects/t1/references/r1', 'PATCH /projects/t1']);
    await restarted.send();
    expect(server.calls).toContain('POST /projects/t1/send');
  });

  it('are added in the order in which they were chosen, even if the first upload is slow', async () => {
    const slow = later<unknown>();
    server
      .on('POST /media/upload', slow.promise, { url: '/second' })
      .on('POST /projects/t1/references', fakeProject());
    const store = await restored();
    void store.setZonePhoto(new Blob());
    const second = store.setZonePhoto(new Blob());
    await wait();
    slow.resolve({ url: '/first' });
    await second;
    const added = server.bodies.filter((_, index) => server.calls[index].endsWith('/references'));
    expect(added).toMatchObject([{ url: '/first' }, { url: '/second' }]);
  });

  it('don’t include a late photo of an existing tattoo if the client has said that there is none', async () => {
    const photo = { ...PICTURE, id: 'z1', kind: 'ZONE_PHOTO' as const };
    const slow = later<Project>();
    server
      .on('POST /projects/t1/references', slow.promise)
      .on('DELETE /projects/t1/references/z1', fakeProject());
    const store = await restored();
    store.setExistingTattoo(true);
    const added = store.setZonePhoto(new Blob());
    await wait(700);
    store.setExistingTattoo(false);
    await wait(700);
    slow.resolve(fakeProject({ references: [photo] }));
    await added;
    expect(store.zonePhoto()).toBeNull();
    await wait(600);
    expect(server.calls).toContain('DELETE /projects/t1/references/z1');
  });
});

describe('results', () => {
  beforeEach(() => {
    server.on('GET /projects/t1/matches', [fakeMatch('a'), fakeMatch('b')]);
  });

  it('are loaded once, and again after an answer has changed', async () => {
    const store = await restored();
    store.setTravel(50);
    await store.loadMatches();
    await store.loadMatches();
    expect(calls('GET /projects/t1/matches')).toHaveLength(1);
    store.setTitle('Luna');
    expect(store.matches()).toHaveLength(2);
    store.setTravel(150);
    expect(store.matches()).toBeNull();
  });

  it('are discarded if an answer has changed while they were loading', async () => {
    const slow = later<unknown>();
    server.on('GET /projects/t1/matches', slow.promise);
    const store = await restored();
    store.setTravel(50);
    const loading = store.loadMatches();
    await wait();
    store.setTravel(150);
    slow.resolve([fakeMatch('a')]);
    await loading;
    expect(store.matches()).toBeNull();
  });

  it('match the client’s newest city, even if the response for an older one arrives last', async () => {
    const slow = later<unknown>();
    server.on('GET /projects/t1/matches', slow.promise, [fakeMatch('near')]);
    const store = await restored();
    store.setTravel(50);
    const older = store.loadMatches();
    await wait();
    TestBed.inject(OriginService).setCity('Parma');
    await store.loadMatches();
    slow.resolve([fakeMatch('far')]);
    await older;
    expect(store.matches()?.map(({ artist }) => artist.id)).toEqual(['near']);
  });

  it('fail to load if the latest answers couldn’t be saved', async () => {
    server.on('PATCH /projects/t1', 500);
    const store = await restored();
    store.setTravel(50);
    await expect(store.loadMatches()).rejects.toMatchObject({ status: 500 });
  });

  it('allow three artists to be selected, and deselect one who no longer matches', async () => {
    const store = await restored();
    store.setTravel(50);
    for (const id of ['x', 'b', 'a', 'c']) store.toggleArtist(id);
    expect(store.selectedArtistIds()).toEqual(['x', 'b', 'a']);
    await store.loadMatches();
    expect(store.selectedArtistIds()).toEqual(['b', 'a']);
  });
});

describe('sending', () => {
  const result = { sent: 1, artists: [ARTIST], project: fakeProject({ status: 'SENT' }) };

  it('sends the latest answers to the selected artists, then resets the draft', async () => {
    server.on('POST /projects/t1/send', result);
    const store = await restored();
    store.setNotes('ultima parola');
    store.toggleArtist('b');
    store.toggleArtist('a');
    await store.send({ name: 'Giulia', email: 'g@example.org', phone: '' });
    expect(server.calls).toEqual(['POST /projects', 'PATCH /projects/t1', 'POST /projects/t1/send']);
    expect(server.bodies.at(-1)).toEqual({
      artistIds: ['b', 'a'],
      contactName: 'Giulia',
      contactEmail: 'g@example.org',
    });
    expect(store.lastSent()).toEqual(result);
    expect([store.token(), store.selectedArtistIds(), localCopy()]).toEqual([null, [], null]);
    expect(store.knownTokens()).toEqual(['t1']);
  });

  it('doesn’t send outdated answers if the latest ones couldn’t be saved', async () => {
    const store = await restored();
    store.setNotes('vecchio');
    await store.flush();
    server.on('PATCH /projects/t1', 500).on('POST /projects/t1/send', result);
    store.setNotes('nuovo');
    await expect(store.send()).rejects.toMatchObject({ status: 500 });
    expect(server.calls).not.toContain('POST /projects/t1/send');
    expect([store.answers().notes, store.sending(), store.lastSent()]).toEqual(['nuovo', false, null]);
  });

  it('waits for an image that is still uploading', async () => {
    const upload = later<unknown>();
    server.on('POST /media/upload', upload.promise).on('POST /projects/t1/send', result);
    const store = await restored();
    void store.addReference(new Blob());
    const sent = store.send();
    await wait(1000);
    expect(store.sending()).toBe(true);
    upload.resolve({ url: PICTURE.url });
    await sent;
    expect(server.calls.slice(-3)).toEqual([
      'POST /projects/t1/references',
      'GET /projects/t1',
      'POST /projects/t1/send',
    ]);
  });

  it('reports a lost image once, before the brief is sent without it', async () => {
    server.on('POST /media/upload', 500).on('POST /projects/t1/send', result);
    const store = await restored();
    void store.addReference(new Blob());
    await expect(store.send()).rejects.toMatchObject({ error: { message: /^Una foto non è arrivata/ } });
    expect(server.calls).not.toContain('POST /projects/t1/send');
    expect(await store.send()).toEqual(result);
  });

  it('stops waiting for an image upload that gets no response', async () => {
    server.on('POST /media/upload', later<unknown>().promise);
    const store = await restored();
    void store.addReference(new Blob());
    const sent = expect(store.send()).rejects.toMatchObject({
      error: { message: /^Una foto non è arrivata/ },
    });
    await wait(60_000);
    await sent;
  });

  it('doesn’t report a lost image if the client has added another one since', async () => {
    server.on('POST /media/upload', 500, { url: PICTURE.url }).on('POST /projects/t1/send', result);
    const store = await restored();
    await store.addReference(new Blob());
    await store.addReference(new Blob());
    expect(await store.send()).toEqual(result);
  });

  it('reports a lost image at once if another brief has been started', async () => {
    const upload = later<unknown>();
    server.on('POST /media/upload', upload.promise);
    const store = await restored();
    const added = store.addReference(new Blob());
    await store.startNew();
    upload.resolve(500);
    expect(await added).toBe(false);
    expect(TestBed.inject(GlobalErrors).shown()?.text()).toMatch(/^Immagine non caricata/);
  });

  it('doesn’t report a lost image after its owner has signed out', async () => {
    const upload = later<unknown>();
    server.on('POST /media/upload', upload.promise).on('POST /auth/logout', null);
    const store = await restored();
    const auth = TestBed.inject(AuthService);
    await auth.adoptSession({ user: { id: 'u1' } as User });
    store.setNotes('rose');
    await store.flush();
    const added = store.addReference(new Blob());
    await auth.logout();
    upload.resolve(500);
    expect(await added).toBe(false);
    expect(TestBed.inject(GlobalErrors).shown()).toBeNull();
  });

  it('doesn’t affect a brief that was opened meanwhile', async () => {
    const slow = later<unknown>();
    server.on('POST /projects/t1/send', slow.promise);
    server.on('GET /projects/t2', fakeProject({ publicToken: 't2', notes: 'altro' }));
    const store = await restored();
    store.setNotes('x');
    const sent = store.send();
    await wait();
    await store.openDraft('t2');
    slow.resolve(result);
    await sent;
    expect(store.answers().notes).toBe('altro');
  });

  it('keeps the draft if the server refuses it', async () => {
    server.on('POST /projects/t1/send', 400);
    const store = await restored();
    store.setNotes('x');
    await expect(store.send()).rejects.toMatchObject({ status: 400 });
    expect(store.token()).toBe('t1');
  });

  it('never confirms an earlier project after a brief was sent to a studio', async () => {
    const intake = 'POST /studios/p/bottega/requests';
    server
      .on('POST /projects/t1/send', result)
      .on('GET /studios/p/bottega', { slug: 'bottega', name: 'Bottega' })
      .on(intake, { assigned: false })
      .on('GET /projects/t1', 500);
    const store = await restored();
    await expect(store.sendToStudio()).rejects.toThrow('BRIEF_NO_STUDIO');
    store.setNotes('x');
    await store.send();
    store.setNotes('y');
    await store.start({ mode: 'studio', studioSlug: 'bottega' });
    expect(await store.sendToStudio()).toEqual({ assigned: false });
    expect(server.bodies[server.calls.indexOf(intake)]).toEqual({ projectToken: 't1', memberId: null });
    expect(store.lastSent()).toBeNull();
    expect(store.mode()).toBe('discovery');
  });
});

describe('the projects on a device', () => {
  const signIn = (id: string) => TestBed.inject(AuthService).adoptSession({ user: { id } as User });

  it('are added once to the account that signs in', async () => {
    localStorage.setItem(STORAGE_KEYS.projectTokens, '["t1","t2"]');
    server
      .on('POST /me/projects/claim', 500, { claimed: 2, tokens: ['t1', 't2'] })
      .on('POST /auth/logout', null);
    launch();
    for (let time = 0; time < 3; time++) {
      await signIn('u1');
      await wait();
    }
    expect(calls('POST /me/projects/claim')).toHaveLength(2);
    expect(server.bodies.at(-1)).toEqual({ tokens: ['t1', 't2'] });
  });

  it('are removed at sign-out if they belong to the account, but not otherwise', async () => {
    localStorage.setItem(STORAGE_KEYS.projectTokens, '["sent","borrowed"]');
    server.on('POST /me/projects/claim', { claimed: 1, tokens: ['sent'] }).on('POST /auth/logout', null);
    const store = await restored();
    await signIn('u1');
    await wait();
    store.setNotes('x');
    await store.flush();
    expect(store.knownTokens()).toEqual(['t1', 'sent', 'borrowed']);

    await TestBed.inject(AuthService).logout();
    expect([store.knownTokens(), store.answers(), localCopy()]).toEqual([['borrowed'], emptyAnswers(), null]);
    expect(localStorage.getItem(STORAGE_KEYS.projectActive)).toBeNull();

    store.setNotes('di un ospite');
    await store.flush();
    await TestBed.inject(AuthService).logout();
    expect([store.knownTokens(), store.answers().notes]).toEqual([['t1', 'borrowed'], 'di un ospite']);
    await signIn('u2');
    await wait();
    expect(server.bodies.at(-1)).toEqual({ tokens: ['t1', 'borrowed'] });
  });

  it('aren’t shown to the next user if the session of their owner has expired', async () => {
    server.on('POST /me/projects/claim', { claimed: 0, tokens: [] });
    const store = await restored();
    await signIn('u1');
    store.setNotes('solo mio');
    await store.flush();
    server.on('GET /projects/t1', 403).on('PATCH /projects/t1', 403);
    store.setTitle('Anche questo');
    await signIn('u2');
    await store.refresh();
    await store.flush();
    expect([store.token(), store.answers(), localCopy()]).toEqual([null, emptyAnswers(), null]);
    expect(calls('POST /projects')).toEqual(['POST /projects']);
  });

  it('are kept for the next user if they were edited after the session expired', async () => {
    server
      .on('POST /me/projects/claim', { claimed: 0, tokens: [] })
      .on('GET /auth/session', { user: null, refreshable: false });
    const store = await restored();
    await signIn('u1');
    store.setNotes('Una rosa');
    await store.flush();
    await TestBed.inject(AuthService).refreshSession();
    store.setTitle('Per la nonna');
    await store.flush();
    server.on('GET /projects/t1', 403).on('PATCH /projects/t1', 403);
    await signIn('u2');
    await store.refresh();
    expect(store.answers()).toMatchObject({ notes: 'Una rosa', title: 'Per la nonna' });
  });

  it('are limited to the fifty newest', async () => {
    const store = launch();
    for (let number = 0; number <= 50; number++) store.rememberToken(`t${number}`);
    store.rememberToken('t7');
    expect(store.knownTokens()).toHaveLength(50);
    expect(store.knownTokens().slice(0, 2)).toEqual(['t7', 't50']);
    expect(store.knownTokens()).not.toContain('t0');
  });
});
