import { TestBed } from '@angular/core/testing';
import { expect, it } from 'vitest';
import { uniqueId } from './unique-id.ts';

it('returns unique ids, which are the same for every render of a page', () => {
  const render = () => {
    TestBed.resetTestingModule();
    return TestBed.runInInjectionContext(() => [uniqueId('pw'), uniqueId('label')]);
  };
  expect(render()).toEqual(['vl-pw-1', 'vl-label-2']);
  expect(render()).toEqual(['vl-pw-1', 'vl-label-2']);
});
