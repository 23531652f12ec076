import { expect, it } from 'vitest';
import { personRowFromMember } from './member-rows.ts';

it('the key of a member without a page or an id is their name', () => {
  expect(personRowFromMember({ name: 'Ada', avatarUrl: '/a.webp' })).toMatchObject({
    key: 'Ada',
    photoUrl: '/a.webp',
  });
});
