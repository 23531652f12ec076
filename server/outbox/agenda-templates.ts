import type { DateKey, Instant } from '../../contract/shared.ts';
import { slotWhenText } from '../../src/app/domain/dates/date-texts.ts';
import { translate } from '../../src/app/domain/translate.ts';
import { openCalendar } from './request-templates.ts';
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
/** Opens the week view, which shows both sides of the conflict. */
const openAgenda = ({ studioId, day }: Pick<Clash, 'studioId' | 'day'>) => ({
  label: translate('Apri l’agenda'),
  path: `/studio/${studioId}/agenda?giorno=${day}&vista=settimana`,
});

type DeskBooking = Omit<Clash, 'artist'> & {
  readonly id: string;
  readonly client: string;
  readonly station: string | null;
  /** Whether the recipient can open the artist's calendar, which requires a finished profile. */
  readonly hasCalendar: boolean;
};

/** Emails about a studio's agenda. */
export const AGENDA_TEMPLATES = {
  /** Sent to the artist. Can't be switched off, because the artist gets no other message about the appointment. */
  'desk-booking': template((data: DeskBooking) => ({
    subject: translate('{artist} ti ha segnato un appuntamento', { artist: data.studio }),
    lines: [
      translate('Quando: {when}', { when: slotWhenText(data.startsAt) }),
      translate('Cliente: {client}', { client: data.client }),
      ...(data.station ? [translate('Postazione: {station}', { station: data.station })] : []),
    ],
    action: data.hasCalendar ? openCalendar(data.startsAt, data.id) : openAgenda(data),
  })),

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
