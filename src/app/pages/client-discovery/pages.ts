// One lazy-loaded chunk, because clients who browse open these pages one after the other.
export { FlashPage } from './flash/flash.ts';
export { CercaPage } from './hub/cerca.ts';
export { ConventionPage } from './nearby/convention.ts';
export { GuestPage } from './nearby/guest.ts';
export { WalkinPage } from './nearby/walk-in.ts';
export { CercaArtistaPage } from './search/cerca-artista.ts';
export { WantedPage } from './wanted/wanted.ts';
