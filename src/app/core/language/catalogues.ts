import type { LocaleCode } from '../../domain/locales.ts';
import { unbroken } from '../../domain/short-texts.ts';
import type { Messages } from '../../domain/translate.ts';

/** The files of one language. The division is for whoever edits them: they are loaded and used together. */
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
  /** Areas that could not be read: their texts stay Italian. */
  failed: string[];
}

export function catalogueUrl(locale: LocaleCode, area: string): string {
  return `i18n/${locale}/${area}.json`;
}

/** Asks the server each time whether its copy is still good: translations change without a new build. */
export async function fetchCatalogueFile(url: string): Promise<unknown> {
  const response = await fetch(url, { cache: 'no-cache' });
  if (!response.ok) throw new Error(`${response.status} ${url}`);
  return response.json();
}

/** Never fails: what cannot be read is listed. */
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
