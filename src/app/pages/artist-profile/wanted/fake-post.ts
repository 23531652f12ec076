import type { WantedPost } from '../../../../../contract/discovery.ts';

export function fakePost(post: Partial<WantedPost> = {}): WantedPost {
  return {
    id: 'w1',
    title: 'Falene',
    description: null,
    places: [],
    zones: [],
    sizeMinCm: 12,
    sizeMaxCm: 20,
    styles: [],
    moods: [],
    sessions: 1,
    reducedRate: false,
    priceNote: null,
    city: 'Milano',
    expiresAt: null,
    status: 'OPEN',
    createdAt: '2026-05-04T08:00:00.000Z',
    artist: {
      id: 'a1',
      slug: 'nina',
      displayName: 'Nina Ferri',
      photoUrl: null,
      logoUrl: null,
      booksStatus: 'OPEN',
      city: 'Milano',
      styles: [],
    },
    answers: 1,
    respondedByMe: false,
    respondedProjectToken: null,
    ...post,
  };
}
