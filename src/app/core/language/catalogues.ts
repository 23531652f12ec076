import type { LocaleCode } from '../../domain/locales.ts';
import { unbroken } from '../../domain/short-texts.ts';
import type { Messages } from '../../domain/translate.ts';

/**
 * The translation files of each language. They are split only to make editing easier, and always loaded
 * together.
 */
export const CATALOGUE_AREAS = [
  'shared',
  'public-a',
  'public-b',
  'marketing',
  'brief',
  'client-a',
  'client-b',
  'discovery-a',
  'discovery-b',
  'artist-a',
  'artist-cal',
  'artist-b',
  'studio-a',
  'studio-b',
] as const;

export interface LoadedCatalogue {
  messages: Messages;
  /** Files that couldn't be loaded. Their texts stay Italian. */
  failed: string[];
}

export function catalogueUrl(locale: LocaleCode, area: string): string {
  return `i18n/${locale}/${area}.json`;
}

/** Revalidates the cached file on every load, because translations can change without a new build. */
export async function fetchCatalogueFile(url: string): Promise<unknown> {
  const response = await fetch(url, { cache: 'no-cache' });
  if (!response.ok) throw new Error(`${response.status} ${url}`);
  return response.json();
}

/** Loads all translations of a language. Never rejects: files that can't be loaded are listed in `failed`. */
export async function loadCatalogue(
  locale: LocaleCode,
  fetchFile = fetchCatalogueFile,
  areas: readonly string[] = CATALOGUE_AREAS,
): Promise<LoadedCatalogue> {
  const files = await Promise.allSettled(areas.map(async (area) => fetchFile(catalogueUrl(locale, area))));
  const messages = new Map<string, string>();
  const failed: string[] = [];
  files.forEach((file, index) => {
    if (file.status === 'rejected' || !isRecord(file.value)) {
      failed.push(areas[index]);
      return;
    }
    for (const [source, translation] of Object.entries(file.value)) {
      if (typeof translation === 'string' && translation.trim()) messages.set(source, unbroken(translation));
    }
  });
  return { messages, failed };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
