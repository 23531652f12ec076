import type { Deposit, HeldDeposit } from '../../contract/projects.ts';
import type { DeclineReason, Instant, PaymentMethod, ShortClient } from '../../contract/shared.ts';
import { styleSlugLabel, zoneListLabel } from '../../src/app/domain/brief/brief-labels.ts';
import { formatPrepositionDate, slotWhenText } from '../../src/app/domain/dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, toDateKey, type DateKey } from '../../src/app/domain/dates/day-keys.ts';
import { waitingDaysText } from '../../src/app/domain/dates/days-ago.ts';
import { formatTime } from '../../src/app/domain/dates/times.ts';
import { formatCm, formatHours } from '../../src/app/domain/measures.ts';
import { formatMoney } from '../../src/app/domain/money.ts';
import { agreeAnewText } from '../../src/app/domain/place-line.ts';
import { flashRequestLine } from '../../src/app/domain/requests/flash-request-texts.ts';
import {
  awaitedDepositText,
  cancelledText,
  deadlineLines,
  depositHowTo,
  heldDepositLines,
  keptDepositText,
  lostDatesText,
  unconfirmedDepositText,
} from '../../src/app/domain/requests/proposal-texts.ts';
import { declineReasonSentence, translateQuestion } from '../../src/app/domain/requests/request-answers.ts';
import { formatShortName, joinParts, joinWithAnd, quoted } from '../../src/app/domain/short-texts.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { minutesBetween } from '../base/clock.ts';
import { template, type Line } from './template.ts';

// Aliases, because interfaces aren't assignable to `Record<string, unknown>`, the type of stored data.

/** An email to the client of a project. */
type ToClient = {
  readonly token: string;
  readonly artist: string;
  /** The studio to which the client sent the project, unless `artist` already names it. */
  readonly studio?: string | null;
};

/** An email to the artist about one request. */
type ToArtist = {
  readonly id: string;
  readonly client: ShortClient;
};

type ClientReply = {
  readonly client: ShortClient;
  readonly what: 'ANSWER' | 'DATE' | 'CHANGE' | 'MOVE';
  readonly text?: string | null;
  readonly startsAt?: Instant;
  /** The deposit that the client has to pay to keep the date. */
  readonly dueCents?: number;
};

/** `stranger` means that the recipient never contacted us: the artist has entered the email address. */
type ToWhomever = { readonly stranger?: boolean };

export type AppointmentData = ToWhomever & {
  readonly id: string;
  readonly artist: string;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  /** The date that the client knew before, if it has changed. */
  readonly startBefore?: Instant;
  readonly endBefore?: Instant;
  readonly place: string | null;
  /** Whether `place` includes a street address. */
  readonly hasAddress?: boolean;
  /** The place that the client knew before, if it has changed. Null if the client knew of none. */
  readonly placeBefore?: string | null;
  /** The artist won't be at the agreed place (`placeBefore`), and hasn't named another one. */
  readonly placeLost?: boolean;
  readonly path: string;
  /** Whether the email's link leads to a conversation. */
  readonly hasThread?: boolean;
  /** Whether the client can reply to the email. */
  readonly byMail?: boolean;
  /** The studio that gets the replies, if the artist has no public email address. */
  readonly studio?: string | null;
  /** Until when the client can cancel without losing the deposit. Null if there is no deposit, or it is too late. */
  readonly freeUntil?: Instant | null;
  /** Whether the artist has confirmed the date. */
  readonly confirmed: boolean;
  /** The unpaid deposit that the date depends on. */
  readonly due?: DueDeposit | null;
};

/** The time and place of an appointment, and those that the client knew before. */
export type ChangedAppointment = Pick<
  AppointmentData,
  'startsAt' | 'endsAt' | 'startBefore' | 'endBefore' | 'place' | 'placeBefore' | 'placeLost'
>;

/** The event in the client's own calendar. */
type EventData = Pick<AppointmentData, 'id' | 'artist' | 'startsAt' | 'endsAt' | 'place'>;

type DueDeposit = Pick<Deposit, 'amountCents' | 'dueAt' | 'released' | 'mayBePaid'>;

/** The deposit that an artist holds, or may hold, when a request ends. */
type WithMoney = {
  readonly held?: { amountCents: number; isPaid: boolean; artist: string; slug: string };
};

/** Summary of what a client wants. */
type Work = {
  readonly title?: string | null;
  readonly zoneSlugs: string[];
  readonly styleSlugs: string[];
  readonly sizeCm: number | null;
};

/** An email to a studio's desk about a request that it has assigned. */
type AtDesk = Work & {
  readonly studioId: string;
  readonly studio: string;
  readonly deskRequestId: string;
  readonly artist: string;
};

/** Since when the client has been waiting. Absent in emails queued by older versions. */
type Overdue = { readonly since?: Instant };

const workLine = ({ title, zoneSlugs, styleSlugs, sizeCm }: Work) =>
  joinParts(
    title ?? '',
    zoneListLabel(zoneSlugs),
    styleSlugs.map(styleSlugLabel).join(' + '),
    sizeCm ? formatCm(sizeCm) : '',
  );

const openProject = ({ token }: { token: string }) => ({
  label: translate('Apri il progetto'),
  path: `/app/progetti/${token}`,
});
const openConversation = (path: string) => ({ label: translate('Apri la conversazione'), path });
const openThread = ({ token, slug }: { token: string; slug: string }) =>
  openConversation(`/app/progetti/${token}/${slug}`);
