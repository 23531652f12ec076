import { AngularAppEngine } from '@angular/ssr';

const engine = new AngularAppEngine();

/** Renders one page; null when no route of the app matches. The API server mounts it behind its own paths. */
export const reqHandler = (request: Request, context?: unknown): Promise<Response | null> =>
  engine.handle(request, context);
