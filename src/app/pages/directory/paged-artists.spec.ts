import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { Subject } from 'rxjs';
import { expect, it } from 'vitest';
import type { DirectoryArtist, DirectoryResult } from '../../../../contract/directory.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { PagedArtists } from './paged-artists.ts';

/** All requests so far, with their page numbers. */
let asked: { page: number; answer: Subject<DirectoryResult> }[];

@Component({ template: '' })
class ListPage {
  readonly list = new PagedArtists((page) => {
    const answer = new Subject<DirectoryResult>();
    asked.push({ page, answer });
    return answer;
  });
}

const result = (page: number, slugs: string, hasMore: boolean) =>
  ({
    items: [...slugs].map((slug) => ({ slug }) as DirectoryArtist),
    page,
    hasMore,
    total: 9,
    claimedCount: page,
    bookableCount: page,
    unclaimedCount: 0,
  }) satisfies DirectoryResult;

function open() {
  asked = [];
  TestBed.configureTestingModule({ providers: [provideRouter([])] });
  const container = document.createElement('main');
  TestBed.inject(ScrollService).attach(container);
  const fixture = TestBed.createComponent(ListPage);
  const { list } = fixture.componentInstance;
  const answer = async (page: DirectoryResult) => {
    asked.at(-1)?.answer.next(page);
    await fixture.whenStable();
  };
  const scroll = () => container.dispatchEvent(new Event('scroll'));
  return {
    list,
    answer,
    scroll,
    slugs: () =>
      list
        .rows()
        .map(({ slug }) => slug)
        .join(''),
  };
}

it('loads pages until the viewport is full, without duplicates', async () => {
  const { list, answer, slugs } = open();
  list.load();
  await answer(result(1, 'abc', true));
  await answer(result(2, 'cde', true));
  await answer(result(3, 'f', false));
  expect([slugs(), asked.map(({ page }) => page)]).toEqual(['abcdef', [1, 2, 3]]);
  // The counts above the list come from its first page.
  expect([list.result()?.claimedCount, list.isComplete()]).toEqual([1, true]);
});

it('doesn’t retry a failed page until the visitor asks for it', async () => {
  const { list, answer, scroll, slugs } = open();
  list.load();
  await answer(result(1, 'ab', true));
  asked.at(-1)?.answer.error(new Error('offline'));
  scroll();
  expect([asked.length, list.more(), slugs()]).toEqual([2, 'error', 'ab']);
  list.loadMore();
  await answer(result(2, 'c', false));
  expect([asked.at(-1)?.page, slugs()]).toEqual([2, 'abc']);
});

it('retries automatically once the device is online', async () => {
  const { list, answer, slugs } = open();
  list.load();
  const comeBack = () => {
    asked.at(-1)?.answer.error(new Error('offline'));
    window.dispatchEvent(new Event('online'));
  };
  comeBack();
  await answer(result(1, 'ab', true));
  comeBack();
  await answer(result(2, 'c', false));
  expect([slugs(), asked.map(({ page }) => page)]).toEqual(['abc', [1, 1, 2, 2]]);
});

it('cancels the request for the next page when the list is reloaded', async () => {
  const { list, answer, slugs } = open();
  list.load();
  await answer(result(1, 'ab', true));
  const late = asked[1].answer;
  list.load();
  late.next(result(2, 'x', false));
  await answer(result(1, 'c', false));
  expect([slugs(), late.observed]).toEqual(['c', false]);
});
