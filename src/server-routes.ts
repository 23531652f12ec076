import { RenderMode, type ServerRoute } from '@angular/ssr';

/** Pages that need to know who is signed in are drawn by the browser; every other comes finished from here. */
const SIGNED_IN_PATHS = [
  'app/**',
  'artista/**',
  'studio/**',
  'accedi/smista',
  'admin/rivendicazioni',
  'admin/preregistrazioni',
];

export const serverRoutes: ServerRoute[] = [
  ...SIGNED_IN_PATHS.map((path): ServerRoute => ({ path, renderMode: RenderMode.Client })),
  { path: '**', renderMode: RenderMode.Server },
];
