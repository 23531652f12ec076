/** Drawings that are part of the site, which the sample artists show and sell. */

interface SamplePicture {
  readonly key: string;
  readonly alt: string;
  /**
   * Artists of any of these styles can show the drawing. The first style is stored with it, unless another one
   * is a main style of the artist.
   */
  readonly styles: readonly [string, ...string[]];
  readonly zone: string;
  readonly sizeCm: number;
  readonly hours: number;
}

const image = (
  key: string,
  alt: string,
  styles: SamplePicture['styles'],
  zone: string,
  sizeCm: number,
  hours: number,
): SamplePicture => ({ key, alt, styles, zone, sizeCm, hours });

export const PORTFOLIO: readonly SamplePicture[] = [
  image(
    'corpse-bride',
    'Sposa scheletro con rose',
    ['illustrativo', 'black-and-grey', 'gotico', 'ritratto'],
    'coscia-sx',
    28,
    9,
  ),
  image(
    'eye-rose-bw',
    'Rosa con un occhio al centro',
    ['blackwork', 'micro-realismo', 'realismo', 'sketch'],
    'avambraccio-dx',
    16,
    4,
  ),
  image(
    'hannya-bw',
    'Maschera hannya in bianco e nero',
    ['giapponese', 'blackwork', 'blackout'],
    'polpaccio-dx',
    22,
    6,
  ),
  image(
    'hannya-red',
    'Maschera hannya rossa fra le onde',
    ['giapponese', 'realismo-a-colori', 'trash-polka'],
    'schiena-alta',
    40,
    18,
  ),
  image(
    'kitsune',
    'Volpe con corda e fuochi fatui',
    ['giapponese', 'neo-traditional', 'realismo-a-colori', 'new-school'],
    'scapola-sx',
    20,
    6,
  ),
  image(
    'lettering-chest',
    'Scritta “Sempre” con rose',
    ['lettering', 'calligrafia', 'gotico', 'chicano'],
    'petto-intero',
    30,
    8,
  ),
  image(
    'mermaid-rose',
    'Sirena di profilo con una rosa',
    ['neo-traditional', 'illustrativo', 'acquerello', 'pastello'],
    'esterno-coscia-dx',
    26,
    7,
  ),
  image(
    'panther-arm',
    'Pantera che sale lungo il braccio',
    ['traditional', 'chicano', 'new-school'],
    'bicipite-dx',
    18,
    4,
  ),
  image(
    'panther-roses',
    'Pantera con rose',
    ['traditional', 'neo-traditional', 'chicano'],
    'stinco-sx',
    24,
    5,
  ),
  image(
    'shark-anchor',
    'Squalo attorno a un’ancora',
    ['traditional', 'new-school', 'trash-polka'],
    'polpaccio-sx',
    20,
    5,
  ),
  image(
    'sleeve-japanese-bw',
    'Manica con carpa e onde',
    ['giapponese', 'polinesiano', 'tribale', 'maori', 'biomeccanico'],
    'braccio-sx-intero',
    55,
    30,
  ),
  image(
    'sleeve-red-black',
    'Manica nera e rossa con serpente',
    ['trash-polka', 'blackout', 'tribale', 'biomeccanico'],
    'braccio-dx-intero',
    55,
    28,
  ),
  image(
    'tiger-hourglass',
    'Tigre sopra una clessidra',
    ['realismo', 'neo-traditional', 'black-and-grey', 'biomeccanico'],
    'coscia-dx',
    30,
    10,
  ),
  image(
    'flash-candle-fineline',
    'Candela accesa',
    ['fineline', 'minimal', 'single-line', 'handpoke'],
    'interno-avambraccio-sx',
    9,
    2,
  ),
  image(
    'flash-compass-ornamental',
    'Rosa dei venti',
    ['geometrico', 'ornamentale', 'mandala', 'glitch'],
    'sterno',
    14,
    4,
  ),
  image(
    'flash-crescent-moon-face-ornamental',
    'Luna con il volto',
    ['ornamentale', 'dotwork', 'astratto', 'mandala'],
    'scapola-dx',
    14,
    3,
  ),
  image(
    'flash-hand-with-eye-ornamental',
    'Mano con occhio',
    ['ornamentale', 'blackwork', 'handpoke', 'gotico'],
    'nuca',
    11,
    3,
  ),
  image(
    'flash-koi-dotwork',
    'Carpa a puntini',
    ['dotwork', 'giapponese', 'whipshading'],
    'costato-sx',
    20,
    6,
  ),
  image(
    'flash-lighthouse-fineline',
    'Faro sugli scogli',
    ['fineline', 'micro-realismo', 'sketch', 'acquerello'],
    'caviglia-dx',
    10,
    3,
  ),
  image(
    'flash-moth-dotwork',
    'Falena e fasi lunari',
    ['dotwork', 'blackwork', 'illustrativo', 'geometrico'],
    'sterno',
    16,
    4,
  ),
  image(
    'flash-mushroom-fineline',
    'Funghi nel prato',
    ['fineline', 'pastello', 'acquerello', 'handpoke'],
    'interno-braccio-dx',
    9,
    2,
  ),
  image(
    'flash-olive-branch-fineline',
    'Ramo d’ulivo',
    ['fineline', 'minimal', 'single-line', 'acquerello'],
    'sottoclavicola-sx',
    11,
    2,
  ),
  image(
    'flash-raven-blackwork',
    'Corvo sul ramo',
    ['blackwork', 'illustrativo', 'gotico', 'sketch'],
    'avambraccio-sx',
    17,
    4,
  ),
  image(
    'flash-skull-side-dotwork',
    'Teschio di profilo',
    ['dotwork', 'black-and-grey', 'realismo', 'whipshading'],
    'spalla-dx',
    15,
    4,
  ),
  image(
    'flash-sun-face-ornamental',
    'Sole con il volto',
    ['ornamentale', 'mandala', 'geometrico', 'astratto'],
    'spalla-sx',
    16,
    4,
  ),
  image(
    'flash-swallow-traditional',
    'Rondine in volo',
    ['traditional', 'numeri-e-date', 'calligrafia', 'lettering'],
    'mano-sx',
    8,
    1,
  ),
  image(
    'flash-thistle-fineline',
    'Cardo in fiore',
    ['fineline', 'micro-realismo', 'single-line', 'pastello'],
    'polso-dx',
    8,
    2,
  ),
  image(
    'flash-wolf-head-blackwork',
    'Testa di lupo',
    ['blackwork', 'whipshading', 'black-and-grey', 'ritratto'],
    'bicipite-sx',
    18,
    5,
  ),
];

