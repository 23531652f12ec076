import { Pipe, type PipeTransform } from '@angular/core';
import { type MessageParams, translate } from '../domain/translate.ts';

/** Translates an Italian source text. Also updates it when the language changes. */
@Pipe({ name: 'tr', pure: false })
export class Tr implements PipeTransform {
  transform(text: string | null | undefined, params?: MessageParams): string {
    return text == null ? '' : translate(text, params);
  }
}
