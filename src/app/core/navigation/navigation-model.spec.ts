import { describe, expect, it } from 'vitest';
import { type NavEntry, type NavPlace, navigationModel } from './navigation-model.ts';
import { permissionsForRole } from '../session/studio-permissions.ts';

/** Returns the highlighted tab, the highlighted entries of the rail, and all tabs. */
function drawn(place: Partial<NavPlace>) {
  const model = navigationModel({ shell: 'cli', screen: '', permissions: null, ...place });
  const rail = [...model.groups.flatMap((group) => group.items), ...model.bottom];
  const marked = (entries: readonly NavEntry[]) =>
    entries.filter((entry) => entry.active).map((entry) => entry.label);
  return { model, tab: marked(model.tabs), rail: marked(rail), tabs: model.tabs.map((entry) => entry.label) };
}

describe('the navigation', () => {
  it.each<[string, Partial<NavPlace>, string[], string[]]>([
    ['the account of a client', { shell: 'cli', screen: 'account' }, [], ['Account']],
    [
      'a conversation of a client',
      { shell: 'cli', screen: 'thread', tab: 'Progetti' },
      ['Progetti'],
      ['Progetti'],
    ],
    [
      'a request of an artist',
      { shell: 'art', screen: 'a-richiesta', tab: 'Richieste' },
      ['Richieste'],
      ['Richieste'],
    ],
    [
      'a member of a studio',
      {
        shell: 'std',
        screen: 's-membro',
        tab: 'Studio',
        studioId: 's1',
        permissions: permissionsForRole('OWNER'),
      },
      ['Studio'],
      ['Team'],
    ],
  ])('highlights the section of %s', (_, place, tab, rail) => {
    expect(drawn(place)).toMatchObject({ tab, rail });
  });

  it('shows studio members only the pages that they may open', () => {
    const artist = drawn({ shell: 'std', studioId: 'a/b', permissions: permissionsForRole('ARTIST') });
    expect(artist.tabs).toEqual(['Oggi', 'Richieste', 'Agenda', 'Studio']);
    expect(artist.model.groups[1].items.map((entry) => entry.link)).toEqual(['/studio/a%2Fb/banco']);

    const unknown = drawn({ shell: 'std', studioId: 's1', permissions: null });
    expect(unknown.tabs).toEqual(['Oggi']);
    expect(unknown.model.groups).toHaveLength(1);
  });

  it('is empty on the public site, and before a studio is chosen', () => {
    expect(drawn({ shell: 'pub' }).model).toEqual({ tabs: [], groups: [], bottom: [], home: '/' });
    expect(drawn({ shell: 'std' }).model).toEqual({ tabs: [], groups: [], bottom: [], home: '/studio' });
  });
});