/** Links the artist to the conversation with the client. */
const openClientThread = ({ id }: { id: string }) =>
  openConversation(`/artista/richieste/${id}/conversazione`);
/** Links to the conversation with the artist who may hold a deposit, or else to the project. */
const openMoney = ({ token, held }: { token: string } & WithMoney) =>
  held ? openThread({ token, slug: held.slug }) : openProject({ token });
const moneyLines = ({ held }: WithMoney) => (held ? heldDepositLines(held, held.artist, true) : []);
const settleThere = (amountCents: number) =>
  translate('Se hai la sua caparra di {amount}, mettetevi d’accordo nella conversazione.', {
    amount: formatMoney(amountCents),
  });
const answerAboutMoney = (amountCents: number) =>
  translate('Se hai la sua caparra di {amount}, rispondi a questa email: arriva al cliente.', {
    amount: formatMoney(amountCents),
  });
const openRequest = ({ id }: { id: string }) => ({
  label: translate('Apri la richiesta'),
  path: `/artista/richieste/${id}`,
});
/** Links to one request at a studio's desk, or to the list of those that nobody has taken. */
export const openDesk = ({ studioId, deskRequestId }: { studioId: string; deskRequestId?: string }) =>
  deskRequestId
    ? { label: translate('Apri la richiesta'), path: `/studio/${studioId}/richieste/${deskRequestId}` }
    : { label: translate('Apri le richieste'), path: `/studio/${studioId}/richieste` };
/** Links to the day that the email is about and, if given, to the appointment that needs a response. */
const openCalendar = (startsAt = new Date().toISOString(), appointmentId?: string) => ({
  label: translate('Apri il calendario'),
  path: `/artista/calendario?${new URLSearchParams({
    giorno: toDateKey(DEFAULT_TIME_ZONE, startsAt),
    ...(appointmentId && { appuntamento: appointmentId }),
  })}`,
});
/** Links to the week, which shows both sides of a conflict. */
export const openAgenda = ({ studioId, day }: { studioId: string; day: DateKey }) => ({
  label: translate('Apri l’agenda'),
  path: `/studio/${studioId}/agenda?giorno=${day}&vista=settimana`,
});

/** Links to the studio's overview, which every member can open. */
export const openStudio = ({ studioId }: { studioId: string }) => ({
  label: translate('Apri Vellora'),
  path: `/studio/${studioId}`,
});

/** An appointment about which its artist gets an email. Emails queued by older versions may only have `startsAt`. */
type OwnAppointment = {
  readonly id?: string;
  readonly startsAt: Instant;
  /** Whether the artist can open their own calendar, which requires a finished profile. */
  readonly hasCalendar?: boolean;
  readonly studioId?: string | null;
};

/** Links to the appointment in the artist's calendar, or else to its day in the studio's agenda. */
export const openBooking = ({ id, startsAt, hasCalendar = true, studioId }: OwnAppointment) =>
  hasCalendar || !studioId
    ? openCalendar(startsAt, id)
    : openAgenda({ studioId, day: toDateKey(DEFAULT_TIME_ZONE, startsAt) });

/** Links to an open slot. The page shows it even if its filters would leave it out. */
export const openPlace = (id: string) => ({
  label: translate('Apri i posti liberi'),
  path: `/app/walk-in?posto=${id}`,
});
const openAppointment = ({ path }: { path: string }) => ({ label: translate('Apri l’appuntamento'), path });

/** Clients who wrote to a studio may not know its artist. */
const senderOf = ({ artist, studio }: ToClient) =>
  studio ? translate('{artist} di {studio}', { artist, studio }) : artist;

const nameOf = (client: ShortClient) => formatShortName(client) || translate('Un cliente');
const accountClosed = (client: ShortClient) =>
  translate('{artist} ha chiuso il suo account', { artist: nameOf(client) });

/** For emails whose link gives access without signing in. */
export const dontForward = () => translate('Non inoltrare questa email: chi apre il link entra a nome tuo.');

/** Tells the reader where to respond. Many would reply to the email otherwise. */
const answerThere = (name: string) =>
  translate('Per scrivere a {name} usa il link qui sotto: le risposte a questa email non arrivano.', {
    name,
  });

/** Tells clients until when and how to cancel. Otherwise they would write to the site's operator. */
const ifYouCannotCome = ({ artist, hasThread, byMail, studio, freeUntil }: AppointmentData) => [
  freeUntil && translate('Disdetta gratuita entro: {when}', { when: slotWhenText(freeUntil) }),
  hasThread
    ? translate(
        'Per disdire scrivi a {artist} dal link qui sotto: le risposte a questa email non arrivano.',
        { artist },
      )
    : byMail
      ? translate('Se non puoi venire, rispondi a questa email: arriva a {artist}.', {
          artist: studio ?? artist,
        })
      : translate('Se non puoi venire, scrivi a {artist}: le risposte a questa email non arrivano.', {
          artist,
        }),
];

const calendarEvent = ({ id, artist, startsAt, endsAt, place }: EventData) => ({
  id,
  startsAt,
  endsAt,
  place,
  title: translate('Tatuaggio con {artist}', { artist }),
});

/** Only for emails whose replies reach the artist. */
const askForDeposit = (amountCents: number, artist: string) =>
  translate(
    'Se hai versato la caparra di {amount} e la vuoi indietro, rispondi a questa email: arriva a {artist}.',
    { amount: formatMoney(amountCents), artist },
  );

const accountDeleted = ({ artist, depositCents }: { artist: string; depositCents?: number }) => [
  `${translate('{artist} ha chiuso il suo account', { artist })}.`,
  depositCents && askForDeposit(depositCents, artist),
];

