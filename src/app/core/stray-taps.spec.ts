import { expect, it, vi } from 'vitest';
import { ignoreStrayTaps } from './stray-taps.ts';

it.each<[string, 'mouse' | 'touch', { detail?: number; clientX?: number; wait?: number }, boolean]>([
  ['of a mouse', 'mouse', { detail: 2 }, false],
  ['of a finger', 'touch', {}, false],
  ['that comes later', 'touch', { wait: 400 }, true],
  ['that lands elsewhere', 'touch', { clientX: 90 }, true],
  ['of a quick mouse', 'mouse', {}, true],
])('a second tap %s, on what has replaced the first’s button', (_which, pointerType, second, counts) => {
  const page = document.implementation.createHTMLDocument();
  ignoreStrayTaps(page);
  const tap = ({ wait = 0, ...where }: typeof second = {}) => {
    const button = page.body.appendChild(page.createElement('button'));
    const pressed = vi.fn();
    button.addEventListener('click', pressed);
    const down = Object.assign(new MouseEvent('pointerdown', { bubbles: true }), { pointerType });
    button.dispatchEvent(down);
    const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...where });
    Object.defineProperty(click, 'timeStamp', { value: 1000 + wait });
    button.dispatchEvent(click);
    button.remove();
    return pressed.mock.calls.length > 0;
  };
  expect(tap()).toBe(true);
  expect(tap(second)).toBe(counts);
});
