import cookies from '@fastify/cookie';
import cors from '@fastify/cors';
import fastify, {
  LogController,
  type FastifyInstance,
  type FastifyRequest,
  type RouteOptions,
} from 'fastify';
import { exportRoutes } from './areas/account/export-routes.ts';
import { accountRoutes } from './areas/account/routes.ts';
import { adminRoutes } from './areas/admin/routes.ts';
import { alertRoutes } from './areas/alerts/routes.ts';
import { appointmentRoutes } from './areas/appointments/routes.ts';
import { linkedCalendarRoutes } from './areas/artist-calendar/linked-calendar-routes.ts';
import { openSlotRoutes } from './areas/artist-calendar/open-slot-routes.ts';
import { calendarRoutes } from './areas/artist-calendar/routes.ts';
import { workingWeekRoutes } from './areas/artist-calendar/working-week-routes.ts';
import { artistSettingsRoutes } from './areas/artist-settings/routes.ts';
import { artistRoutes } from './areas/artist-work/routes.ts';
import { boardRoutes } from './areas/boards/routes.ts';
import { catalogRoutes } from './areas/catalog/routes.ts';
import { consentRoutes } from './areas/consents/routes.ts';
import { directoryRoutes } from './areas/directory/routes.ts';
import { placeRoutes } from './areas/geo/routes.ts';
import { mediaRoutes } from './areas/media/routes.ts';
import { preregistrationRoutes } from './areas/preregistrations/routes.ts';
import { replyRoutes } from './areas/projects/reply-routes.ts';
import { projectRoutes } from './areas/projects/routes.ts';
import { requestRoutes } from './areas/requests/routes.ts';
import { authRoutes } from './areas/sign-in/routes.ts';
import { agendaRoutes } from './areas/studios/agenda/agenda-routes.ts';
import { counterRoutes } from './areas/studios/counter/counter-routes.ts';
import { studioProfileRoutes } from './areas/studios/profile/profile-routes.ts';
import { studioRequestRoutes } from './areas/studios/requests/request-routes.ts';
import { studioRoutes } from './areas/studios/routes.ts';
import { stationRoutes } from './areas/studios/stations/station-routes.ts';
import { guestRoutes } from './areas/studios/team/guest-routes.ts';
import { teamRoutes } from './areas/studios/team/team-routes.ts';
import { threadRoutes } from './areas/threads/routes.ts';
import { registerAuthentication, sessionOf } from './auth/access.ts';
import { MINUTE } from './base/clock.ts';
import { callName, errorHandler, HttpError } from './base/errors.ts';
import { burstLimiter, rateLimiter, trackRequests } from './base/rate-limits.ts';
import type { RoutePlugin, Services } from './base/services.ts';
import type { Settings } from './base/settings.ts';
import type { Database } from './database/connect.ts';
import { requestScoped } from './database/request-transaction.ts';
import { compressLargeResponses } from './http/compression.ts';
import { registerIdempotency, SAFE_METHODS } from './http/idempotency.ts';
import { validatorCompiler } from './http/validation.ts';
import { serveImagesFrom } from './media/images.ts';
import { readableUrl } from './rendering/pages.ts';

/**
 * All API routes, grouped by area. To add a group, create a folder in `areas/` with a `routes.ts` and list it
 * here.
 */
export const ROUTE_PLUGINS: readonly RoutePlugin[] = [
  authRoutes,
  accountRoutes,
  exportRoutes,
  mediaRoutes,
  projectRoutes,
  appointmentRoutes,
  catalogRoutes,
  studioRoutes,
  studioProfileRoutes,
  teamRoutes,
  stationRoutes,
  guestRoutes,
  studioRequestRoutes,
  consentRoutes,
  agendaRoutes,
  counterRoutes,
  replyRoutes,
  threadRoutes,
  requestRoutes,
  artistRoutes,
  calendarRoutes,
  openSlotRoutes,
  workingWeekRoutes,
  linkedCalendarRoutes,
  artistSettingsRoutes,
  directoryRoutes,
  boardRoutes,
  placeRoutes,
  alertRoutes,
  preregistrationRoutes,
  adminRoutes,
];

interface AppOptions {
  readonly settings: Settings;
  readonly db: Database;
  readonly plugins?: readonly RoutePlugin[];
}

