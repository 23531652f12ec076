import { expect, it, vi } from 'vitest';
import { ignoreStrayTaps } from './stray-taps.ts';

type Pointer = 'mouse' | 'touch';

/**
 * Creates a page. `addButton` adds a button, and `tap` returns whether the tapped button received the click.
 */
function openPage() {
  const page = document.implementation.createHTMLDocument();
  ignoreStrayTaps(page);
  const addButton = () => page.body.appendChild(page.createElement('button'));
  const tap = (button: Element, pointerType: Pointer, { wait = 0, ...where }: Second = {}) => {
    const pressed = vi.fn();
    button.addEventListener('click', pressed, { once: true });
    const down = Object.assign(new MouseEvent('pointerdown', { bubbles: true }), { pointerType });
    button.dispatchEvent(down);
    const click = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...where });
    Object.defineProperty(click, 'timeStamp', { value: 1000 + wait });
    button.dispatchEvent(click);
    return pressed.mock.calls.length > 0;
  };
  return { addButton, tap };
}
type Second = { detail?: number; clientX?: number; wait?: number };

it.each<[string, Pointer, Second, boolean]>([
  ['is ignored as part of a double click', 'mouse', { detail: 2 }, false],
  ['is ignored on a touchscreen', 'touch', {}, false],
  ['counts if it comes later', 'touch', { wait: 400 }, true],
  ['counts if it is in another place', 'touch', { clientX: 90 }, true],
  ['counts as a separate click of a mouse', 'mouse', {}, true],
  ['counts if it comes from the keyboard', 'touch', { detail: 0 }, true],
])('after the button was replaced, a second tap %s', (_which, pointerType, second, counts) => {
  const { addButton, tap } = openPage();
  const button = addButton();
  expect(tap(button, pointerType)).toBe(true);
  button.remove();
  expect(tap(addButton(), pointerType, second)).toBe(counts);
});

it.each<[string, string, (button: Element) => unknown, boolean]>([
  ['unchanged', '<button>+</button>', () => null, true],
  ['with another action', '<button>Riserva</button>', (it) => (it.textContent = 'Vendi'), false],
  [
    'with another state',
    '<button aria-pressed="true">Fineline</button>',
    (it) => (it.innerHTML = 'Fineline <b>secondario</b>'),
    true,
  ],
  ['replaced by another button', '<button>Copia</button>', (it) => it.before(it.cloneNode(true)), false],
])('counts a second tap only if the button still does the same: %s', (_what, html, change, counts) => {
  const { addButton, tap } = openPage();
  const place = addButton().parentElement as HTMLElement;
  place.innerHTML = html;
  const there = () => place.firstElementChild as Element;
  expect(tap(there(), 'touch')).toBe(true);
  change(there());
  expect([tap(there(), 'touch'), tap(there(), 'touch')]).toEqual([counts, counts]);
});
