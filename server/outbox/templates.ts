import type { Instant } from '../../contract/shared.ts';
import type { StudioRole } from '../../contract/studios.ts';
import { formatDateRangeLong } from '../../src/app/domain/dates/date-ranges.ts';
import { formatPrepositionDate } from '../../src/app/domain/dates/date-texts.ts';
import { ROLE_LABELS } from '../../src/app/domain/studios/studio-options.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { AGENDA_TEMPLATES } from './agenda-templates.ts';
import { ALERT_TEMPLATE } from './alert-template.ts';
import { dontForward, openDesk, openStudio, REQUEST_TEMPLATES } from './request-templates.ts';
import { template } from './template.ts';

/** An alias, because interfaces aren't assignable to `Record<string, unknown>`, the type of stored data. */
type ComingGuest = {
  readonly studioId: string;
  readonly studio: string;
  readonly guest: string;
  readonly station: string | null;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  readonly zone: string;
  /** False if the guest hasn't accepted the stay. Emails that an older version queued lack it. */
  readonly accepted?: boolean;
};

/** Whether email clients would turn the name into a link, which the reader would take for ours. */
const readsAsLink = (name: string) => /[\p{L}\p{N}]\.\p{L}{2,}|:\/\//u.test(name);
const ADDRESS_OR_STOP = /[\w.+-]+@[\w-]+\.[\w.-]+|(?<=[\p{L}\p{N}])\.(?=\p{L}{2})/gu;
/**
 * Prevents email clients from turning text into links, by removing URLs and adding a space after full stops.
 * So texts with a missing space, or with "C.so Como", lose no words. Email addresses stay, because some
 * artists receive deposits through them.
 */
export const withoutLinks = (text: string) =>
  text.replace(/\S+/g, (word) =>
    word.includes('://') ? '…' : word.replace(ADDRESS_OR_STOP, (part) => (part === '.' ? '. ' : part)),
  );

type Invitation = {
  readonly token: string;
  readonly studio: string;
  readonly inviter: string;
  /** A recipient without an account is offered an artist's account. */
  readonly isArtist?: boolean;
  /** Whether the recipient can tattoo there. The studio then sees their clients' contact details. */
  readonly mayTattoo?: boolean;
  /** An earlier invitation, whose link no longer works, or the dates that a guest had accepted. */
  readonly replaces?: 'INVITATION' | 'DATES';
  /** The new role of a recipient who is already in the team. */
  readonly role?: StudioRole;
  /** The guest's dates. A single stay only in emails that an older version queued. */
  readonly stay: Stay | readonly Stay[] | null;
};

type Stay = { readonly startsAt: Instant; readonly endsAt: Instant; readonly zone: string };
type ChangedStay = {
  readonly studio: string;
  readonly before: Stay;
  readonly now: Stay | null;
  /** The guest hadn't accepted the stay, and may not even have an account. */
  readonly isInvited?: boolean;
};

const daysOf = ({ startsAt, endsAt, zone }: Stay) => formatDateRangeLong(startsAt, endsAt, zone);

type LeavingMember = {
  readonly studioId: string;
  readonly studio: string;
  readonly member: string;
  /** The guest stays that don't take place. */
  readonly stays: readonly Stay[];
  /** Whether open requests have to be assigned again. */
  readonly hasRequests: boolean;
};

type LeftTeam = {
  readonly studio: string;
  readonly appointments: number;
  /** The places of the artist's appointments from now on. */
  readonly places?: readonly string[];
  /** Number of appointments that have lost their place. */
  readonly toMove?: number;
};

type SentProject = {
  readonly token: string;
  readonly sentTo?: string;
  /** The project is at a studio's desk, and no artist has it yet. */
  readonly atDesk?: boolean;
};

/**
 * The settings that were removed when the owner of an email address took over the account, and the members
 * who are still in the team of the studio that the account founded.
 */
