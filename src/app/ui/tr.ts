import { Pipe, type PipeTransform } from '@angular/core';
import { type MessageParams, translate } from '../domain/translate.ts';

/** Shows an Italian source text in the current language, also after the language changes. */
@Pipe({ name: 'tr', pure: false })
export class Tr implements PipeTransform {
  transform(text: string | null | undefined, params?: MessageParams): string {
    return text == null ? '' : translate(text, params);
  }
}
