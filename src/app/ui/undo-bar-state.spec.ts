import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { UndoBarState } from './undo-bar-state.ts';

const ended = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  ended.mockClear();
  document.body.innerHTML = '<vl-undo-bar tabindex="-1"><button>Annulla</button></vl-undo-bar>';
  TestBed.runInInjectionContext(() => new UndoBarState(ended)).show({});
});
afterEach(() => vi.useRealTimers());

it('the time limit of an undo is paused while its button has the focus', () => {
  vi.advanceTimersByTime(8_000);
  document.querySelector('button')?.focus();
  vi.advanceTimersByTime(30_000);
  document.querySelector('button')?.blur();
  vi.advanceTimersByTime(1_000);
  expect(ended).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1_000);
  expect(ended).toHaveBeenCalledOnce();
});

it('the time limit of an undo ends before the server sends notifications', () => {
  document.querySelector('button')?.focus();
  vi.advanceTimersByTime(59_000);
  expect(ended).toHaveBeenCalledOnce();
});