/** Builds the whole API under `/api`, ready to listen or to be called by a test. */
export async function buildApp({
  settings,
  db,
  plugins = ROUTE_PLUGINS,
}: AppOptions): Promise<FastifyInstance> {
  const app = fastify({
    logger: {
      level: settings.logLevel,
      serializers: { req: (request: FastifyRequest) => ({ call: callName(request) }) },
    },
    // `logCall` replaces Fastify's request log: a child logger per request would cost more than many
    // responses.
    logController: new LogController({ disableRequestLogging: true }),
    childLoggerFactory: (logger) => logger,
    // Trust only the last address in X-Forwarded-For, which our proxy has added. Clients can forge the ones
    // before it.
    trustProxy: settings.trustProxy && ((_address, hop) => hop === 0),
    // Without a timeout, clients that never finish a request would keep their connections and files open
    // forever.
    requestTimeout: 5 * MINUTE,
    // Push tokens in URLs can exceed the default length limit.
    routerOptions: { maxParamLength: 1000 },
    rewriteUrl: readableUrl,
    frameworkErrors: errorHandler,
  });
  app.setErrorHandler(errorHandler);
  app.addHook('preClose', async () => endIdleConnections(app.server));
  if (app.log.level === 'debug' || app.log.level === 'trace') app.addHook('onResponse', logCall);

  serveImagesFrom(settings.apiOrigin);
  const rules = requestScoped(db);
  const services: Services = { settings, db: rules, rateLimit: rateLimiter(rules, settings.rateLimits) };
  await app.register(
    async (api) => {
      await prepare(api, settings);
      registerAuthentication(api, services);
      trackRequests(api, db);
      registerIdempotency(api, db);
      for (const plugin of plugins) await api.register(plugin, services);
    },
    { prefix: '/api' },
  );
  return app;
}

/**
 * Closes idle keep-alive connections until the server has closed. A connection that was busy when closing
 * began would otherwise stay open, waiting for another request.
 */
function endIdleConnections(server: FastifyInstance['server']): void {
  if (!server.listening) return;
  const ending = setInterval(() => server.closeIdleConnections(), 50);
  server.once('close', () => clearInterval(ending));
}

/** Sets up what all API routes share, such as validation, CORS, cookies, burst limits and headers. */
async function prepare(app: FastifyInstance, settings: Settings): Promise<void> {
  app.setValidatorCompiler(validatorCompiler);
  app.setNotFoundHandler(() => {
    throw new HttpError('NOT_FOUND');
  });

  await app.register(cors, {
    origin: [...settings.nativeOrigins],
    credentials: true,
    methods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'],
    allowedHeaders: ['Authorization', 'Content-Type', 'Idempotency-Key'],
    exposedHeaders: ['Content-Disposition'],
    maxAge: 7200,
    strictPreflight: false,
  });
  const secure = settings.webOrigin.startsWith('https:');
  await app.register(cookies, { parseOptions: { httpOnly: true, sameSite: 'lax', secure } });

  if (!settings.trustProxy) noticeProxy(app);
  const countBurst = settings.rateLimits ? burstLimiter() : () => undefined;
  const ownOrigins = new Set([settings.webOrigin, ...settings.nativeOrigins]);
  app.addHook('onRequest', (request, reply, done) => {
    reply.header('cache-control', 'no-store').header('referrer-policy', 'no-referrer');
    const isReading = SAFE_METHODS.has(request.method);
    // Images don't count towards the burst limit: a page loads dozens of them.
    if (!isReading || !request.url.startsWith('/api/media/')) countBurst(request.ip, sessionOf(request));
    const { origin } = request.headers;
    if (origin && !isReading && !ownOrigins.has(origin)) throw new HttpError('FORBIDDEN');
    done();
  });
  app.addHook('onSend', compressLargeResponses);
  app.addHook('onRoute', answerWithoutBody);
}

/**
 * Logs one warning if requests come through a proxy but `TRUST_PROXY` isn't set: all visitors would then
 * share one IP address and its rate limits.
 */
function noticeProxy(app: FastifyInstance): void {
  let isKnown = false;
  app.addHook('onRequest', ({ headers, log }, _reply, done) => {
    if (!isKnown && headers['x-forwarded-for']) {
      isKnown = true;
      log.warn(
        'Requests seem to come through a proxy: set TRUST_PROXY=true, or all visitors share the rate limits of one.',
      );
    }
    done();
  });
}

/** Sets the status to 204 on routes whose schema declares no other response. */
function answerWithoutBody(route: RouteOptions): void {
  const answers = Object.keys(route.schema?.response ?? {});
  if (answers.join() !== '204') return;
  route.preHandler = [route.preHandler ?? []].flat().concat((_request, reply, done) => {
    reply.code(204);
    done();
  });
}

function logCall(
  request: FastifyRequest,
  reply: { statusCode: number; elapsedTime: number },
  done: () => void,
) {
  request.log.debug(`${callName(request)} ${reply.statusCode} in ${Math.round(reply.elapsedTime)} ms`);
  done();
}
