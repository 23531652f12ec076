import type { Instant } from '../../contract/shared.ts';
import { formatDateRangeLong } from '../../src/app/domain/date-ranges.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { AGENDA_TEMPLATES } from './agenda-templates.ts';
import { ALERT_TEMPLATE } from './alert-template.ts';
import { EXCHANGE_TEMPLATES } from './exchange-templates.ts';
import { template } from './template.ts';

/** Not an interface: only an alias can be stored as plain data. */
type ComingGuest = {
  readonly studioId: string;
  readonly studio: string;
  readonly guest: string;
  readonly station: string | null;
  readonly startsAt: Instant;
  readonly endsAt: Instant;
  readonly zone: string;
};

type Invitation = {
  readonly token: string;
  readonly studio: string;
  readonly inviter: string;
  /** A guest comes for these days. */
  readonly stay: { readonly startsAt: Instant; readonly endsAt: Instant; readonly zone: string } | null;
};

/** Every mail. A new one is one more entry, and its texts in the catalogues. */
export const TEMPLATES = {
  reset: template(({ token }: { token: string }) => ({
    subject: translate('Scegli una nuova password'),
    lines: [
      translate('Hai chiesto di cambiare la password del tuo account Vellora.'),
      translate(
        'Il link vale un’ora. Se non l’hai chiesto tu, ignora questa email: la password resta com’è.',
      ),
    ],
    action: { label: translate('Scegli la password'), path: `/accedi/nuova-password?token=${token}` },
  })),

  'email-change': template(({ token, email }: { token: string; email: string }) => ({
    subject: translate('Conferma il tuo nuovo indirizzo email'),
    lines: [
      translate('Hai chiesto di usare {email} per il tuo account Vellora.', { email }),
      translate('Il link vale 24 ore. Finché non confermi, resta valido l’indirizzo di prima.'),
    ],
    action: { label: translate('Conferma l’indirizzo'), path: `/accedi/conferma-email?token=${token}` },
  })),

  'email-change-asked': template(({ email }: { email: string }) => ({
    subject: translate('Il tuo account sta per cambiare indirizzo email'),
    lines: [
      translate('Qualcuno ha chiesto di usare {email} per il tuo account Vellora.', { email }),
      translate(
        'Se sei stato tu, non devi fare niente. Se no, scegli subito una nuova password: annulla la richiesta.',
      ),
    ],
    action: { label: translate('Scegli una nuova password'), path: '/accedi/recupera' },
  })),

  'claim-approved': template(({ token, page }: { token: string; page: string }) => ({
    subject: translate('La pagina di {page} è tua', { page }),
    lines: [
      translate('Abbiamo controllato la tua richiesta: la pagina di {page} su Vellora ora è tua.', { page }),
      translate('Scegli una password per entrare e completarla. Il link vale 7 giorni.'),
    ],
    action: { label: translate('Scegli la password'), path: `/accedi/nuova-password?token=${token}` },
  })),

  'claim-rejected': template(
    ({ slug, page, reason }: { slug: string; page: string; reason: string | null }) => ({
      subject: translate('La tua richiesta per la pagina di {page}', { page }),
      lines: [
        translate('Abbiamo controllato la tua richiesta, ma non possiamo darti la pagina di {page}.', {
          page,
        }),
        ...(reason ? [translate('Il motivo: {reason}', { reason })] : []),
      ],
      action: { label: translate('Apri la pagina'), path: `/artisti/${slug}` },
    }),
  ),

  invitation: template(({ token, studio, inviter, stay }: Invitation) => ({
    // Its reader may never have heard of us: no subject with words that somebody else chose.
    subject: translate('Un invito nel team di uno studio'),
    lines: [
      translate('{inviter} ti invita a lavorare con {studio} su Vellora.', { inviter, studio }),
      ...(stay
        ? [translate('Quando: {when}', { when: formatDateRangeLong(stay.startsAt, stay.endsAt, stay.zone) })]
        : []),
      translate('L’invito vale 14 giorni, per l’account con questo indirizzo email.'),
    ],
    action: { label: translate('Apri l’invito'), path: `/studio?invito=${token}` },
  })),

  'guest-arriving': template(({ studioId, studio, guest, station, startsAt, endsAt, zone }: ComingGuest) => ({
    subject: translate('{studio}: sta per arrivare un guest', { studio }),
    lines: [
      translate('Arriva {guest}: {dates}.', { guest, dates: formatDateRangeLong(startsAt, endsAt, zone) }),
      ...(station ? [translate('La sua postazione: {station}.', { station })] : []),
    ],
    action: { label: translate('Apri i guest'), path: `/studio/${studioId}/guest` },
  })),

  'project-sent': template(({ token }: { token: string }) => ({
    subject: translate('Il tuo progetto è partito'),
    lines: [
      translate(
        'Domande, proposte e date degli artisti le trovi nel progetto. Ti scriviamo quando arriva qualcosa.',
      ),
      translate('Conserva questa email: il link apre il progetto anche senza account. Non darlo ad altri.'),
    ],
    action: { label: translate('Apri il progetto'), path: `/app/progetti/${token}` },
  })),

  alert: ALERT_TEMPLATE,
  ...EXCHANGE_TEMPLATES,
  ...AGENDA_TEMPLATES,
};

export type TemplateName = keyof typeof TEMPLATES;
export type TemplateData<Name extends TemplateName> = Parameters<(typeof TEMPLATES)[Name]['write']>[0];