type ShutOut = {
  readonly calendars: boolean;
  readonly payment: boolean;
  /** The public email address for clients, if it isn't the account's own. */
  readonly contact: string | null;
  readonly team: readonly string[];
  readonly studioId: string | null;
};

const ifNotYou = () => translate('Se non sei stato tu, non fare niente e non inoltrare questa email.');

/** All emails. To add one, add an entry here and translate its texts. */
export const TEMPLATES = {
  reset: template(({ token }: { token: string }) => ({
    subject: translate('Scegli una nuova password'),
    lines: [
      translate('Hai chiesto di cambiare la password del tuo account Vellora.'),
      translate(
        'Il link vale un’ora. Se non l’hai chiesto tu, ignora questa email: la password resta com’è.',
      ),
      dontForward(),
    ],
    action: { label: translate('Scegli la password'), path: `/accedi/nuova-password?token=${token}` },
  })),

  'email-proof': template(({ token }: { token: string }) => ({
    subject: translate('Conferma il tuo indirizzo email'),
    lines: [
      translate('Con questo indirizzo è stato aperto un account Vellora.'),
      translate(
        'Se è il tuo, conferma: così nessun altro può farsi passare per te. Non c’è fretta, il link vale 7 giorni.',
      ),
      ifNotYou(),
    ],
    action: { label: translate('Conferma l’indirizzo'), path: `/accedi/conferma-email?token=${token}` },
  })),

  'strangers-out': template(({ calendars, payment, contact, team, studioId }: ShutOut) => ({
    subject: translate('Adesso nel tuo account entri solo tu'),
    lines: [
      translate(
        'Finora nessuno aveva confermato questo indirizzo, e l’account poteva averlo aperto anche qualcun altro. Controlla che tutto sia come lo vuoi tu.',
      ),
      calendars &&
        translate(
          'Google Calendar non è più collegato, e chi seguiva la tua agenda da un altro calendario non la vede più. Se eri tu, collegali di nuovo.',
        ),
      payment &&
        translate(
          'Il link e le istruzioni per la caparra non ci sono più, nemmeno nelle proposte già mandate. Scrivili di nuovo, e di’ come pagare a chi deve ancora farlo.',
        ),
      contact &&
        translate('Sulla tua pagina i clienti possono trovare {email}: se non è tuo, cambialo.', {
          email: contact,
        }),
      team.length &&
        translate(
          'Queste persone sono nel team del tuo studio e leggono i nomi e i contatti dei tuoi clienti: {people}. Se non conosci qualcuno, toglilo.',
          { people: team.join(', ') },
        ),
    ],
    action: studioId
      ? { label: translate('Apri il team'), path: `/studio/${studioId}/team` }
      : { label: translate('Apri le impostazioni'), path: '/artista/impostazioni' },
  })),

  'calendar-ended': template(({ since }: { since: Instant | null }) => ({
    subject: translate('Google Calendar non è più collegato'),
    lines: [
      since
        ? translate(
            'Google non ci fa più entrare nel tuo calendario: l’abbiamo letto l’ultima volta {date}.',
            {
              date: formatPrepositionDate('il', since, undefined, true),
            },
          )
        : translate('Google non ci fa più entrare nel tuo calendario.'),
      translate(
        'Da allora gli impegni che segni lì non bloccano gli slot e i nuovi appuntamenti non compaiono su Google. Collegalo di nuovo dalle impostazioni.',
      ),
    ],
    action: { label: translate('Apri le impostazioni'), path: '/artista/impostazioni/disponibilita' },
  })),

  'email-change': template(({ token, email }: { token: string; email: string }) => ({
    subject: translate('Conferma il tuo nuovo indirizzo email'),
    lines: [
      translate('Qualcuno ha chiesto di usare {email} per il suo account Vellora.', { email }),
      translate(
        'Se sei stato tu, apri il link e accedi con quell’account. Vale 24 ore: finché non confermi, resta valido l’indirizzo di prima.',
      ),
      ifNotYou(),
    ],
    action: { label: translate('Conferma l’indirizzo'), path: `/accedi/conferma-email?token=${token}` },
  })),

  'email-change-asked': template(({ email }: { email: string }) => ({
    subject: translate('Il tuo account sta per cambiare indirizzo email'),
    lines: [
      translate('Qualcuno ha chiesto di usare {email} per il tuo account Vellora.', { email }),
      translate(
        'Se sei stato tu, non devi fare niente. Se no, scegli subito una nuova password: così la richiesta non vale più.',
      ),
    ],
    action: { label: translate('Scegli una nuova password'), path: '/accedi/recupera' },
  })),

  'claim-approved': template(({ token, page }: { token: string; page: string }) => ({
    subject: translate('La pagina di {page} è tua', { page }),
    lines: [
      translate('Abbiamo controllato la tua richiesta: la pagina di {page} su Vellora ora è tua.', { page }),
      translate('Scegli una password per entrare e completare la pagina. Il link vale 7 giorni.'),
      dontForward(),
    ],
    action: { label: translate('Scegli la password'), path: `/accedi/nuova-password?token=${token}` },
  })),

  'claim-rejected': template(
    ({ slug, page, reason }: { slug: string | null; page: string; reason: string | null }) => ({
      subject: translate('La tua richiesta per la pagina di {page}', { page }),
      lines: [
        translate('Abbiamo controllato la tua richiesta, ma non possiamo darti la pagina di {page}.', {
          page,
        }),
        reason && translate('Il motivo: {reason}', { reason }),
      ],
      // A page that was taken down can't be opened.
      action: slug
        ? { label: translate('Apri la pagina'), path: `/artisti/${slug}` }
        : { label: translate('Apri Vellora'), path: '/per-artisti' },
    }),
  ),

  invitation: template(
    ({ token, studio, inviter, isArtist, mayTattoo, replaces, role, stay }: Invitation) => ({
      // The recipient may never have heard of us, so the subject contains no text that other users chose.
      subject: translate('Invito a entrare nel team di uno studio'),
      lines: [
        translate('{inviter} ti invita a lavorare con {studio} su Vellora.', {
          inviter: readsAsLink(inviter) ? translate('Qualcuno') : inviter,
          studio: readsAsLink(studio) ? translate('uno studio') : studio,
        }),
        replaces === 'INVITATION' && translate('Sostituisce l’invito di prima.'),
        replaces === 'DATES' && translate('Sono date nuove: finché non accetti, valgono quelle di prima.'),
        role && translate('Ruolo: {role}', { role: translate(ROLE_LABELS[role]) }),
        ...[stay ?? []].flat().map((each) => translate('Quando: {when}', { when: daysOf(each) })),
        (isArtist || mayTattoo) &&
          translate(
            'Accetta solo se conosci lo studio: chi lo dirige vede i contatti dei clienti che ci tatui.',
          ),
        translate('L’invito vale 14 giorni, per l’account con questo indirizzo email.'),
        dontForward(),
      ],
      action: {
        label: translate('Apri l’invito'),
        path: `/studio?invito=${token}${isArtist ? '&ruolo=artista' : ''}`,
      },
    }),
  ),

  'guest-arriving': template(({ studioId, studio, guest, station, accepted, ...stay }: ComingGuest) => ({
    subject:
      accepted === false
        ? translate('{studio}: {guest} deve ancora accettare', { studio, guest })
        : translate('{studio}: sta per arrivare un guest', { studio }),
    lines: [
      accepted === false
        ? translate('Quando: {when}', { when: daysOf(stay) })
        : translate('Arriva {guest}: {dates}.', { guest, dates: daysOf(stay) }),
      station && translate('La sua postazione: {station}.', { station }),
    ],
    action: { label: translate('Apri i guest'), path: `/studio/${studioId}/guest` },
  })),

  'stay-changed': template(({ studio, before, now, isInvited }: ChangedStay) =>
    isInvited
      ? {
          // Contains no text that other users chose, like the subject of the invitation.
          subject: translate('Il tuo guest spot è stato annullato'),
          lines: [
            translate('Dove: {place}', { place: readsAsLink(studio) ? translate('uno studio') : studio }),
            translate('Quando: {when}', { when: daysOf(before) }),
          ],
          action: { label: translate('Apri Vellora'), path: '/per-artisti' },
        }
      : {
          subject: now
            ? translate('{studio}: il tuo guest spot è stato accorciato', { studio })
            : translate('{studio}: il tuo guest spot è stato annullato', { studio }),
          lines: [
            translate('Prima: {dates}.', { dates: daysOf(before) }),
            now && translate('Adesso: {dates}.', { dates: daysOf(now) }),
            translate('I tuoi appuntamenti restano nel calendario: controlla dove lavorerai in quei giorni.'),
          ],
          action: { label: translate('Apri il calendario'), path: '/artista/calendario' },
        },
  ),

  /** Sent to everybody who works at the desk. */
  'member-left': template(({ studioId, studio, member, stays, hasRequests }: LeavingMember) => ({
    subject: translate('{studio}: {member} ha lasciato il team', { studio, member }),
    lines: [
      ...stays.map((stay) => translate('Non viene più: {dates}.', { dates: daysOf(stay) })),
      hasRequests && translate('Le sue richieste aperte sono di nuovo da assegnare.'),
    ],
    action: hasRequests ? openDesk({ studioId }) : openStudio({ studioId }),
  })),

  /** `before` is the role that the member last knew of. */
  'role-changed': template(
    ({
      studioId,
      studio,
      role,
    }: {
      studioId: string;
      studio: string;
      role: StudioRole;
      before: StudioRole;
    }) => ({
      subject: translate('{studio}: il tuo ruolo è cambiato', { studio }),
      lines: [translate('Ruolo: {role}', { role: translate(ROLE_LABELS[role]) })],
      action: openStudio({ studioId }),
    }),
  ),

  /** Sent to the member who was removed from the team. */
  'team-left': template(({ studio, appointments, places = [], toMove = 0 }: LeftTeam) => ({
    subject: translate('{studio}: non fai più parte del team', { studio }),
    lines: [
      appointments > toMove &&
        translate('I tuoi appuntamenti restano nel calendario: controlla dove lavorerai in quei giorni.'),
      ...places.map((place) => translate('Dove: {place}', { place })),
      toMove &&
        translate('Appuntamenti da spostare: {n}. Avvisiamo noi i clienti di cui abbiamo l’email.', {
          n: toMove,
        }),
    ],
    action: appointments
      ? { label: translate('Apri il calendario'), path: '/artista/calendario' }
      : { label: translate('Apri Vellora'), path: '/studio' },
  })),

  /** Requests can be withdrawn only once an artist has them. */
  'project-sent': template(({ token, sentTo, atDesk }: SentProject) => ({
    subject: translate('Il tuo progetto è partito'),
    lines: [
      sentTo && translate('Inviato a: {names}', { names: sentTo }),
      translate(
        'Domande, proposte e date degli artisti le trovi nel progetto. Ti scriviamo quando arriva qualcosa.',
      ),
      translate('Conserva questa email: il link apre il progetto anche senza account. Non darlo ad altri.'),
      atDesk
        ? translate('Non l’hai mandato tu? Ignora questa email.')
        : translate(
            'Non l’hai mandato tu? Ignora questa email, oppure apri il progetto e ritira le richieste.',
          ),
    ],
    action: { label: translate('Apri il progetto'), path: `/app/progetti/${token}` },
  })),

  alert: ALERT_TEMPLATE,
  ...REQUEST_TEMPLATES,
  ...AGENDA_TEMPLATES,
};

export type TemplateName = keyof typeof TEMPLATES;
export type TemplateData<Name extends TemplateName> = Parameters<(typeof TEMPLATES)[Name]['write']>[0];