interface SampleDesign {
  readonly key: string;
  readonly title: string;
  readonly style: string;
  readonly euros: number;
  readonly sizeCm: number;
  readonly status?: 'RESERVED' | 'SOLD';
}

const design = (
  key: string,
  title: string,
  style: string,
  euros: number,
  sizeCm: number,
  status?: SampleDesign['status'],
): SampleDesign => ({ key, title, style, euros, sizeCm, status });

export const DESIGNS: readonly SampleDesign[] = [
  design('candle-fineline', 'Finché brucia', 'fineline', 120, 8),
  design('compass-ornamental', 'Rosa dei venti', 'ornamentale', 260, 14),
  design('crescent-moon-face-ornamental', 'Luna che ascolta', 'ornamentale', 240, 13),
  design('crown-of-thorns-ornamental', 'Corona di spine', 'ornamentale', 280, 15, 'SOLD'),
  design('dagger-heart-traditional', 'Cuore e pugnale', 'traditional', 180, 12),
  design('hand-with-eye-ornamental', 'La mano vede', 'ornamentale', 220, 12),
  design('hourglass-dotwork', 'Sabbia rossa', 'dotwork', 250, 14),
  design('koi-dotwork', 'Carpa controcorrente', 'dotwork', 320, 18),
  design('lighthouse-fineline', 'Il faro di casa', 'fineline', 180, 11),
  design('moth-dotwork', 'Falena di luna piena', 'dotwork', 270, 15),
  design('mushroom-fineline', 'Dopo la pioggia', 'fineline', 130, 8),
  design('olive-branch-fineline', 'Ramo d’ulivo', 'fineline', 110, 9, 'RESERVED'),
  design('raven-blackwork', 'Corvo di novembre', 'blackwork', 240, 15),
  design('rose-traditional', 'Rosa piena', 'traditional', 160, 11),
  design('scorpion-blackwork', 'Scorpione', 'blackwork', 200, 12),
  design('ship-traditional', 'Tre alberi al tramonto', 'traditional', 300, 17),
  design('skull-side-dotwork', 'Profilo', 'dotwork', 230, 13, 'SOLD'),
  design('snake-dagger-blackwork', 'Serpe e lama', 'blackwork', 260, 17),
  design('spider-web-blackwork', 'Tela', 'blackwork', 220, 14, 'RESERVED'),
  design('sun-face-ornamental', 'Mezzogiorno', 'ornamentale', 250, 15),
  design('swallow-traditional', 'Rondine che torna', 'traditional', 120, 8),
  design('swift-and-ribbon-traditional', 'Rondone con nastro', 'traditional', 170, 12),
  design('thistle-fineline', 'Cardo', 'fineline', 120, 8),
  design('wolf-head-blackwork', 'Lupo senza branco', 'blackwork', 280, 18),
];
