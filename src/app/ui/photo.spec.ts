import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { Avatar } from './avatar.ts';
import { Photo } from './photo.ts';

async function render<T>(widget: new () => T, inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(widget);
  const set = async (values: Record<string, unknown>) => {
    for (const [name, value] of Object.entries(values)) fixture.componentRef.setInput(name, value);
    await fixture.whenStable();
  };
  await set(inputs);
  const picture = () => (fixture.nativeElement as HTMLElement).querySelector('img');
  const fail = async () => {
    picture()?.dispatchEvent(new Event('error'));
    await fixture.whenStable();
  };
  return { set, fail, picture, src: () => picture()?.getAttribute('src') };
}

const UPLOADED = `https://example.org/api/media/${'0a'.repeat(16)}`;

describe('a photo', () => {
  it.each([
    [{ src: '/media/a.webp' }, '/media/a.webp', null],
    [
      { src: `${UPLOADED}-400.webp` },
      `${UPLOADED}-400.webp`,
      `${UPLOADED}-160.webp 160w, ${UPLOADED}-320.webp 320w, ${UPLOADED}-400.webp 400w`,
    ],
    [{ src: `${UPLOADED}-400.webp`, thumb: true }, `${UPLOADED}-160.webp`, null],
    [
      { src: '/img/kitsune-160.webp' },
      '/img/kitsune.webp',
      '/img/kitsune-320.webp 320w, /img/kitsune.webp 484w',
    ],
    [{ src: '/img/kitsune.webp', thumb: true }, '/img/kitsune-160.webp', null],
    [{ fallbackSeed: 'abc', fallback: 'studio', thumb: true }, '/img/studio-sofa-160.webp', null],
    [{ fallbackSeed: 'abc', styles: 'Lettering', thumb: true }, '/img/lettering-chest-160.webp', null],
    [
      { fallbackSeed: 'dotwork', fallback: 'style' },
      '/img/style-dotwork.webp',
      '/img/style-dotwork-320.webp 320w, /img/style-dotwork.webp 640w',
    ],
    [{ fallbackSeed: 'abc', fallback: 'style', thumb: true }, '/img/sleeve-japanese-bw-160.webp', null],
  ])('with %j shows %s', async (inputs, src, srcset) => {
    const photo = await render(Photo, inputs);
    expect([photo.src(), photo.picture()?.getAttribute('srcset')]).toEqual([src, srcset]);
  });

  it('is replaced by a drawing if it fails to load, until its URL changes', async () => {
    const photo = await render(Photo, { src: '/media/gone.webp', fallback: 'banner', fallbackSeed: 'abc' });
    await photo.fail();
    expect(photo.src()).toBe('/img/corpse-bride.webp');
    await photo.fail();
    expect(photo.src()).toBe('/img/corpse-bride.webp');
    await photo.set({ src: '/media/new.webp' });
    expect(photo.src()).toBe('/media/new.webp');
  });

  it('leaves its box empty if it fails without a fallback', async () => {
    const photo = await render(Photo, { src: '/media/gone.webp', fallback: 'none' });
    await photo.fail();
    expect(photo.picture()).toBeNull();
  });

  it('is replaced even if it failed to load before hydration', async () => {
    const { complete, naturalWidth } = Object.getOwnPropertyDescriptors(HTMLImageElement.prototype);
    Object.defineProperty(HTMLImageElement.prototype, 'complete', { configurable: true, get: () => true });
    Object.defineProperty(HTMLImageElement.prototype, 'naturalWidth', { configurable: true, get: () => 0 });
    try {
      const photo = await render(Photo, { src: '/media/gone.webp', fallback: 'studio', fallbackSeed: 'abc' });
      expect(photo.src()).toBe('/img/studio-sofa.webp');
    } finally {
      Object.defineProperties(HTMLImageElement.prototype, { complete, naturalWidth });
    }
  });
});

describe('an avatar', () => {
  it('falls back to a drawing that depends on the name', async () => {
    const avatar = await render(Avatar, { name: 'abc', src: '/media/gone.webp' });
    await avatar.fail();
    expect(avatar.src()).toBe('/img/sleeve-japanese-bw-160.webp');
  });

  it.each([
    [{ pair: 5 }, 'var(--vl-cream-soft)'],
    [{ pair: '' }, 'var(--vl-violet)'],
    [{ pair: 'x' }, 'var(--vl-lime)'],
    [{ pair: -1 }, 'var(--vl-amber)'],
  ])('with initials and %j has the colour %s', async (inputs, colour) => {
    const fixture = TestBed.createComponent(Avatar);
    for (const [name, value] of Object.entries({ name: 'abc', mode: 'initials', ...inputs })) {
      fixture.componentRef.setInput(name, value);
    }
    await fixture.whenStable();
    const host = fixture.nativeElement as HTMLElement;
    expect([host.textContent?.trim(), host.style.color, host.style.fontSize]).toEqual(['AB', colour, '12px']);
  });
});
