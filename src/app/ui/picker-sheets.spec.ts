import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { CittaSheet } from './citta-sheet.ts';
import { StiliSheet } from './stili-sheet.ts';

it('the style sheet finds styles by part of their name', async () => {
  const fixture = TestBed.createComponent(StiliSheet);
  const sheet = fixture.nativeElement as HTMLElement;
  const picked: string[] = [];
  fixture.componentInstance.pick.subscribe((slug) => picked.push(slug));
  const field = () => sheet.querySelector('input') as HTMLInputElement;
  const search = async (text: string) => {
    field().value = text;
    field().dispatchEvent(new Event('input'));
    await fixture.whenStable();
  };
  const styles = () => [...sheet.querySelectorAll<HTMLElement>('[vl-chip]')];
  const names = () => styles().map((style) => style.textContent?.trim());

  await fixture.whenStable();
  await search(' DOTW ');
  expect(names()).toEqual(['Dotwork']);
  expect(sheet.querySelectorAll('[role=group]')).toHaveLength(1);

  styles()[0].click();
  await fixture.whenStable();
  expect([picked, field().value]).toEqual([['dotwork'], '']);

  await search('zzz');
  const announced = sheet.querySelector('[role=status]')?.textContent;
  expect(announced).toBe('Nessuno stile con questo nome. Prova con una parola più corta.');
});

it('the city sheet shows the number of artists in a city and its distance', async () => {
  const fixture = TestBed.createComponent(CittaSheet);
  const sheet = fixture.nativeElement as HTMLElement;
  const set = async (name: string, value: unknown) => {
    fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  const rows = () =>
    [...sheet.querySelectorAll('[vl-list-pick]')].map((row) => [
      ...[...row.querySelectorAll('.name, .count, .km')].map((part) => part.textContent),
      row.getAttribute('aria-pressed'),
    ]);
  await set('cities', [
    { city: 'Bologna', slug: 'bologna', count: 1, km: 4.4 },
    { city: 'Milano', slug: 'milano', count: 12, km: 199.6 },
    { city: 'Bari', slug: 'bari', count: 0, km: null },
  ]);
  await set('selected', { name: 'MILANO', slug: 'milano' });
  expect(rows()).toEqual([
    ['Bologna', '1 tatuatore', 'qui', 'false'],
    ['Milano', '12 tatuatori', '200 km', 'true'],
    ['Bari', '—', 'false'],
  ]);

  await set('showKm', false);
  expect(rows()[0]).toEqual(['Bologna', '1 tatuatore', 'false']);
});