type TimeAndPlace = Partial<ChangedAppointment> & { readonly startsAt: Instant };

const hasNewLength = ({ startsAt, endsAt, startBefore = startsAt, endBefore }: TimeAndPlace) =>
  endsAt !== undefined &&
  endBefore !== undefined &&
  minutesBetween(startBefore, endBefore) !== minutesBetween(startsAt, endsAt);

const whenText = (startsAt: Instant, endsAt?: Instant) =>
  endsAt ? `${slotWhenText(startsAt)} – ${formatTime(endsAt)}` : slotWhenText(startsAt);

/** Includes the end time only if the length has changed. */
function whenAndWhere(data: TimeAndPlace): Line[] {
  const { startsAt, endsAt, startBefore = startsAt, endBefore, place } = data;
  const [when, before] = hasNewLength(data)
    ? [whenText(startsAt, endsAt), whenText(startBefore, endBefore)]
    : [whenText(startsAt), whenText(startBefore)];
  return [
    translate('Quando: {when}', { when }),
    before !== when && translate('Prima era: {when}', { when: before }),
    place && translate('Dove: {place}', { place }),
  ];
}

/** A line for places without a street address, such as those of artists who work without a studio. */
const askTheWay = ({ artist, hasAddress }: AppointmentData) =>
  !hasAddress && translate('Se non sai come arrivarci, scrivi a {artist}.', { artist });

const newPlace = (place: string | null, isMoved: boolean) =>
  isMoved
    ? place
      ? translate('Cambia anche il luogo: prima era {place}.', { place })
      : translate('Cambia anche il luogo.')
    : place
      ? translate('Prima c’era scritto: {place}. Giorno e ora non cambiano.', { place })
      : translate('Giorno e ora non cambiano.');

export const changeLines = (data: ChangedAppointment & { readonly artist: string }) => {
  const { artist, startsAt, startBefore = startsAt, placeBefore, placeLost } = data;
  if (placeLost) {
    return [
      ...whenAndWhere({ ...data, place: placeBefore }),
      translate('{artist} quel giorno non ci sarà.', { artist }),
    ];
  }
  const isMoved = startBefore !== startsAt || hasNewLength(data);
  return [...whenAndWhere(data), placeBefore !== undefined && newPlace(placeBefore, isMoved)];
};

const depositLines = (deposit: DueDeposit, artist: string) => [
  translate('Caparra: {amount}', { amount: formatMoney(deposit.amountCents) }),
  ...deadlineLines(deposit, artist),
];

/** For clients who had asked for another date, or knew that the artist wouldn't be there. */
const keptText = ({ artist }: { artist: string }) =>
  translate('L’appuntamento con {artist} resta com’è', { artist });

function changeSubject(data: AppointmentData): string {
  const { artist, startsAt, startBefore = startsAt, placeBefore } = data;
  if (startBefore === startsAt) {
    if (hasNewLength(data)) {
      return translate('{artist} ha cambiato la durata del tuo appuntamento', { artist });
    }
    if (placeBefore === null) return keptText(data);
    if (placeBefore) return translate('Nuovo indirizzo per il tuo appuntamento con {artist}', { artist });
  }
  return translate('{artist} ha spostato il tuo appuntamento', { artist });
}

type DepositData = AppointmentData &
  DueDeposit & {
    readonly methods: PaymentMethod[];
    /** The project doesn't say where to pay. The link then leads to the conversation. */
    readonly askWhere?: boolean;
  };

const howToPay = (data: DepositData) => ({
  lines: [
    ...changeLines(data),
    ...depositLines(data, data.artist),
    depositHowTo({ ...data, note: null }),
    // The email has no link to the project if the artist typed the email address.
    data.hasThread && !data.askWhere
      ? translate('Per sapere dove versarla apri il progetto.')
      : translate('Chiedi a {artist} dove versarla.', { artist: data.artist }),
    ...ifYouCannotCome(data),
  ],
  action: !data.hasThread
    ? openAppointment(data)
    : data.askWhere
      ? openConversation(data.path)
      : { label: translate('Apri il progetto'), path: data.path },
});

/** Says what happens to the deposit of a cancelled date. */
function moneyOfCancelled({
  artist,
  reason,
  isPaid = false,
  mayBeLost,
  depositCents: amountCents,
  byMail,
  returnedTo,
}: {
  artist: string;
  reason?: string;
  returnedTo?: string | null;
  isPaid?: boolean;
  mayBeLost?: boolean;
  depositCents?: number;
  byMail?: boolean;
}): string[] {
  if (amountCents && byMail) return [askForDeposit(amountCents, artist)];
  if (amountCents) return heldDepositLines({ amountCents, isPaid, mayBeLost }, artist, Boolean(returnedTo));
  // Emails queued by older versions contain no amount.
  if (isPaid) return [keptDepositText(artist)];
  return reason === 'DEPOSIT_EXPIRED' ? [unconfirmedDepositText(artist)] : [];
}

/** The email about an appointment whose artist won't be at the agreed place. */
const toBeMoved = (data: AppointmentData) => ({
  subject: translate('Il tuo appuntamento con {artist} è da spostare', { artist: data.artist }),
  lines: [
    ...changeLines(data),
    agreeAnewText((data.byMail && data.studio) || data.artist),
    !data.byMail && answerThere(data.artist),
  ],
  action: openAppointment(data),
  event: calendarEvent(data),
});

