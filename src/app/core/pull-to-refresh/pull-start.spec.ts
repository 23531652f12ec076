import { beforeEach, describe, expect, it } from 'vitest';
import { screenAllowsPull, touchAllowsPull } from './pull-start.ts';

let container: HTMLElement;

beforeEach(() => {
  document.body.innerHTML = '<main></main><p id="outside"></p>';
  container = document.body.querySelector('main')!;
});

/** Returns whether a touch on the element with the id "touched" can start a pull. */
function mayPull(page: string, prepare: (touched: HTMLElement) => void = () => undefined): boolean {
  container.innerHTML = page;
  const touched = document.getElementById('touched') ?? container;
  prepare(touched);
  return touchAllowsPull(touched, container);
}

describe('a pull', () => {
  it.each([
    ['on plain content', '<p id="touched">Ciao</p>'],
    ['next to an empty field', '<p id="touched"></p><input value="  "><textarea></textarea>'],
    ['next to a ticked checkbox', '<p id="touched"></p><input type="CHECKBOX" value="on" checked>'],
    ['next to a select field', '<p id="touched"></p><select><option selected>Roma</option></select>'],
    ['next to read-only text', '<p id="touched"></p><div contenteditable="False">Ciao</div>'],
  ])('can start %s', (_, page) => {
    expect(mayPull(page)).toBe(true);
  });

  it.each([
    ['next to typed text', '<p id="touched"></p><input type="email" value="a@b.it">'],
    ['next to an editable text', '<p id="touched"></p><div contenteditable>Ciao</div>'],
    ['in a region that opts out', '<div data-vl-no-pull><p id="touched"></p></div>'],
    ['in a dialog', '<dialog open><p id="touched"></p></dialog>'],
    ['behind a dialog', '<p id="touched"></p><div aria-modal="true"></div>'],
    ['while an action can be undone', '<p id="touched"></p><vl-undo-bar></vl-undo-bar>'],
  ])('can’t start %s', (_, page) => {
    expect(mayPull(page)).toBe(false);
  });

  it('can’t start if the page or a list in it isn’t scrolled to the top', () => {
    const list = '<ul id="list"><li id="touched"></li></ul>';
    const scrolledList = () => (document.getElementById('list')!.scrollTop = 1);
    expect(mayPull(list, scrolledList)).toBe(false);
    expect(mayPull(list, () => (container.scrollTop = 1))).toBe(false);
  });

  it('can’t start while a text field has the focus', () => {
    expect(
      mayPull('<p id="touched"></p><input id="field">', () => document.getElementById('field')!.focus()),
    ).toBe(false);
  });

  it('can’t start outside the page', () => {
    expect(touchAllowsPull(document.getElementById('outside'), container)).toBe(false);
    expect(touchAllowsPull(null, container)).toBe(false);
  });

  it('can’t start on screens with a draft, or before the first screen is known', () => {
    expect(['progetti', 'brief', 'thread', ''].map(screenAllowsPull)).toEqual([true, false, false, false]);
  });
});
