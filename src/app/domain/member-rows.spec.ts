import { expect, it } from 'vitest';
import { personRowFromMember } from './member-rows.ts';

it('a member without a page or an id is told apart by the name', () => {
  expect(personRowFromMember({ name: 'Ada', avatarUrl: '/a.webp' })).toMatchObject({
    key: 'Ada',
    photoUrl: '/a.webp',
  });
});