/** Says what is still missing before the date is confirmed. */
function isOpenYet(data: AppointmentData): string[] {
  if (data.confirmed) return [];
  return data.due
    ? depositLines(data.due, data.artist)
    : [translate('{name} deve ancora confermare la data.', { name: data.artist })];
}

/** Puts the reason in quotation marks, because it is written in the artist's first person. */
function declinedFor(reason: DeclineReason | null): string {
  const words = declineReasonSentence(reason);
  return words
    ? translate('Il motivo: {reason}', { reason: quoted(words) })
    : translate('Ha declinato il progetto.');
}

/** How many open requests would fit a date that has become free. */
const whoFits = (count: number) =>
  count === 1
    ? translate('Questa data può andar bene per una richiesta aperta: proponila.')
    : translate('Questa data può andar bene per {n} richieste aperte: proponila.', { n: count });

/**
 * Emails to strangers have a fixed subject, because the usual one contains text that other users chose. The
 * usual subject becomes the first line.
 */
const appointmentTemplate = <Data extends ToWhomever>(...[write, offBy]: Parameters<typeof template<Data>>) =>
  template((data: Data) => {
    const content = write(data);
    if (!data.stranger) return content;
    const subject = translate('Il tuo appuntamento per un tatuaggio');
    const source = translate('La tua email ce l’hai data tu o chi ha segnato l’appuntamento.');
    return {
      ...content,
      subject,
      lines: [content.subject, ...content.lines, source],
      endLabel: translate('Come trattiamo i tuoi dati'),
      endPath: '/privacy',
    };
  }, offBy);

