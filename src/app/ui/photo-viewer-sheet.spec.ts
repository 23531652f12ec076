import { TestBed } from '@angular/core/testing';
import { describe, expect, it } from 'vitest';
import { PhotoViewerSheet } from './photo-viewer-sheet.ts';

async function openViewer(urls: string[], index = 0) {
  const fixture = TestBed.createComponent(PhotoViewerSheet);
  const moves: number[] = [];
  fixture.componentInstance.index.subscribe((position) => moves.push(position));
  fixture.componentRef.setInput('urls', urls);
  fixture.componentRef.setInput('index', index);
  await fixture.whenStable();
  moves.length = 0;
  const host = fixture.nativeElement as HTMLElement;
  const stage = () => host.querySelector<HTMLElement>('.stage');
  return {
    host,
    stage,
    moves,
    shown: () => host.querySelector('img')?.getAttribute('alt'),
    press: async (key: string) => {
      stage()?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      await fixture.whenStable();
    },
    swipe: async (distance: number) => {
      stage()?.dispatchEvent(new MouseEvent('pointerdown', { clientX: 200 }));
      stage()?.dispatchEvent(new MouseEvent('pointerup', { clientX: 200 + distance }));
      await fixture.whenStable();
    },
  };
}

const THREE = ['/a.webp', '/b.webp', '/c.webp'];

describe('the photo viewer', () => {
  it('moves with the arrow keys and wraps around at both ends', async () => {
    const viewer = await openViewer(THREE);
    await viewer.press('ArrowLeft');
    await viewer.press('ArrowRight');
    await viewer.press('Enter');
    expect(viewer.moves).toEqual([2, 0]);
    expect(viewer.stage()?.tabIndex).toBe(0);
  });

  it.each([
    [-39, []],
    [-40, [1]],
    [40, [2]],
  ])('after a swipe of %i pixels emits the positions %j', async (distance, moves) => {
    const viewer = await openViewer(THREE);
    await viewer.swipe(distance);
    expect(viewer.moves).toEqual(moves);
  });

  it.each([
    [-1, 'Foto 3'],
    [7, 'Foto 2'],
  ])('with three photos shows position %i as %s', async (index, alt) => {
    const viewer = await openViewer(THREE, index);
    expect(viewer.shown()).toBe(alt);
    expect(viewer.moves).toEqual([]);
  });

  it('has no controls for a single photo', async () => {
    const single = await openViewer(['/a.webp']);
    await single.swipe(-90);
    expect([single.moves, single.stage()?.hasAttribute('tabindex')]).toEqual([[], false]);
    expect(single.host.querySelector('.moves, .counter')).toBeNull();
  });
});
