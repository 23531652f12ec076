import { msg } from '../translate.ts';

export type BodyViewId = 'FRONT' | 'BACK' | 'LEFT' | 'RIGHT';

export type BodyViewKey = 'FRONTE' | 'RETRO' | 'LATO SX' | 'LATO DX';

/** Left, top, width and height in percent of the figure. */
export type HitBox = readonly [x: number, y: number, width: number, height: number];

/** A zone's name, its largest recommended size in centimetres, and a mark if it covers the whole region. */
export type ZoneTemplate = readonly [name: string, capCm: number, whole?: 'whole'];

export interface RegionTemplate {
  readonly id: string;
  readonly label: string;
  readonly hit: HitBox;
  readonly zones: readonly ZoneTemplate[];
}

export interface BodyViewDef {
  readonly key: BodyViewKey;
  readonly id: BodyViewId;
  readonly label: string;
  readonly hint: string;
}

export const BODY_VIEW_DEFS: readonly BodyViewDef[] = [
  { key: 'FRONTE', id: 'FRONT', label: 'Fronte', hint: msg('La tua sinistra resta a sinistra.') },
  {
    key: 'RETRO',
    id: 'BACK',
    label: 'Retro',
    hint: msg('Vista da dietro: la tua sinistra è a destra.'),
  },
  {
    key: 'LATO SX',
    id: 'LEFT',
    label: 'Lato sx',
    hint: msg('Profilo schematico. Sx e dx sono sempre i tuoi.'),
  },
  {
    key: 'LATO DX',
    id: 'RIGHT',
    label: 'Lato dx',
    hint: msg('Profilo schematico. Sx e dx sono sempre i tuoi.'),
  },
];

/**
 * "sx" and "dx" are always the client's own left and right. In the front view, the client's left is on the left of the
 * figure, as in a mirror. In the back view, it is on the right.
 */
