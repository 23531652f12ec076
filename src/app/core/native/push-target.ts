import type { PushData } from '../../../../contract/auth.ts';
import { path } from '../http/http.ts';
import { inAppPath } from '../session/return-paths.ts';

/** Returns the path that a tapped notification opens. Its data is untrusted, so links are checked. */
export function pushTarget(
  data: Readonly<Record<string, unknown>> | null | undefined,
  webOrigin: string,
): string {
  const field = (...names: (keyof PushData)[]) => names.map((name) => textOf(data?.[name])).find(Boolean);
  const link = inAppPath(field('link', 'url', 'path'), webOrigin);
  if (link) return link;

  const kind = field('kind')?.toUpperCase() ?? '';
  const isAbout = (...words: string[]) => words.some((word) => kind.includes(word));
  const audience = field('audience');
  const studio = field('studioId');
  const request = field('requestId', 'submissionId');
  const project = field('projectToken', 'token');
  const artist = field('artistSlug');

  if (studio) {
    const home = path`/studio/${studio}`;
    if (request || isAbout('REQUEST')) return `${home}/richieste`;
    if (isAbout('BOOKING', 'APPOINTMENT', 'CALENDAR')) return `${home}/agenda`;
    return isAbout('CONSENT') ? `${home}/consensi` : home;
  }
  if (request && audience !== 'CLIENT') return path`/artista/richieste/${request}`;
  if (field('bookingId') && audience === 'ARTIST') return '/artista/calendario';
  if (field('appointmentId') || isAbout('REMINDER', 'APPOINTMENT')) return '/app/appuntamenti';
  if (project) {
    return artist ? path`/app/progetti/${project}/${artist}` : path`/app/progetti/${project}`;
  }
  return artist ? path`/artisti/${artist}` : '/app/avvisi';
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
