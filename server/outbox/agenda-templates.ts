import type { DateKey, Instant } from '../../contract/shared.ts';
import { slotWhenText } from '../../src/app/domain/dates/date-texts.ts';
import { translate } from '../../src/app/domain/translate.ts';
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
const openAgenda = ({ studioId, day }: Clash) => ({
  label: translate('Apri l’agenda'),
  path: `/studio/${studioId}/agenda?giorno=${day}&vista=settimana`,
});

/** Emails to a studio about its agenda. */
export const AGENDA_TEMPLATES = {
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
