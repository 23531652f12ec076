import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LocaleCode } from '../../src/app/domain/locales.ts';
import { unbroken } from '../../src/app/domain/short-texts.ts';
import { ITALIAN, type Catalogue } from '../../src/app/domain/translate.ts';

const FOLDER = join(import.meta.dirname, '../../public/i18n');

const read = new Map<LocaleCode, Catalogue>([['it', ITALIAN]]);

/** All messages of a language, for `inCatalogue`. Reads the files only once. */
export function catalogueOf(locale: LocaleCode): Catalogue {
  let catalogue = read.get(locale);
  if (!catalogue) {
    const folder = join(FOLDER, locale);
    const files = readdirSync(folder).filter((name) => name.endsWith('.json'));
    const messages = files.flatMap((name) =>
      Object.entries<string>(JSON.parse(readFileSync(join(folder, name), 'utf8'))),
    );
    catalogue = { locale, messages: new Map(messages.map(([text, said]) => [text, unbroken(said)])) };
    read.set(locale, catalogue);
  }
  return catalogue;
}
