import type { DateKey, Instant } from '../../contract/shared.ts';
import { slotWhenText } from '../../src/app/domain/dates/date-texts.ts';
import { joinParts } from '../../src/app/domain/short-texts.ts';
import { translate } from '../../src/app/domain/translate.ts';
import {
  changeLines,
  openAgenda,
  openBooking,
  openStudio,
  type ChangedAppointment,
} from './request-templates.ts';
import { template } from './template.ts';

/** An appointment that a studio has saved despite a conflict. */
type Clash = {
  readonly studioId: string;
  readonly studio: string;
  readonly artist: string;
  readonly startsAt: Instant;
  /** The day on which the studio's agenda shows it. */
  readonly day: DateKey;
};

const whenAndWho = ({ artist, startsAt }: Clash) => [
  translate('Quando: {when}', { when: slotWhenText(startsAt) }),
  translate('Con: {artist}', { artist }),
];

type DeskBooking = Pick<Clash, 'studioId' | 'studio' | 'startsAt'> & {
  readonly id: string;
  readonly client: string;
  readonly station: string | null;
  /** Whether the artist still has to confirm the date. */
  readonly isPending?: boolean;
  readonly hasCalendar: boolean;
};

/** A client who left no email address, and the appointment that has changed. */
type ClientToTell = ChangedAppointment & { readonly client: string; readonly phone: string | null };

/** Emails about a studio's agenda. */
export const AGENDA_TEMPLATES = {
  /** Sent to the artist. Can't be switched off, because the artist gets no other message about the appointment. */
  'desk-booking': template((data: DeskBooking) => ({
    subject: translate('{artist} ti ha segnato un appuntamento', { artist: data.studio }),
    lines: [
      translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
      translate('Cliente: {client}', { client: data.client }),
      data.station && translate('Postazione: {station}', { station: data.station }),
      data.isPending && joinParts(translate('Da confermare'), translate('Aspetta la tua risposta.')),
    ],
    action: openBooking(data),
  })),

  /** Sent to the desk that booked the appointments, because the artist may not know how to reach the clients. */
  'clients-to-tell': template(
    (
      data: Pick<Clash, 'studioId' | 'studio' | 'artist'> & {
        /** Null if the studio's agenda no longer shows the appointments. */
        day: DateKey | null;
        isCancelled: boolean;
        clients: ClientToTell[];
      },
    ) => ({
      subject: translate('{studio}: clienti da avvisare', { studio: data.studio }),
      lines: [
        ...data.clients.map(({ client, phone, ...appointment }) =>
          [
            joinParts(client, phone),
            ...changeLines({ ...appointment, artist: data.artist }),
            data.isCancelled && translate('Disdetta'),
          ]
            .filter(Boolean)
            .join('\n'),
        ),
        translate('Con: {artist}', { artist: data.artist }),
        translate('Non abbiamo un’email a cui scrivere: avvisa tu.'),
      ],
      action: data.day ? openAgenda({ ...data, day: data.day }) : openStudio(data),
    }),
  ),

  'studio-conflict': template((data: Clash) => ({
    subject: translate('{studio}: un appuntamento in conflitto', { studio: data.studio }),
    lines: [
      ...whenAndWho(data),
      translate('È in agenda anche se a quell’ora c’è un altro impegno o nessuno lavora.'),
    ],
    action: openAgenda(data),
  })),

  'station-conflict': template((data: Clash & { station: string }) => ({
    subject: translate('{studio}: due appuntamenti su {station}', {
      studio: data.studio,
      station: data.station,
    }),
    lines: [...whenAndWho(data), translate('È in agenda anche se a quell’ora la postazione è già occupata.')],
    action: openAgenda(data),
  })),
};
