import { describe, expect, it } from 'vitest';
import { LEGACY_STYLE_MAP } from './legacy-styles.ts';
import { moodBySlug, MOODS } from './moods.ts';
import { STYLE_EXPLANATIONS } from './style-explanations.ts';
import { currentStyleSlug, styleBySlug, styleLabelIn, STYLES } from './styles.ts';

describe('styles', () => {
  it('have an explanation if, and only if, `hasInfo` is set', () => {
    expect(
      STYLES.filter(({ hasInfo }) => hasInfo)
        .map(({ slug }) => slug)
        .sort(),
    ).toEqual(Object.keys(STYLE_EXPLANATIONS).sort());
  });

  it('are found by their earlier slugs', () => {
    expect(['neo-trad', 'horror', 'blackwork', 'toString', '', null].map(currentStyleSlug)).toEqual([
      'neo-traditional',
      'illustrativo',
      'blackwork',
      null,
      null,
      null,
    ]);
    expect(styleBySlug('japanese')).toBeUndefined();
    expect(styleLabelIn('japanese', 'en')).toBe('Japanese');
    expect(styleLabelIn('surrealism', 'de')).toBe('Illustrativ');
    expect(styleLabelIn('ignoto', 'de')).toBe('ignoto');
  });

  it('replace every earlier slug, together with moods', () => {
    expect(LEGACY_STYLE_MAP.size).toBe(21);
    for (const { artist, project, mood } of LEGACY_STYLE_MAP.values()) {
      expect(styleBySlug(artist)).toBeDefined();
      expect(project ? styleBySlug(project) : moodBySlug(mood ?? '')).toBeDefined();
    }
  });

  it('and moods have unique slugs', () => {
    expect([STYLES.length, MOODS.length]).toEqual([36, 17]);
    expect(new Set(STYLES.map(({ slug }) => slug)).size).toBe(36);
    expect(new Set(MOODS.map(({ slug }) => slug)).size).toBe(17);
  });
});
