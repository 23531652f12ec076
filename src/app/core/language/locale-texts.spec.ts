import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it } from 'vitest';
import { showCatalogue } from './locale.ts';
import { LocaleTexts } from './locale-texts.ts';

afterEach(() => showCatalogue('it'));

it('returns labels and formats in the current language', () => {
  const texts = TestBed.inject(LocaleTexts);
  const sample = () => [
    texts.t('common.results', { n: 4 }),
    texts.styleNames([{ slug: 'giapponese' }, { slug: 'dotwork' }]),
    texts.timeWindow('FLEXIBLE'),
    texts.range(new Date(2025, 4, 3), new Date(2025, 4, 5)),
  ];
  expect(sample()).toEqual(['4 RISULTATI', 'Giapponese · Dotwork', 'Sono flessibile', '3–5 mag']);
  showCatalogue('de');
  expect(sample()).toEqual(['4 ERGEBNISSE', 'Japanisch · Dotwork', 'Ich bin flexibel', '3–5 Mai']);
});
