import { msg } from '../translate.ts';

const ACCEPTED_IMAGE_LIST: readonly string[] = ['image/png', 'image/jpeg', 'image/webp', 'image/avif'];

/** Value for the `accept` attribute of file inputs. */
export const ACCEPTED_IMAGE_TYPES = ACCEPTED_IMAGE_LIST.join(',');

const NOT_AN_IMAGE_TEXT = msg('Questo file non è un’immagine: usa PNG, JPEG, WebP o AVIF.');
const HEIC_TEXT = msg(
  'Le foto HEIC qui non si leggono. Da iPhone scegli la foto dalla libreria, non dai file: viene convertita in JPEG. Altrimenti mandane uno screenshot.',
);
export const UPLOAD_FAILED_TEXT = msg(
  'Immagine non caricata: controlla la connessione o scegline una più leggera, poi riprova.',
);

/** Returns why a file can't be uploaded, or null if it can. */
export function imageRefusal({ type }: Blob): string | null {
  if (ACCEPTED_IMAGE_LIST.includes(type)) return null;
  return ['image/heic', 'image/heif'].includes(type) ? HEIC_TEXT : NOT_AN_IMAGE_TEXT;
}