export const REGION_TEMPLATES: Readonly<Record<BodyViewKey, readonly RegionTemplate[]>> = {
  FRONTE: [
    {
      id: 'testa',
      label: msg('Testa e viso'),
      hit: [39, 0, 22, 11],
      zones: [
        [msg('Testa intera'), 20, 'whole'],
        [msg('Fronte'), 12],
        [msg('Tempia sx'), 8],
        [msg('Tempia dx'), 8],
        [msg('Guancia sx'), 8],
        [msg('Guancia dx'), 8],
        [msg('Mandibola sx'), 10],
        [msg('Mandibola dx'), 10],
      ],
    },
    {
      id: 'collo',
      label: msg('Collo'),
      hit: [42, 11, 16, 4],
      zones: [
        [msg('Collo intero'), 16, 'whole'],
        [msg('Gola'), 12],
        [msg('Lato collo sx'), 10],
        [msg('Lato collo dx'), 10],
      ],
    },
    {
      id: 'petto',
      label: msg('Petto'),
      hit: [28, 15, 44, 12],
      zones: [
        [msg('Petto intero'), 34, 'whole'],
        [msg('Pettorale sx'), 20],
        [msg('Pettorale dx'), 20],
        [msg('Sterno'), 16],
        [msg('Sottoclavicola sx'), 14],
        [msg('Sottoclavicola dx'), 14],
      ],
    },
    {
      id: 'addome',
      label: msg('Addome'),
      hit: [31, 27, 38, 11],
      zones: [
        [msg('Addome intero'), 30, 'whole'],
        [msg('Addome alto'), 24],
        [msg('Addome basso'), 22],
        [msg('Costato sx'), 22],
        [msg('Costato dx'), 22],
        [msg('Ombelico'), 12],
      ],
    },
    {
      id: 'braccio-sx',
      label: msg('Braccio sinistro'),
      hit: [15, 13, 13, 38],
      zones: [
        [msg('Braccio sx intero'), 60, 'whole'],
        [msg('Spalla sx'), 22],
        [msg('Bicipite sx'), 20],
        [msg('Interno braccio sx'), 18],
        [msg('Gomito sx'), 10],
        [msg('Avambraccio sx'), 24],
        [msg('Interno avambraccio sx'), 20],
        [msg('Polso sx'), 8],
        [msg('Mano sx'), 10],
        [msg('Dita sx'), 5],
      ],
    },
    {
      id: 'braccio-dx',
      label: msg('Braccio destro'),
      hit: [72, 13, 13, 38],
      zones: [
        [msg('Braccio dx intero'), 60, 'whole'],
        [msg('Spalla dx'), 22],
        [msg('Bicipite dx'), 20],
        [msg('Interno braccio dx'), 18],
        [msg('Gomito dx'), 10],
        [msg('Avambraccio dx'), 24],
        [msg('Interno avambraccio dx'), 20],
        [msg('Polso dx'), 8],
        [msg('Mano dx'), 10],
        [msg('Dita dx'), 5],
      ],
    },
    {
      id: 'bacino',
      label: msg('Bacino'),
      hit: [32, 38, 36, 7],
      zones: [
        [msg('Bacino intero'), 26, 'whole'],
        [msg('Basso ventre'), 20],
        [msg('Inguine sx'), 14],
        [msg('Inguine dx'), 14],
        [msg('Anca sx'), 16],
        [msg('Anca dx'), 16],
      ],
    },
    {
      id: 'gamba-sx',
      label: msg('Gamba sinistra'),
      hit: [32, 45, 18, 41],
      zones: [
        [msg('Gamba sx intera'), 75, 'whole'],
        [msg('Coscia sx'), 40],
        [msg('Interno coscia sx'), 30],
        [msg('Ginocchio sx'), 14],
        [msg('Stinco sx'), 28],
        [msg('Polpaccio sx'), 28],
        [msg('Caviglia sx'), 12],
        [msg('Piede sx'), 14],
      ],
    },
    {
      id: 'gamba-dx',
      label: msg('Gamba destra'),
      hit: [50, 45, 18, 41],
      zones: [
        [msg('Gamba dx intera'), 75, 'whole'],
        [msg('Coscia dx'), 40],
        [msg('Interno coscia dx'), 30],
        [msg('Ginocchio dx'), 14],
        [msg('Stinco dx'), 28],
        [msg('Polpaccio dx'), 28],
        [msg('Caviglia dx'), 12],
        [msg('Piede dx'), 14],
      ],
    },
  ],
  RETRO: [
    {
      id: 'nuca',
      label: msg('Testa e nuca'),
      hit: [39, 0, 22, 11],
      zones: [
        [msg('Testa e nuca intera'), 20, 'whole'],
        [msg('Nuca'), 14],
        [msg('Retro testa'), 16],
        [msg('Dietro orecchio sx'), 6],
        [msg('Dietro orecchio dx'), 6],
      ],
    },
    {
      id: 'spalle',
      label: msg('Spalle'),
      hit: [28, 11, 44, 8.5],
      zones: [
        [msg('Spalle intere'), 44, 'whole'],
        [msg('Trapezio sx'), 18],
        [msg('Trapezio dx'), 18],
        [msg('Scapola sx'), 26],
        [msg('Scapola dx'), 26],
      ],
    },
    {
      id: 'schiena-alta',
      label: msg('Schiena alta'),
      hit: [30, 19.5, 40, 10],
      zones: [
        [msg('Schiena intera'), 60, 'whole'],
        [msg('Schiena alta'), 45],
        [msg('Colonna alta'), 30],
        [msg('Sotto scapola sx'), 20],
        [msg('Sotto scapola dx'), 20],
      ],
    },
    {
      id: 'schiena-bassa',
      label: msg('Schiena bassa'),
      hit: [31, 29.5, 38, 8.5],
      zones: [
        [msg('Schiena bassa'), 40],
        [msg('Colonna bassa'), 28],
        [msg('Lombare sx'), 22],
        [msg('Lombare dx'), 22],
      ],
    },
    {
      id: 'b-braccio-dx',
      label: msg('Retro braccio destro'),
      hit: [15, 13, 13, 38],
      zones: [
        [msg('Retro braccio dx intero'), 55, 'whole'],
        [msg('Tricipite dx'), 20],
        [msg('Retro gomito dx'), 10],
        [msg('Retro avambraccio dx'), 24],
      ],
    },
    {
      id: 'b-braccio-sx',
      label: msg('Retro braccio sinistro'),
      hit: [72, 13, 13, 38],
      zones: [
        [msg('Retro braccio sx intero'), 55, 'whole'],
        [msg('Tricipite sx'), 20],
        [msg('Retro gomito sx'), 10],
        [msg('Retro avambraccio sx'), 24],
      ],
    },
    {
      id: 'glutei',
      label: msg('Glutei'),
      hit: [32, 38, 36, 8],
      zones: [
        [msg('Glutei interi'), 36, 'whole'],
        [msg('Gluteo sx'), 26],
        [msg('Gluteo dx'), 26],
        [msg('Sacro'), 18],
      ],
    },
    {
      id: 'b-gamba-dx',
      label: msg('Retro gamba destra'),
      hit: [32, 46, 18, 40],
      zones: [
        [msg('Retro gamba dx intera'), 70, 'whole'],
        [msg('Retro coscia dx'), 34],
        [msg('Retro ginocchio dx'), 12],
        [msg('Polpaccio dx'), 28],
        [msg('Tendine dx'), 10],
      ],
    },
    {
      id: 'b-gamba-sx',
      label: msg('Retro gamba sinistra'),
      hit: [50, 46, 18, 40],
      zones: [
        [msg('Retro gamba sx intera'), 70, 'whole'],
        [msg('Retro coscia sx'), 34],
        [msg('Retro ginocchio sx'), 12],
        [msg('Polpaccio sx'), 28],
        [msg('Tendine sx'), 10],
      ],
    },
  ],
  'LATO SX': [
    {
      id: 'l-testa',
      label: msg('Lato testa sx'),
      hit: [34, 0, 26, 11],
      zones: [
        [msg('Lato testa sx intero'), 18, 'whole'],
        [msg('Tempia sx'), 8],
        [msg('Davanti orecchio sx'), 6],
        [msg('Dietro orecchio sx'), 6],
      ],
    },
    { id: 'l-collo', label: msg('Lato collo sx'), hit: [41, 11, 18, 4], zones: [[msg('Lato collo sx'), 10]] },
    {
      id: 'l-costato',
      label: msg('Costato sx'),
      hit: [41, 15, 25, 13],
      zones: [
        [msg('Costato sx intero'), 30, 'whole'],
        [msg('Costato sx'), 22],
        [msg('Sotto ascella sx'), 16],
      ],
    },
    {
      id: 'l-fianco',
      label: msg('Fianco e anca sx'),
      hit: [41, 28, 25, 15],
      zones: [
        [msg('Fianco sx'), 24],
        [msg('Anca sx'), 16],
      ],
    },
    {
      id: 'l-braccio',
      label: msg('Braccio sx di lato'),
      hit: [27, 14, 14, 29],
      zones: [
        [msg('Braccio sx di lato intero'), 55, 'whole'],
        [msg('Esterno braccio sx'), 20],
        [msg('Esterno avambraccio sx'), 24],
      ],
    },
    {
      id: 'l-mano',
      label: msg('Polso e mano sx'),
      hit: [27, 43, 13, 8],
      zones: [
        [msg('Polso sx'), 8],
        [msg('Mano sx'), 10],
      ],
    },
    {
      id: 'l-coscia',
      label: msg('Esterno coscia sx'),
      hit: [41, 43, 18, 20],
      zones: [
        [msg('Esterno gamba sx intera'), 65, 'whole'],
        [msg('Esterno coscia sx'), 38],
        [msg('Esterno ginocchio sx'), 12],
      ],
    },
    {
      id: 'l-polpaccio',
      label: msg('Polpaccio sx di lato'),
      hit: [40, 63, 17, 23],
      zones: [
        [msg('Lato polpaccio sx'), 26],
        [msg('Lato caviglia sx'), 12],
      ],
    },
  ],
  'LATO DX': [
    {
      id: 'l-testa',
      label: msg('Lato testa dx'),
      hit: [34, 0, 26, 11],
      zones: [
        [msg('Lato testa dx intero'), 18, 'whole'],
        [msg('Tempia dx'), 8],
        [msg('Davanti orecchio dx'), 6],
        [msg('Dietro orecchio dx'), 6],
      ],
    },
    { id: 'l-collo', label: msg('Lato collo dx'), hit: [41, 11, 18, 4], zones: [[msg('Lato collo dx'), 10]] },
    {
      id: 'l-costato',
      label: msg('Costato dx'),
      hit: [41, 15, 25, 13],
      zones: [
        [msg('Costato dx intero'), 30, 'whole'],
        [msg('Costato dx'), 22],
        [msg('Sotto ascella dx'), 16],
      ],
    },
    {
      id: 'l-fianco',
      label: msg('Fianco e anca dx'),
      hit: [41, 28, 25, 15],
      zones: [
        [msg('Fianco dx'), 24],
        [msg('Anca dx'), 16],
      ],
    },
    {
      id: 'l-braccio',
      label: msg('Braccio dx di lato'),
      hit: [27, 14, 14, 29],
      zones: [
        [msg('Braccio dx di lato intero'), 55, 'whole'],
        [msg('Esterno braccio dx'), 20],
        [msg('Esterno avambraccio dx'), 24],
      ],
    },
    {
      id: 'l-mano',
      label: msg('Polso e mano dx'),
      hit: [27, 43, 13, 8],
      zones: [
        [msg('Polso dx'), 8],
        [msg('Mano dx'), 10],
      ],
    },
    {
      id: 'l-coscia',
      label: msg('Esterno coscia dx'),
      hit: [41, 43, 18, 20],
      zones: [
        [msg('Esterno gamba dx intera'), 65, 'whole'],
        [msg('Esterno coscia dx'), 38],
        [msg('Esterno ginocchio dx'), 12],
      ],
    },
    {
      id: 'l-polpaccio',
      label: msg('Polpaccio dx di lato'),
      hit: [40, 63, 17, 23],
      zones: [
        [msg('Lato polpaccio dx'), 26],
        [msg('Lato caviglia dx'), 12],
      ],
    },
  ],
};
