/** Photos of tattoos, for the portfolios of the sample artists. */
import { join } from 'node:path';

export interface SamplePhoto {
  readonly subject: string;
  readonly style: string;
  readonly alt: string;
  readonly zone: string;
  readonly sizeCm: number;
  readonly hours: number;
  readonly healed: boolean;
}

type Row = readonly [
  subject: string,
  alt: string,
  zone: string,
  sizeCm: number,
  hours: number,
  state?: 'HEALED',
];

const BY_STYLE: Readonly<Record<string, readonly Row[]>> = {
  fineline: [
    ['ulivo', 'Ramo d’ulivo a linea sottile', 'interno-avambraccio-sx', 14, 2],
    ['fiori', 'Mazzo di fiori di campo a linea sottile', 'costato-sx', 16, 3],
    ['rondini', 'Due rondini in volo, una verso l’altra', 'scapola-dx', 12, 2, 'HEALED'],
    ['carpa', 'Carpa a linea sottile, squama per squama', 'polpaccio-sx', 18, 4, 'HEALED'],
    ['mano', 'Mano di scheletro con una rosa, solo contorno', 'bicipite-dx', 15, 3],
  ],
  dotwork: [
    ['falena', 'Falena a puntini con le fasi lunari', 'sterno', 18, 5],
    ['ape', 'Ape vista dall’alto, a puntini', 'avambraccio-dx', 12, 3, 'HEALED'],
    ['montagna', 'Cima innevata e abeti in un cerchio', 'polpaccio-dx', 14, 4],
    ['geometria', 'Triangoli e cerchi con sfumature a puntini', 'scapola-sx', 16, 4, 'HEALED'],
  ],
  blackwork: [
    ['corvo', 'Corvo su un ramo, inciso in nero', 'avambraccio-sx', 18, 4],
    ['serpente', 'Serpente nero attorno a un pugnale', 'stinco-sx', 26, 6],
    ['pantera', 'Testa di pantera in nero pieno', 'coscia-dx', 22, 6],
    ['teschio', 'Teschio con le ombre tagliate nette', 'bicipite-sx', 14, 3],
    ['hannya', 'Maschera hannya in nero con rose', 'coscia-sx', 24, 7, 'HEALED'],
  ],
  'neo-traditional': [
    ['tigre', 'Tigre a colori caldi con le fauci aperte', 'coscia-dx', 24, 7],
    ['carpa', 'Carpa rossa e crema che scende', 'polpaccio-dx', 20, 5],
    ['hannya', 'Maschera hannya rossa con tre rose', 'coscia-sx', 26, 8],
    ['polpo', 'Polpo corallo con i tentacoli arricciati', 'spalla-dx', 22, 6],
    ['serpente', 'Serpente verde attorno a una rosa', 'avambraccio-dx', 18, 5],
  ],
  traditional: [
    ['pantera', 'Pantera nera con rosa rossa', 'bicipite-dx', 18, 4],
    ['veliero', 'Veliero davanti a un sole rosso', 'petto-intero', 24, 5],
    ['rondine', 'Rondine blu e rossa fra le stelle', 'mano-sx', 9, 1],
    ['cuore', 'Cuore rosso trafitto da un pugnale', 'avambraccio-sx', 12, 2],
    ['clessidra', 'Clessidra a colori pieni con due rose', 'stinco-sx', 18, 4],
  ],
  realismo: [
    ['occhio', 'Occhio in chiaroscuro con l’iride verde', 'avambraccio-dx', 14, 5],
    ['cervo-volante', 'Cervo volante verde metallico', 'spalla-sx', 15, 5],
    ['tigre', 'Ritratto di tigre a colori', 'coscia-sx', 28, 10],
    ['cuore', 'Cuore anatomico a colori', 'sterno', 16, 6],
  ],
  'black-and-grey': [
    ['lupo', 'Ritratto di lupo dalle sfumature morbide', 'spalla-sx', 20, 7],
    ['occhio', 'Occhio in grigio con le ciglia lunghe', 'avambraccio-sx', 13, 4, 'HEALED'],
    ['clessidra', 'Clessidra sfumata con due rose', 'polpaccio-dx', 20, 6],
    ['tigre', 'Tigre in grigio, pelo sfumato', 'scapola-dx', 24, 8, 'HEALED'],
  ],
  ornamentale: [
    ['mandala', 'Mandala rotondo con petali sfumati', 'schiena-alta', 22, 6],
    ['loto', 'Fiore di loto con gocce pendenti', 'sterno', 20, 5],
    ['mano', 'Mano decorata con un occhio nel palmo', 'coscia-dx', 18, 5],
    ['ape', 'Ape davanti a un mandala', 'scapola-sx', 16, 4],
  ],
  illustrativo: [
    ['veliero', 'Veliero inciso a tratto davanti al sole', 'polpaccio-dx', 16, 4, 'HEALED'],
    ['serpente', 'Serpente arrotolato, a tratteggio', 'avambraccio-sx', 16, 4],
    ['cuore', 'Cuore anatomico inciso a tratto fitto', 'costato-sx', 15, 4],
    ['polpo', 'Polpo come in una vecchia incisione', 'spalla-dx', 20, 6],
  ],
  acquerello: [
    ['rondine', 'Rondine fra macchie di blu e corallo', 'scapola-dx', 13, 3],
    ['carpa', 'Carpa con sbavature arancio e turchese', 'polpaccio-sx', 20, 5],
    ['faro', 'Faro con la luce gialla e le onde turchesi', 'avambraccio-dx', 14, 4],
    ['cuore', 'Cuore anatomico fra macchie rosa e blu', 'bicipite-sx', 13, 4, 'HEALED'],
  ],
  'trash-polka': [
    ['corvo', 'Corvo davanti a un sole rosso', 'avambraccio-dx', 20, 5],
    ['teschio', 'Teschio spezzato da pennellate rosse', 'coscia-dx', 26, 7],
    ['occhio', 'Occhio attraversato da una pennellata rossa', 'bicipite-dx', 16, 4],
    ['hannya', 'Maschera hannya tagliata e sporcata di rosso', 'polpaccio-sx', 22, 6],
  ],
};

export const PHOTOS: readonly SamplePhoto[] = Object.entries(BY_STYLE).flatMap(([style, rows]) =>
  rows.map(([subject, alt, zone, sizeCm, hours, state]) => ({
    subject,
    style,
    alt,
    zone,
    sizeCm,
    hours,
    healed: state === 'HEALED',
  })),
);

export const photoFile = ({ subject, style }: SamplePhoto): string =>
  join(import.meta.dirname, 'photos', `${subject}-${style}.webp`);