/** Emails to clients, artists and studios about requests, appointments, open slots and books. */
export const REQUEST_TEMPLATES = {
  'new-request': template(
    (data: ToArtist & Work & { giver?: { name: string; note: string | null } }) => ({
      subject: translate('Nuova richiesta: {client}', { client: nameOf(data.client) }),
      lines: [
        workLine(data),
        data.giver &&
          joinParts(
            translate('Te l’ha passata {name}, dello stesso studio', { name: data.giver.name }),
            data.giver.note && quoted(data.giver.note),
          ),
        translate('Puoi rispondere con una proposta, una domanda o un no.'),
      ],
      isPersonal: true,
      action: openRequest(data),
    }),
    'NEW_REQUEST',
  ),

  /** Reminds the artist of clients who have waited longer than promised. */
  'clients-waiting': template(({ requests }: { requests: (ToArtist & Work)[] }) => {
    const [first, ...others] = requests;
    return {
      subject: others.length
        ? translate('{n} clienti aspettano la tua risposta', { n: requests.length })
        : translate('{client} aspetta la tua risposta', { client: nameOf(first.client) }),
      lines: [
        ...requests.map((request) => joinParts(nameOf(request.client), workLine(request))),
        translate('La promessa al cliente è una risposta.'),
      ],
      isPersonal: true,
      action: others.length
        ? { label: translate('Apri le richieste'), path: '/artista/richieste' }
        : openRequest(first),
    };
  }, 'NEW_REQUEST'),

  'studio-request': template((data: Work & { studioId: string; studio: string }) => ({
    subject: translate('Nuova richiesta per {studio}', { studio: data.studio }),
    lines: [workLine(data), translate('Assegnala a chi può seguirla.')],
    isPersonal: true,
    action: openDesk(data),
  })),

  'studio-unassigned': template(
    (
      data: Work & {
        studioId: string;
        studio: string;
        /** Only given if an artist has declined the request: it isn't on the list of unassigned ones then. */
        deskRequestId?: string;
        returned?: boolean;
      },
    ) => ({
      subject: translate('{studio}: una richiesta aspetta da un giorno', { studio: data.studio }),
      lines: [
        workLine(data),
        data.returned
          ? translate('Ora non è di nessuno: assegnala a chi può seguirla.')
          : translate('Nessuno l’ha ancora presa: assegnala a chi può seguirla.'),
      ],
      isPersonal: true,
      action: openDesk(data),
    }),
  ),

  /** Sent to the desk when an artist declines a request that it had assigned. */
  'studio-declined': template(
    (data: AtDesk & { reason: DeclineReason | null; note: string | null; hasColleague: boolean }) => ({
      subject: translate('{studio}: {artist} ha declinato una richiesta', {
        studio: data.studio,
        artist: data.artist,
      }),
      lines: [
        workLine(data),
        data.note ?? declinedFor(data.reason),
        data.hasColleague
          ? translate('Assegnala a chi può seguirla.')
          : translate('Nel team nessun altro può prenderla: il cliente può cercare altri artisti.'),
      ],
      isPersonal: true,
      action: openDesk(data),
    }),
  ),

  /** Reminds the desk of assigned requests to which an artist hasn't responded in time. */
  'studio-unanswered': template((data: AtDesk & Overdue & { others?: (Work & Overdue)[] }) => {
    const { studio, artist, others = [] } = data;
    const requests = [data, ...others];
    return {
      subject: others.length
        ? translate('{studio}: {artist} non ha ancora risposto a {n} richieste', {
            studio,
            artist,
            n: requests.length,
          })
        : translate('{studio}: {artist} non ha ancora risposto a una richiesta', { studio, artist }),
      lines: [
        ...requests.map((each) => joinParts(workLine(each), each.since ? waitingDaysText(each.since) : '')),
        others.length
          ? translate('Se serve, assegnale a chi può seguirle.')
          : translate('Se serve, assegnala a chi può seguirla.'),
      ],
      isPersonal: true,
      action: others.length
        ? {
            label: translate('Apri le richieste'),
            path: `/studio/${data.studioId}/richieste?stato=assegnate`,
          }
        : openDesk(data),
    };
  }),

  /** A member without an artist page reads the request at the studio's desk. */
  'artist-assigned': template(
    (data: Work & { studioId: string; studio: string; requestId: string | null }) => ({
      subject: translate('{studio} ti ha assegnato una richiesta', { studio: data.studio }),
      lines: [workLine(data), translate('Ora tocca a te rispondere al cliente.')],
      isPersonal: true,
      action: data.requestId ? openRequest({ id: data.requestId }) : openDesk(data),
    }),
  ),

  /** Sent to the member who had the request before. */
  'request-moved': template(
    (
      data: Work & {
        studioId: string;
        studio: string;
        /** Null if the desk has closed the request. */
        colleague: string | null;
        requestId: string | null;
        /** The deposit that the client has paid the recipient, or may have paid. */
        heldCents?: number;
      },
    ) => ({
      subject: data.colleague
        ? translate('{studio} ha dato una tua richiesta a {colleague}', {
            studio: data.studio,
            colleague: data.colleague,
          })
        : translate('{studio} ha chiuso una tua richiesta', { studio: data.studio }),
      lines: [
        workLine(data),
        data.colleague && translate('Ora al cliente risponde {colleague}.', { colleague: data.colleague }),
        data.heldCents && settleThere(data.heldCents),
      ],
      isPersonal: true,
      action: data.requestId ? openRequest({ id: data.requestId }) : openDesk(data),
    }),
  ),

  /** Sent to an artist from whom a colleague has taken a request back. */
  'taken-back': template(
    ({ client, colleague }: { client: ShortClient; colleague: string }) => ({
      subject: translate('{artist} ha ripreso la richiesta di {client}', {
        artist: colleague,
        client: nameOf(client),
      }),
      lines: [translate('Ora al cliente risponde {colleague}.', { colleague })],
      action: { label: translate('Apri le richieste'), path: '/artista/richieste' },
    }),
    'CANCELLATION',
  ),

  question: template(
    (data: ToClient & { question: string }) => ({
      subject: translate('{artist} ha una domanda sul tuo progetto', { artist: senderOf(data) }),
      lines: [translateQuestion(data.question), answerThere(data.artist)],
      isPersonal: true,
      action: { ...openProject(data), label: translate('Rispondi alla domanda') },
    }),
    'INFO_REQUESTED',
  ),

  proposal: template(
    (
      data: ToClient & {
        priceCents: number | null;
        depositCents?: number;
        mayBePaid?: boolean;
        dates: Instant[];
        /** The city of each date, because artists travel. */
        cities?: (string | null)[];
        note: string | null;
      },
    ) => ({
      subject: translate('{artist} ti ha mandato una proposta', { artist: senderOf(data) }),
      lines: [
        translate('Stima totale: {price}', {
          price: data.priceCents === null ? translate('da concordare') : formatMoney(data.priceCents),
        }),
        ...(data.depositCents
          ? depositLines({ ...data, amountCents: data.depositCents, dueAt: null }, data.artist)
          : []),
        [
          data.dates.length === 1 ? translate('Data proposta') : translate('Date proposte'),
          ...data.dates.map((date, index) => joinParts(slotWhenText(date), data.cities?.[index])),
        ].join('\n'),
        data.note,
        answerThere(data.artist),
        // Clients show prices to friends, but the link in this email opens the whole conversation.
        dontForward(),
      ],
      action: { ...openProject(data), label: translate('Scegli una data') },
    }),
    'PROPOSAL_RECEIVED',
  ),

  'proposal-reminder': template(
    /** `lostDates` is the number of offered dates if none of them is free any more. */
    ({ lostDates, ...data }: ToClient & { lostDates?: number }) => ({
      subject: translate('La proposta di {artist} ti aspetta', { artist: data.artist }),
      lines: [
        lostDates
          ? lostDatesText(lostDates, data.artist)
          : translate('Una data proposta non è bloccata: va a chi la sceglie per primo.'),
      ],
      action: {
        ...openProject(data),
        label: lostDates ? translate('Chiedi nuove date') : translate('Scegli una data'),
      },
    }),
    'PROPOSAL_RECEIVED',
  ),

  message: template(
    (data: ToClient & { slug: string; text: string }) => ({
      subject: translate('{name} ti ha scritto', { name: senderOf(data) }),
      lines: [data.text, answerThere(data.artist)],
      isPersonal: true,
      action: openThread(data),
    }),
    'NEW_MESSAGE',
  ),

  'client-message': template(
    (data: ToArtist & { text: string }) => ({
      subject: translate('{name} ti ha scritto', { name: nameOf(data.client) }),
      lines: [data.text, answerThere(nameOf(data.client))],
      isPersonal: true,
      action: openClientThread(data),
    }),
    'CLIENT_REPLY',
  ),

  declined: template(
    (data: ToClient & WithMoney & { reason: DeclineReason | null; note: string | null }) => ({
      subject: translate('{artist} non può prendere il tuo progetto', { artist: senderOf(data) }),
      lines: [data.note ?? declinedFor(data.reason), ...moneyLines(data)],
      isPersonal: true,
      action: openMoney(data),
    }),
  ),

  'artist-gone': template((data: ToClient & { depositCents: number }) => ({
    subject: translate('{artist} non è più su Vellora', { artist: data.artist }),
    lines: accountDeleted(data),
    action: openProject(data),
  })),

  passed: template((data: ToClient & WithMoney & { colleague: string }) => ({
    subject: translate('{artist} ha passato il tuo progetto a {colleague}', {
      artist: data.artist,
      colleague: data.colleague,
    }),
    lines: [
      translate('Lavorano nello stesso studio: ora ti risponde {colleague}.', { colleague: data.colleague }),
      ...moneyLines(data),
    ],
    action: openMoney(data),
  })),

  reassigned: template((data: ToClient & WithMoney & { studio: string; colleague: string }) => ({
    subject: translate('{studio} ha dato il tuo progetto a {colleague}', {
      studio: data.studio,
      colleague: data.colleague,
    }),
    lines: [translate('Ora ti risponde {colleague}.', { colleague: data.colleague }), ...moneyLines(data)],
    action: openMoney(data),
  })),

  returned: template((data: ToClient & WithMoney & { studio: string }) => ({
    subject: translate('{studio} cerca un altro artista per il tuo progetto', { studio: data.studio }),
    lines: [
      translate('{artist} non può più seguirlo. Ti avvisiamo appena qualcuno risponde.', {
        artist: data.artist,
      }),
      ...moneyLines(data),
    ],
    action: openMoney(data),
  })),

  /** Sent to the other clients who asked for a flash design when one of them books it. */
  'flash-taken': template((data: ToClient & { title: string }) => ({
    subject: translate('Il flash che volevi non è più libero'),
    lines: [flashRequestLine({ title: data.title, holdUntil: null, taken: true }), answerThere(data.artist)],
    action: openProject(data),
  })),

  /** `others` are the artists who still have an open request for the same project. */
  booked: appointmentTemplate((data: AppointmentData & { isKept?: boolean; others?: string[] }) => {
    if (data.placeLost) return toBeMoved(data);
    return {
      subject: data.isKept
        ? keptText(data)
        : data.confirmed
          ? translate('Appuntamento confermato con {artist}', { artist: data.artist })
          : translate('{artist} ti ha segnato un appuntamento', { artist: data.artist }),
      lines: [
        ...changeLines(data),
        ...isOpenYet(data),
        translate('In allegato trovi il file per aggiungerlo al tuo calendario.'),
        askTheWay(data),
        ...ifYouCannotCome(data),
        data.others?.length &&
          translate(
            'Hai mandato il progetto anche a {artists}, e lì è ancora aperto. Se non ti serve più, puoi ritirarlo dalla pagina del progetto.',
            { artists: joinWithAnd(data.others) },
          ),
      ],
      action: openAppointment(data),
      event: calendarEvent(data),
    };
  }),

  'deposit-due': appointmentTemplate((data: DepositData & { isKept?: boolean }) => {
    const { lines, action } = howToPay(data);
    return {
      subject: translate('Caparra da versare per l’appuntamento con {artist}', { artist: data.artist }),
      lines: [data.isKept && `${keptText(data)}.`, ...lines],
      action,
    };
  }),

  'deposit-reminder': appointmentTemplate((data: DepositData) => ({
    subject: translate('Promemoria: la caparra per l’appuntamento con {artist}', { artist: data.artist }),
    // The artist may not have confirmed a payment yet, whichever way it was made.
    ...howToPay({ ...data, mayBePaid: true }),
  })),

  /**
   * Sent when an artist confirms a deposit that the client believes lost. The deposit confirms no
   * appointment, so no other email would mention it.
   */
  'deposit-received': template(
    (
      data: ToClient &
        Omit<HeldDeposit, 'isPaid'> & { isClosed: boolean; isBooked: boolean; isUsed?: boolean },
    ) => ({
      subject: joinParts(translate('Caparra ricevuta'), data.artist),
      lines:
        data.isBooked || data.isUsed
          ? [
              translate('Caparra versata: {amount}', { amount: formatMoney(data.amountCents) }),
              data.isBooked && translate('Il tuo appuntamento resta confermato.'),
            ]
          : heldDepositLines({ ...data, isPaid: true }, data.artist, data.isClosed),
      action: openProject(data),
    }),
  ),

  'deposit-dropped': template(
    (
      data: ToClient & {
        slug: string;
        amountCents: number;
        /** The deposit that is still to be paid for an upcoming date. */
        dueCents?: number;
        isClosed: boolean;
        isBooked: boolean;
      },
    ) => ({
      subject: translate('La tua caparra per {artist} non vale più', { artist: data.artist }),
      lines: [
        translate(
          '{artist} ha segnato che la caparra di {amount} non vale più: non è mai arrivata, ti è stata restituita o non ti spetta più. Per un’altra data può chiederne una nuova.',
          {
            artist: data.artist,
            amount: formatMoney(data.amountCents),
          },
        ),
        data.dueCents && awaitedDepositText(data.artist, { amountCents: data.dueCents }),
        data.isBooked && translate('Il tuo appuntamento resta confermato.'),
        data.isClosed
          ? translate('Se non ti risulta, rispondi a questa email: arriva a {artist}.', {
              artist: data.artist,
            })
          : translate('Se non ti risulta, scrivi a {artist}.', { artist: data.artist }),
      ],
      action: data.isClosed ? openProject(data) : openThread(data),
    }),
  ),

  moved: appointmentTemplate((data: AppointmentData) => {
    if (data.placeLost) return toBeMoved(data);
    return {
      subject: changeSubject(data),
      lines: [
        ...changeLines(data),
        askTheWay(data),
        ...isOpenYet(data),
        translate('In allegato trovi il file per aggiungerlo al tuo calendario.'),
        ...ifYouCannotCome(data),
      ],
      action: openAppointment(data),
      event: calendarEvent(data),
    };
  }),

  cancelled: appointmentTemplate(
    (
      data: ToWhomever & {
        artist: string;
        startsAt: Instant;
        path: string;
        reason?: 'ARTIST' | 'DEPOSIT_EXPIRED' | 'ACCOUNT_DELETED';
        /** The studio that now looks for another artist. */
        returnedTo?: string | null;
        isPaid?: boolean;
        /** The artist may keep the paid deposit, because the date was cancelled late. */
        mayBeLost?: boolean;
        /** The deposit that the client has paid, or was to pay. */
        depositCents?: number;
        /** The conversation in which to settle the deposit. */
        threadPath?: string | null;
        /** Whether replies to the email reach the artist, because there is no conversation. */
        byMail?: boolean;
        /** Absent in emails queued by older versions. */
        entry?: Pick<EventData, 'id' | 'endsAt' | 'place'>;
      },
    ) => ({
      subject:
        data.reason === 'DEPOSIT_EXPIRED'
          ? translate('Il tuo appuntamento con {artist} è stato annullato', { artist: data.artist })
          : translate('{artist} ha annullato il tuo appuntamento', { artist: data.artist }),
      lines: [
        ...(data.reason === 'ACCOUNT_DELETED' ? accountDeleted(data) : []),
        cancelledText(data.startsAt),
        translate('Se è ancora nel tuo calendario, toglilo.'),
        ...(data.reason === 'ACCOUNT_DELETED' ? [] : moneyOfCancelled(data)),
        data.returnedTo &&
          `${translate('{studio} cerca un altro artista per il tuo progetto', { studio: data.returnedTo })}.`,
        // Until the deposit is settled, the client should talk to this artist.
        !data.mayBeLost &&
          !data.returnedTo &&
          translate('Su Vellora puoi cercare un’altra data o un altro artista.'),
      ],
      action: data.threadPath
        ? openConversation(data.threadPath)
        : { label: translate('Apri Vellora'), path: data.path },
      event: data.entry && { ...calendarEvent({ ...data, ...data.entry }), isCancelled: true },
    }),
  ),

  'appointment-reminder': appointmentTemplate((data: AppointmentData) => {
    if (data.placeLost) return toBeMoved(data);
    return {
      subject: translate('Promemoria: il tuo appuntamento con {artist}', { artist: data.artist }),
      lines: [
        ...whenAndWhere({ ...data, place: data.place ?? translate('da concordare') }),
        ...isOpenYet(data),
        askTheWay(data),
        ...ifYouCannotCome(data),
      ],
      action: openAppointment(data),
      event: calendarEvent(data),
    };
  }, 'APPOINTMENT_REMINDER'),

  consent: appointmentTemplate((data: AppointmentData) => ({
    subject: translate('Il questionario per il tuo appuntamento con {artist}', { artist: data.artist }),
    lines: [
      ...changeLines(data),
      translate('Leggi e spunta ogni punto prima della seduta: le risposte restano sul tuo telefono.'),
      translate('In studio firmi il modulo su carta, con un documento.'),
    ],
    action: { label: translate('Apri il questionario'), path: data.path },
  })),

  'client-reply': template(
    (data: ToArtist & ClientReply) => ({
      ...replyContent(data),
      // The page of the request doesn't mention that the client wants another date.
      action: data.what === 'MOVE' ? openClientThread(data) : openRequest(data),
    }),
    'CLIENT_REPLY',
  ),

  /**
   * For an appointment without a conversation. Can't be switched off, because the artist gets no other
   * message about it.
   */
  'move-asked': template((data: ClientReply & OwnAppointment) => ({
    ...replyContent(data),
    action: openBooking(data),
  })),

  withdrawn: template(
    ({
      client,
      held,
    }: {
      client: ShortClient;
      /** The deposit that the artist may be holding. `byMail` is only set in emails queued by older versions. */
      held?: { amountCents: number; id: string; byMail?: boolean };
    }) =>
      held?.byMail
        ? clientGone({ ...held, client })
        : {
            subject: translate('Richiesta ritirata: {client}', { client: nameOf(client) }),
            lines: held
              ? [translate('Il cliente ha ritirato la richiesta.'), settleThere(held.amountCents)]
              : [translate('Il cliente ha ritirato la richiesta. Non devi fare niente.')],
            action: held
              ? openClientThread(held)
              : { label: translate('Apri le richieste'), path: '/artista/richieste' },
          },
    'CANCELLATION',
  ),

  'client-gone': template(clientGone),

  'deposit-expiring': template(
    /** `dueAt` is absent if the deadline has passed and only the artist can release the date. */
    (data: { id?: string; client: string; startsAt: Instant; dueAt?: Instant }) => ({
      subject: data.dueAt
        ? translate('Caparra in scadenza: {client}', { client: data.client })
        : joinParts(translate('Caparra non confermata in tempo'), data.client),
      lines: [
        translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
        data.dueAt
          ? translate('Da confermare entro: {when}, altrimenti la data torna libera', {
              when: slotWhenText(data.dueAt),
            })
          : translate('La data resta occupata finché non confermi o annulli l’appuntamento.'),
        translate('Se la caparra è arrivata, conferma l’appuntamento dal calendario.'),
      ],
      action: openCalendar(data.startsAt, data.id),
    }),
    'DEPOSIT_EXPIRING',
  ),

  'deposit-expired': template(
    (data: { client: string; startsAt: Instant; count: number }) => ({
      subject: translate('Data tornata libera: {client}', { client: data.client }),
      lines: [
        translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
        translate('Nessuno ha confermato la caparra. Se l’hai ricevuta, segna di nuovo l’appuntamento.'),
        data.count && whoFits(data.count),
      ],
      action: openCalendar(data.startsAt),
    }),
    'CANCELLATION',
  ),

  'walk-in-claim': template(
    (data: { name: string; email: string; startsAt: Instant; note: string | null }) => ({
      subject: translate('{name} vuole passare al tuo walk-in', { name: data.name }),
      lines: [
        translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
        data.note,
        translate('Rispondi a questa email per dire se va bene: arriva a {email}.', { email: data.email }),
      ],
      action: openCalendar(data.startsAt),
    }),
  ),

  'slot-claim': template(
    (data: { slotId: string; name: string; startsAt: Instant; note: string | null }) => ({
      subject: translate('{name} ha chiesto il tuo posto libero', { name: data.name }),
      lines: [
        translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
        data.note,
        translate('Nel calendario vedi chi lo vuole, con i contatti, e scegli a chi darlo.'),
      ],
      action: { label: translate('Apri il calendario'), path: `/artista/calendario?slot=${data.slotId}` },
    }),
    'NEW_REQUEST',
  ),

  'slot-offer': template(
    (data: {
      id: string;
      artist: string;
      startsAt: Instant;
      durationMin: number;
      city?: string | null;
      note: string | null;
      /** The recipient's entry on the artist's waiting list, which they may have forgotten. */
      waiting?: { id: string; since: Instant };
    }) => ({
      subject: translate('{artist} ha un posto libero per te', { artist: data.artist }),
      lines: [
        ...whenAndWhere({ startsAt: data.startsAt, place: data.city }),
        translate('Tempo a disposizione: {hours}', { hours: formatHours(data.durationMin / 60) }),
        data.note,
        translate('Se lo vuoi, chiedilo su Vellora: {artist} riceve i tuoi contatti e decide.', {
          artist: data.artist,
        }),
        data.waiting &&
          translate('Ti scriviamo perché {date} hai chiesto un posto nella lista d’attesa di {artist}.', {
            date: formatPrepositionDate('il', data.waiting.since, undefined, true),
            artist: data.artist,
          }),
      ],
      action: openPlace(data.id),
      ...(data.waiting && {
        endLabel: translate('Togliti dalla lista d’attesa'),
        targets: [data.waiting.id],
      }),
    }),
  ),

  /**
   * Sent to clients who asked for the open slot. The email address may be a stranger's, so the subject
   * contains no text that other users chose.
   */
  'slot-gone': template((data: { id: string; artist: string; startsAt: Instant; place?: string }) => ({
    subject: translate('Il posto che volevi non è più libero'),
    lines: [
      joinParts(data.artist, slotWhenText(data.startsAt)),
      data.place && translate('Dove: {place}', { place: data.place }),
      data.place && translate('{artist} quel giorno non ci sarà.', { artist: data.artist }),
    ],
    action: openPlace(data.id),
  })),

  'slot-match': template(
    (data: { startsAt: Instant; count: number }) => ({
      subject: translate('Si è liberato del tempo: {when}', { when: slotWhenText(data.startsAt) }),
      lines: [whoFits(data.count)],
      action: openCalendar(data.startsAt),
    }),
    'SLOT_MATCH',
  ),

  'books-limit': template(
    ({ limit }: { limit: number }) => ({
      subject: translate('Hai {n} richieste aperte', { n: limit }),
      lines: [
        translate('Hai raggiunto il limite di richieste che avevi scelto.'),
        translate('I books restano aperti: se non vuoi altre richieste, chiudili.'),
      ],
      action: { label: translate('Apri le impostazioni'), path: '/artista/impostazioni' },
    }),
    'BOOKS_LIMIT',
  ),

  'books-closed': template(
    (data: { reason: 'LIMIT' | 'FULL' }) => ({
      subject: translate('I tuoi books si sono chiusi'),
      lines: [
        data.reason === 'LIMIT'
          ? translate('Hai raggiunto il limite di richieste che avevi scelto.')
          : translate('Nel periodo che avevi scelto non hai più ore libere.'),
      ],
      action: { label: translate('Apri le impostazioni'), path: '/artista/impostazioni' },
    }),
    'BOOKS_LIMIT',
  ),
};

/** For a client who has deleted their account. Replies to this email reach the client. */
function clientGone(data: ToArtist & { amountCents: number }) {
  return {
    subject: accountClosed(data.client),
    lines: [answerAboutMoney(data.amountCents)],
    action: openRequest(data),
  };
}

function replyContent({ what, client, startsAt, text, dueCents }: ClientReply) {
  return {
    subject: replySubject(what, nameOf(client)),
    lines: [
      startsAt && translate('Quando: {when}', { when: slotWhenText(startsAt) }),
      dueCents &&
        translate('Conferma l’appuntamento quando ricevi la caparra: {amount}.', {
          amount: formatMoney(dueCents),
        }),
      text,
    ],
    isPersonal: !startsAt && !dueCents,
  };
}

function replySubject(what: ClientReply['what'], client: string): string {
  switch (what) {
    case 'ANSWER':
      return translate('{client} ha risposto alla tua domanda', { client });
    case 'DATE':
      return translate('{client} ha scelto una data', { client });
    case 'CHANGE':
      return translate('{client} chiede di cambiare la proposta', { client });
    case 'MOVE':
      return translate('{client} chiede di spostare l’appuntamento', { client });
  }
}
