import { expect, it } from 'vitest';
import { personRowFromMember } from './member-rows.ts';

it('uses the name as the key of a member without a page or an id', () => {
  expect(personRowFromMember({ name: 'Ada', avatarUrl: '/a.webp' })).toMatchObject({
    key: 'Ada',
    photoUrl: '/a.webp',
  });
});
