import type { DraftPatch } from '../../contract/projects.ts';
import type { Owner } from '../submissions/locked-submission.ts';
import {
  answers,
  asks,
  chooses,
  completes,
  confirms,
  daysPass,
  declines,
  givesUp,
  passesTo,
  proposes,
  wantsAnotherDate,
  writes,
  type Story,
} from './story.ts';

interface Cast {
  /** Account of the client who has projects in nearly every state. */
  readonly clientId: string;
  readonly artistOf: (name: string) => Owner;
  readonly slugOf: (name: string) => string;
  readonly designOf: (title: string) => string;
}

export const CLIENT = { name: 'Marta Olivieri', email: 'marta@example.org', phone: '+39 333 0000101' };

/** A client without an account, and the city where they live. */
const guest = (name: string, city = 'Milano') => ({
  entry: { origin: { city } },
  client: { name, email: `${name.split(' ')[0].toLowerCase()}.cliente@example.org` },
});

const OPEN: DraftPatch = { radiusKm: 50, timeWindow: 'WITHIN_3_MONTHS', prefDays: [5, 6] };

export function stories({ clientId, artistOf, slugOf, designOf }: Cast): Story[] {
  const [irene, nadia, tommaso] = ['Irene Bortolan', 'Nadia Sorrenti', 'Tommaso Ghelfi'].map(artistOf);
  const marta = { ownerId: clientId, client: CLIENT };
  return [
    {
      ...marta,
      brief: {
        ...OPEN,
        title: 'Ramo d’ulivo per la nonna',
        zoneSlugs: ['sottoclavicola-sx'],
        sizeCm: 12,
        styleSlugs: ['fineline', 'realismo'],
        moodSlugs: ['botanico'],
        budgetBand: 'B300_600',
        conceptText: 'Un ramo d’ulivo che segue la clavicola, con quattro olive: una per nipote.',
      },
      artists: [
        [
          artistOf('Chiara Dondoglio'),
          daysPass(3),
          asks('Hai una foto del ramo vero? Vorrei partire da quello.', 'MORE_REFERENCES'),
        ],
        [
          artistOf('Greta Vismarini'),
          daysPass(1),
          proposes(420, 3, { note: 'Lo farei un po’ più grande, così le foglie respirano.' }),
        ],
        [irene],
      ],
    },
    {
      ...marta,
      entry: { entryMode: 'DIRECT', targetArtistSlug: slugOf('Nadia Sorrenti') },
      brief: {
        title: 'Falena sullo sterno',
        zoneSlugs: ['sterno'],
        sizeCm: 15,
        timeWindow: 'WITHIN_1_MONTH',
        styleSlugs: ['blackwork'],
        moodSlugs: ['insetti', 'dark'],
        conceptText: 'Una falena simmetrica, ali aperte, con le fasi lunari sopra.',
      },
      artists: [
        [
          nadia,
          daysPass(4),
          asks('Hai cicatrici o altri tatuaggi lì vicino? Mandami una foto.', 'ZONE_PHOTO'),
          daysPass(1),
          answers('Nessuna cicatrice, ecco la foto.', '/img/flash-moth-dotwork.webp'),
          daysPass(1),
          proposes(580, 4, {
            inDays: 8,
            note: 'La tengo larga quindici centimetri, appena sotto le clavicole.',
          }),
          chooses,
        ],
      ],
    },
    {
      ...marta,
      entry: { entryMode: 'FLASH', sourceFlashId: designOf('Rondine che torna') },
      brief: { title: 'Rondine', zoneSlugs: ['polso-dx'], timeWindow: 'ASAP' },
      artists: [[artistOf('Elio Maccagni'), daysPass(2), proposes(120, 1, { dates: 3, inDays: 4 }), chooses]],
    },
    {
      ...marta,
      brief: {
        ...OPEN,
        title: 'Luna che ascolta',
        zoneSlugs: ['scapola-dx'],
        sizeCm: 14,
        styleSlugs: ['fineline', 'minimal'],
        budgetBand: 'B300_600',
      },
      artists: [
        [
          irene,
          daysPass(2),
          proposes(380, 3, { inDays: 6 }),
          chooses,
          confirms,
          writes('CLIENT', 'Ci vediamo presto, porto anche il disegno stampato.'),
          daysPass(45, { appointmentToo: true }),
          completes,
          writes('ARTIST', 'È venuta benissimo. Crema due volte al giorno e niente sole.'),
          daysPass(1),
        ],
      ],
    },
    {
      ...marta,
      brief: {
        ...OPEN,
        title: 'Carpa che risale',
        zoneSlugs: ['avambraccio-sx'],
        sizeCm: 22,
        styleSlugs: ['giapponese'],
        budgetBand: 'B600_1200',
        notes: 'Meglio se senza colore.',
      },
      artists: [
        [artistOf('Samuele Ortensi'), daysPass(6), declines('STYLE')],
        [artistOf('Ruben Casalotti'), daysPass(1), givesUp],
        [
          tommaso,
          daysPass(1),
          passesTo(nadia, 'Io ho l’agenda piena per mesi, e l’acqua lei la fa meglio di me.'),
        ],
      ],
    },
    {
      ...marta,
      brief: { title: 'Scritta piccola', zoneSlugs: ['caviglia-dx'], styleSlugs: ['calligrafia'], sizeCm: 6 },
      artists: [],
    },
    {
      ...guest('Giorgio Pellerani', 'Monza'),
      brief: {
        ...OPEN,
        zoneSlugs: ['costato-sx'],
        sizeCm: 20,
        styleSlugs: ['fineline'],
        moodSlugs: ['botanico'],
        budgetBand: 'B600_1200',
        conceptText: 'Un glicine che scende lungo il costato.',
      },
      artists: [[irene, daysPass(4)]],
    },
    {
      ...guest('Sara Vennari'),
      brief: {
        ...OPEN,
        zoneSlugs: ['interno-avambraccio-dx'],
        sizeCm: 7,
        styleSlugs: ['minimal'],
        budgetBand: 'UPTO_300',
        conceptText: 'Tre onde in una linea sola.',
      },
      artists: [[irene], [artistOf('Chiara Dondoglio')]],
    },
    {
      ...guest('Luisa Carmignoli', 'Pavia'),
      brief: {
        ...OPEN,
        zoneSlugs: ['scapola-sx'],
        sizeCm: 16,
        styleSlugs: ['single-line', 'blackwork'],
        budgetBand: 'B300_600',
        title: 'Profilo di gatto',
        conceptText: 'Il mio gatto seduto, visto di lato, con la coda che gira attorno.',
      },
      artists: [
        [irene, daysPass(2), proposes(350, 3, { dates: 3 }), daysPass(1), wantsAnotherDate],
        [nadia, daysPass(1), asks('Lo vuoi tutto nero o solo il contorno?', 'CLARIFY')],
      ],
    },
    {
      ...guest('Edoardo Mainetti', 'Como'),
      brief: {
        ...OPEN,
        zoneSlugs: ['polpaccio-sx'],
        sizeCm: 15,
        styleSlugs: ['fineline'],
        title: 'Faro di Capo Testa',
      },
      artists: [[irene, daysPass(5), proposes(400, 4, { inDays: 12 }), chooses, daysPass(1), confirms]],
    },
    {
      ...guest('Bruna Sicuranza'),
      brief: {
        ...OPEN,
        zoneSlugs: ['collo-intero'],
        sizeCm: 14,
        title: 'Una parola sola',
        styleSlugs: ['lettering', 'minimal'],
        budgetBand: 'UPTO_300',
      },
      artists: [[irene, daysPass(8), declines('OTHER', 'Sul collo non lavoro, ma trovi chi lo fa bene.')]],
    },
  ];
}
