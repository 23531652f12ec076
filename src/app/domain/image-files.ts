import { msg } from './translate.ts';

const ACCEPTED_IMAGE_LIST: readonly string[] = ['image/png', 'image/jpeg', 'image/webp', 'image/avif'];

/** What a file picker offers. */
export const ACCEPTED_IMAGE_TYPES = ACCEPTED_IMAGE_LIST.join(',');

export const NOT_AN_IMAGE_TEXT = msg('Questo file non è un’immagine: usa PNG, JPEG, WebP o AVIF.');
export const UPLOAD_FAILED_TEXT = msg(
  'Immagine non caricata: controlla la connessione o scegline una più leggera, poi riprova.',
);

export function isAcceptedImage(file: Blob | null | undefined): boolean {
  return Boolean(file && ACCEPTED_IMAGE_LIST.includes(file.type));
}
