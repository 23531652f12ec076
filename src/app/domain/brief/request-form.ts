import type { RequestFormField } from '../../../../contract/settings.ts';
import { msg } from '../translate.ts';

/** Fields of the request form, in display order. */
export const REQUEST_FORM_FIELDS: readonly { readonly key: RequestFormField; readonly label: string }[] = [
  { key: 'CONCEPT', label: msg('Idea o concept') },
  { key: 'PLACEMENT', label: msg('Zona del corpo') },
  { key: 'SIZE', label: msg('Dimensione') },
  { key: 'REFERENCES', label: msg('Reference') },
  { key: 'BUDGET', label: msg('Budget') },
  { key: 'AVAILABILITY', label: msg('Disponibilità') },
  { key: 'PLACEMENT_PHOTO', label: msg('Foto della zona') },
  { key: 'EXISTING_TATTOO', label: msg('Foto del tatuaggio esistente') },
  { key: 'EXTRA_NOTES', label: msg('Note') },
];
