import type { AlertRule } from '../../../../../contract/discovery.ts';

/** Style alert around Milan, for tests. */
export function fakeRule(changes: Partial<AlertRule> = {}): AlertRule {
  return {
    id: 'r1',
    kind: 'STYLE_RADAR',
    active: true,
    activeSince: '2026-05-08T10:00:00.000Z',
    createdAt: '2026-05-01T10:00:00.000Z',
    style: { slug: 'blackwork', name: 'Blackwork' },
    radiusKm: 50,
    city: 'Milano',
    artist: null,
    unclaimed: null,
    flash: null,
    ...changes,
  };
}
