import type { ArtistProfile } from '../../../../contract/artist-work.ts';

export function fakeProfile(profile: Partial<ArtistProfile> = {}): ArtistProfile {
  return {
    slug: 'nina',
    publicUrl: 'https://vellora.example/artisti/nina',
    published: true,
    missing: ['BIO', 'COVER'],
    timezone: 'Europe/Rome',
    displayName: 'Nina Ferri',
    city: 'Milano',
    studioName: null,
    bio: null,
    lookingForText: null,
    languages: ['Italiano'],
    logoUrl: null,
    coverUrl: null,
    socials: { instagram: null, publicEmail: null, website: null },
    showPublicEmail: false,
    stylesMain: [],
    stylesSecondary: [],
    books: { status: 'OPEN', nextOpeningAt: null },
    next: null,
    portfolioCount: 0,
    flashAvailable: 0,
    studios: [],
    workMode: 'SOLO',
    wizardStep: null,
    ...profile,
  };
}
