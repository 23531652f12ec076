import { AngularAppEngine } from '@angular/ssr';

const engine = new AngularAppEngine();

/** Renders a page. Returns null if no route of the app matches. The API server calls this after its own routes. */
export const reqHandler = (request: Request, context?: unknown): Promise<Response | null> =>
  engine.handle(request, context);
