import { msg } from '../../../domain/translate.ts';

interface HubLink {
  readonly id: string;
  readonly title: string;
  readonly desc: string;
  readonly link: string;
}

export const HUB_ENTRIES: readonly (HubLink & { readonly drawing: string })[] = [
  {
    id: 'cerca-artista',
    title: msg('Cerca un tatuatore'),
    desc: msg('Se hai già qualcuno in mente'),
    link: '/app/cerca-artista',
    drawing: '/img/flash-skull-side-dotwork-320.webp',
  },
  {
    id: 'walkin',
    title: msg('Walk-in oggi vicino a te'),
    desc: msg('Artisti disponibili nelle prossime ore'),
    link: '/app/walk-in',
    drawing: '/img/flash-hourglass-dotwork-320.webp',
  },
  {
    id: 'flash',
    title: msg('Flash'),
    desc: msg('Disegni già pronti da prendere'),
    link: '/app/flash',
    drawing: '/img/flash-dagger-heart-traditional-320.webp',
  },
];

export const HUB_EXPLORE: readonly HubLink[] = [
  { id: 'guest', title: msg('Guest spot'), desc: msg('Chi passa dalla tua città'), link: '/app/guest-spot' },
  { id: 'convention', title: msg('Convention'), desc: msg('Eventi e line-up'), link: '/app/convention' },
  {
    id: 'wanted',
    title: msg('Wanted'),
    desc: msg('Progetti che un tatuatore vuole fare adesso'),
    link: '/app/wanted',
  },
];
