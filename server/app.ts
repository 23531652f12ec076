import cookies from '@fastify/cookie';
import cors from '@fastify/cors';
import fastify, {
  LogController,
  type FastifyInstance,
  type FastifyRequest,
  type RouteOptions,
} from 'fastify';
import { exportRoutes } from './account/export-routes.ts';
import { accountRoutes } from './account/routes.ts';
import { adminRoutes } from './admin/routes.ts';
import { alertRoutes } from './alerts/routes.ts';
import { answerOnce, READING } from './answers.ts';
import { appointmentRoutes } from './appointments/routes.ts';
import { artistSettingsRoutes } from './artist-settings/routes.ts';
import { artistRoutes } from './artists/routes.ts';
import { knowCallers, sessionOf } from './auth/access.ts';
import { authRoutes } from './auth/routes.ts';
import { boardRoutes } from './boards/routes.ts';
import { openSlotRoutes } from './calendar/open-slot-routes.ts';
import { linkedCalendarRoutes } from './calendar/linked-calendar-routes.ts';
import { calendarRoutes } from './calendar/routes.ts';
import { workingWeekRoutes } from './calendar/working-week-routes.ts';
import { catalogRoutes } from './catalog/routes.ts';
import { MINUTE } from './clock.ts';
import { consentRoutes } from './consents/routes.ts';
import type { Database } from './database/connect.ts';
import { withinCalls } from './database/whole-calls.ts';
import { directoryRoutes } from './directory/routes.ts';
import { answerError, callName, Refusal } from './errors.ts';
import { replyRoutes } from './exchange/routes.ts';
import { burstGuard, callCounter, watchCalls } from './limits.ts';
import { servePicturesFrom } from './media/pictures.ts';
import { mediaRoutes } from './media/routes.ts';
import { packLargeAnswers } from './packing.ts';
import { readableUrl } from './pages.ts';
import { placeRoutes } from './places/routes.ts';
import { preregistrationRoutes } from './preregistrations/routes.ts';
import { projectRoutes } from './projects/routes.ts';
import { requestRoutes } from './requests/routes.ts';
import type { Family, Services } from './services.ts';
import type { Settings } from './settings.ts';
import { agendaRoutes } from './studios/agenda-routes.ts';
import { counterRoutes } from './studios/counter-routes.ts';
import { deskRoutes } from './studios/desk-routes.ts';
import { guestRoutes } from './studios/guest-routes.ts';
import { studioProfileRoutes } from './studios/profile-routes.ts';
import { studioRoutes } from './studios/routes.ts';
import { stationRoutes } from './studios/station-routes.ts';
import { teamRoutes } from './studios/team-routes.ts';
import { threadRoutes } from './threads/routes.ts';
import { validatorCompiler } from './validation.ts';

/** Every family of calls. A new one is a folder with a `routes.ts` and a line here. */
export const FAMILIES: readonly Family[] = [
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
  deskRoutes,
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
  readonly families?: readonly Family[];
}

/** The whole API under `/api`, ready to listen or to be called by a test. */
export async function buildApp({ settings, db, families = FAMILIES }: AppOptions): Promise<FastifyInstance> {
  const app = fastify({
    logger: {
      level: settings.logLevel,
      serializers: { req: (request: FastifyRequest) => ({ call: callName(request) }) },
    },
    // One line per call below. A logger for each of them would cost more than many answers.
    logController: new LogController({ disableRequestLogging: true }),
    childLoggerFactory: (logger) => logger,
    // The proxy in front appends the caller's address; what a caller wrote before it proves nothing.
    trustProxy: settings.trustProxy && ((_address, hop) => hop === 0),
    // Without a limit, callers who never finish would hold their connections and files for ever.
    requestTimeout: 5 * MINUTE,
    // Push tokens stand in addresses.
    routerOptions: { maxParamLength: 1000 },
    rewriteUrl: readableUrl,
    frameworkErrors: answerError,
  });
  app.setErrorHandler(answerError);
  app.addHook('preClose', async () => endIdleConnections(app.server));
  if (app.log.level === 'debug' || app.log.level === 'trace') app.addHook('onResponse', logCall);

  servePicturesFrom(settings.apiOrigin);
  const rules = withinCalls(db);
  const services: Services = { settings, db: rules, countCall: callCounter(rules, settings.rateLimits) };
  await app.register(
    async (api) => {
      await prepare(api, settings);
      knowCallers(api, services);
      watchCalls(api, db);
      answerOnce(api, db);
      for (const family of families) await api.register(family, services);
    },
    { prefix: '/api' },
  );
  return app;
}

/** One that is busy while the server closes would stay open for its next call, which never comes. */
function endIdleConnections(server: FastifyInstance['server']): void {
  if (!server.listening) return;
  const ending = setInterval(() => server.closeIdleConnections(), 50);
  server.once('close', () => clearInterval(ending));
}

/** What holds for every call. */
async function prepare(app: FastifyInstance, settings: Settings): Promise<void> {
  app.setValidatorCompiler(validatorCompiler);
  app.setNotFoundHandler(() => {
    throw new Refusal('NOT_FOUND');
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
  // Out of reach of scripts and of other sites.
  const secure = settings.webOrigin.startsWith('https:');
  await app.register(cookies, { parseOptions: { httpOnly: true, sameSite: 'lax', secure } });

  if (!settings.trustProxy) noticeProxy(app);
  const countBurst = settings.rateLimits ? burstGuard() : () => undefined;
  const ownOrigins = new Set([settings.webOrigin, ...settings.nativeOrigins]);
  app.addHook('onRequest', (request, reply, done) => {
    reply.header('cache-control', 'no-store').header('referrer-policy', 'no-referrer');
    const isReading = READING.has(request.method);
    // A page shows dozens of pictures.
    if (!isReading || !request.url.startsWith('/api/media/')) countBurst(request.ip, sessionOf(request));
    const { origin } = request.headers;
    if (origin && !isReading && !ownOrigins.has(origin)) throw new Refusal('FORBIDDEN');
    done();
  });
  app.addHook('onSend', packLargeAnswers);
  app.addHook('onRoute', answerWithoutBody);
}

/** Says so once: behind a proxy that nobody has told us of, all visitors are one, and reach every limit together. */
function noticeProxy(app: FastifyInstance): void {
  let isKnown = false;
  app.addHook('onRequest', ({ headers, log }, _reply, done) => {
    if (!isKnown && headers['x-forwarded-for']) {
      isKnown = true;
      log.warn(
        'Is there a proxy in front? Set TRUST_PROXY=true, or all its visitors share the limits of one.',
      );
    }
    done();
  });
}

/** A route whose schema knows no other success than 204 answers it without saying so again. */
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
