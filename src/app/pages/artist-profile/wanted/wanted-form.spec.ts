import { describe, expect, it } from 'vitest';
import type { WantedPost } from '../../../../../contract/discovery.ts';
import { placeChips, toggled } from './wanted-choices.ts';
import { wantedBodyFromDraft, wantedDraftFromPost, wantedFootLine, wantedPatch } from './wanted-form.ts';
import { fakePost } from './fake-post.ts';

const zone = 'Europe/Rome';
const now = Date.parse('2026-12-23T10:00:00Z');
const blank = wantedDraftFromPost(null, zone);
const written = { ...blank, title: 'Falene', sizeMin: '12 cm' };
const bodyOf = (post: WantedPost, change = {}) =>
  wantedBodyFromDraft({ ...wantedDraftFromPost(post, zone), ...change }, { zone, base: post, now });

describe('the size range of a wanted post', () => {
  it.each([
    ['12 cm', '', 24],
    ['160', '', 300],
    ['12', '20', 20],
  ])('from %j to %j is stored with a maximum of %i cm', (sizeMin, sizeMax, sizeMaxCm) => {
    expect(wantedBodyFromDraft({ ...written, sizeMin, sizeMax }, { zone, now })).toMatchObject({ sizeMaxCm });
  });

  it('stays open-ended when the post is edited', () => {
    const post = fakePost({ sizeMinCm: 40, sizeMaxCm: 120 });
    expect(wantedDraftFromPost(post, zone).sizeMax).toBe('');
    expect(bodyOf(post)?.sizeMaxCm).toBe(120);
    expect(bodyOf(post, { sizeMin: '70' })?.sizeMaxCm).toBe(140);
    expect(wantedDraftFromPost(fakePost({ sizeMinCm: 200, sizeMaxCm: 300 }), zone).sizeMax).toBe('300');
  });
});

it('sends only the changed fields of a wanted post', () => {
  const post = fakePost({ sizeMinCm: 40, sizeMaxCm: 120, expiresAt: '2027-01-10T12:00:00.000Z' });
  const body = bodyOf(post, { title: 'Lupi ', sessions: 3 });
  expect(body && wantedPatch(post, body, zone)).toEqual({ title: 'Lupi', sessions: 3 });
});

it.each([
  [{}, ''],
  [{ title: ' ', sizeMin: '' }, 'Mancano ancora il titolo e la misura.'],
  [{ sizeMin: '301' }, 'La misura va in centimetri interi, per esempio 12.'],
  [{ sizeMin: '50', sizeMax: '40' }, 'La misura massima è più piccola della minima.'],
  [{ until: '2026-12-22' }, 'La data di fine è già passata: scegline una da oggi in poi.'],
  [{ until: '0027-01-31' }, 'La data di fine è già passata: scegline una da oggi in poi.'],
  [{ until: '2026-12-23' }, ''],
])('a draft with %j shows the message %j', (change, text) => {
  expect(wantedFootLine({ ...written, ...change }, zone, now)).toBe(text);
});

it('allows at most eight zones, and counts areas with two sides twice', () => {
  const chip = (chosen: readonly string[], label: string) => {
    const found = placeChips(chosen).find((one) => one.label === label);
    if (!found) throw new Error(`There is no ${label}`);
    return found;
  };
  const seven = ['sterno', 'nuca', 'caviglia-dx', 'caviglia-sx', 'polso-dx', 'polso-sx', 'petto-intero'];
  expect([chip(seven, 'Braccio').blocked, chip(seven, 'Collo').blocked]).toEqual([true, false]);
  expect(toggled(seven, chip(seven, 'Braccio'))).toBe(seven);
  expect(toggled(seven, chip(seven, 'Sterno'))).toHaveLength(6);
  expect(toggled([], chip([], 'Mano'))).toEqual(['mano-sx', 'mano-dx']);
});
