import { afterEach, beforeEach, expect, it } from 'vitest';
import { keepFocus } from './focus-restoration.ts';

let stop: () => void;
beforeEach(() => (stop = keepFocus(document)));
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

/** Renders a page, focuses `#here` and changes the page. Returns the element that has the focus afterwards. */
async function afterChange(html: string, change: (here: HTMLElement) => void): Promise<Element | null> {
  document.body.innerHTML = html;
  const here = document.querySelector<HTMLElement>('#here')!;
  here.focus();
  change(here);
  await Promise.resolve();
  return document.activeElement;
}

it.each([
  [
    'the element that replaces it',
    '<main><p>Modulo</p><div><button id="here">Firma</button></div><a href="/">Altro</a></main>',
    (here: HTMLElement) =>
      here.replaceWith(Object.assign(document.createElement('p'), { id: 'next', textContent: 'Firmato' })),
  ],
  [
    'the next row of a list',
    '<main><ul><li>Uno</li><li><button id="here">Via</button></li><li><i></i><button id="next">Via</button></li></ul></main>',
    (here: HTMLElement) => here.parentElement!.remove(),
  ],
  [
    'the label of a field, not the field',
    '<main><button id="here">Via</button><input /><label id="next">Nome</label><input /></main>',
    (here: HTMLElement) => here.remove(),
  ],
  [
    'an element that the same tap has added before it',
    '<main><p>Data</p><!--if--><button id="here">Scegli</button><!--if--><button>Chiudi</button></main>',
    (here: HTMLElement) => {
      here.previousSibling?.before(
        Object.assign(document.createElement('button'), { id: 'next', textContent: 'Conferma' }),
      );
      here.remove();
    },
  ],
  [
    'the next visible element',
    '<main><button id="here">Via</button><p hidden>No</p><p aria-hidden="true">No</p><p id="next">Sì</p></main>',
    (here: HTMLElement) => here.remove(),
  ],
  [
    'the previous element if there is no next one',
    '<main tabindex="-1"><p>Inizio</p><p id="next">Uno</p><button id="here">Via</button></main><footer>Piede</footer>',
    (here: HTMLElement) => here.remove(),
  ],
  [
    'the dialog around it, not the page behind',
    '<main><dialog open id="next" tabindex="-1"><button id="here">Via</button></dialog><p>Dietro</p></main>',
    (here: HTMLElement) => here.remove(),
  ],
])('when the focused element is removed, the focus moves to %s', async (_, html, change) => {
  expect((await afterChange(html, change))?.id).toBe('next');
});

it('the focus stays on an element that the page has focused itself', async () => {
  const focused = await afterChange(
    '<main><button id="chosen">Scelto</button><button id="here">Via</button><button>Dopo</button></main>',
    (here) => {
      here.remove();
      document.querySelector<HTMLElement>('#chosen')?.focus();
    },
  );
  expect(focused?.id).toBe('chosen');
});
