/** Invented artists. We know of no tattoo artist with one of these names. */
import type { artistSettings } from '../database/schema/artists.ts';

export interface SampleArtist {
  readonly name: string;
  readonly city: string;
  readonly styles: readonly string[];
  readonly also: readonly string[];
  readonly bio: string;
  readonly lookingForText?: string;
  readonly studioName?: string;
  readonly settings: Partial<typeof artistSettings.$inferInsert>;
  /** Days until the books open again. */
  readonly reopensInDays?: number;
}

const artist = (
  name: string,
  city: string,
  [styles, also]: [main: readonly string[], also?: readonly string[]],
  bio: string,
  {
    settings = {},
    ...more
  }: Partial<Pick<SampleArtist, 'settings' | 'lookingForText' | 'studioName' | 'reopensInDays'>> = {},
): SampleArtist => ({ name, city, styles, also: also ?? [], bio, settings, ...more });

type Settings = SampleArtist['settings'];

const CLOSED: Settings = { booksOpen: false, booksClosedBy: 'ARTIST' };

/** Ways to pay a deposit. */
const TRANSFER: Settings = {
  paymentMethods: ['BANK_TRANSFER'],
  paymentNote: 'L’IBAN te lo scrivo in chat. Nella causale metti nome e data.',
};
const SATISPAY: Settings = {
  paymentMethods: ['SATISPAY', 'CASH'],
  paymentNote: 'Il numero per Satispay te lo mando in chat. In contanti, passa pure in studio.',
};
const PAYPAL: Settings = {
  paymentMethods: ['PAYPAL', 'REVOLUT'],
  paymentNote: 'Ti mando la richiesta di pagamento in chat.',
};
const online = (slug: string): Settings => ({
  paymentMethods: ['CARD'],
  paymentLink: `https://pay.example.org/${slug}`,
});

/** The studio of the first three artists. */
export const STUDIO_NAME = 'Tredici Aghi';

export const ARTISTS: readonly SampleArtist[] = [
  artist(
    'Irene Bortolan',
    'Milano',
    [
      ['fineline', 'minimal'],
      ['single-line', 'illustrativo'],
    ],
    'Linee sottili, rami, foglie e simboli piccoli. Lavoro con una persona alla volta e il disegno lo posiziono con te davanti allo specchio, finché non sta bene davvero.',
    {
      studioName: STUDIO_NAME,
      lookingForText: 'Rami e fiori fineline che seguono la clavicola o il costato.',
      settings: {
        depositCents: 10_000,
        cancellationHours: 48,
        respondsInDays: 2,
        priceMinCents: 12_000,
        priceMaxCents: 90_000,
        lookingFor: ['Fineline', 'Botanico', 'Costato'],
        notAccepting: ['Cover-up', 'Viso'],
        maxSizeCm: 30,
        acceptsCoverUp: false,
        paymentMethods: ['CARD', 'SATISPAY'],
        paymentNote: 'Scrivi il tuo nome nella causale.',
        paymentLink: 'https://pay.example.org/irene-bortolan',
        defaultBookingMin: 120,
        bufferMin: 30,
      },
    },
  ),
  artist(
    'Nadia Sorrenti',
    'Milano',
    [['blackwork', 'dotwork'], ['ornamentale']],
    'Nero pieno e puntini, da quindici anni. Mi piacciono gli animali notturni, le piante velenose e i progetti che crescono un pezzo alla volta.',
    {
      studioName: STUDIO_NAME,
      lookingForText: 'Falene, corvi e serpenti in blackwork, da 15 cm in su.',
      settings: {
        depositCents: 10_000,
        depositDueHours: 72,
        cancellationHours: 72,
        respondsInDays: 3,
        priceMinCents: 20_000,
        lookingFor: ['Pezzi grandi', 'Dotwork', 'Insetti'],
        notAccepting: ['Nomi'],
        minSizeCm: 8,
        maxPerDay: 2,
        paymentMethods: ['BANK_TRANSFER', 'CASH'],
        defaultBookingMin: 240,
        paymentNote: 'L’IBAN te lo scrivo in chat, i contanti li porti in studio.',
      },
    },
  ),
  artist(
    'Tommaso Ghelfi',
    'Milano',
    [['giapponese'], ['neo-traditional']],
    'Giapponese su pezzi grandi: schiene, maniche, cosce. Meglio un progetto seguito per un anno che dieci tatuaggi fatti di corsa.',
    {
      studioName: STUDIO_NAME,
      reopensInDays: 24,
      settings: {
        ...CLOSED,
        ...TRANSFER,
        depositCents: 20_000,
        cancellationHours: 72,
        respondsInDays: 7,
        priceMinCents: 50_000,
        minSizeCm: 20,
        lookingFor: ['Schiene', 'Sedute lunghe'],
        notAccepting: ['Mani', 'Lettering'],
        maxPerDay: 1,
      },
    },
  ),
  artist(
    'Elio Maccagni',
    'Milano',
    [['traditional'], ['neo-traditional']],
    'Contorno spesso, pochi colori, niente fronzoli. Se fra trent’anni si deve ancora leggere da lontano, sei nel posto giusto.',
    {
      settings: {
        priceMinCents: 10_000,
        respondsInDays: 1,
        flashWhenBooksClosed: true,
        paymentMethods: ['CASH'],
      },
    },
  ),
  artist(
    'Greta Vismarini',
    'Milano',
    [['realismo', 'ritratto'], ['black-and-grey']],
    'Ritratti e realismo in bianco e nero. Mi servono foto buone e un po’ di pazienza: il resto lo mettiamo a posto insieme.',
    {
      settings: {
        priceMinCents: 40_000,
        ...online('greta-vismarini'),
        depositCents: 15_000,
        minSizeCm: 12,
        notAccepting: ['Mani', 'Pezzi piccoli'],
      },
    },
  ),
  artist(
    'Samuele Ortensi',
    'Milano',
    [['lettering', 'calligrafia'], ['chicano']],
    'Lettere disegnate a mano, una per una. Portami la parola giusta: la forma la troviamo insieme.',
    { settings: { priceMinCents: 8000, lookingFor: ['Nomi', 'Lettering'], respondsInDays: 2 } },
  ),
  artist(
    'Chiara Dondoglio',
    'Milano',
    [['handpoke', 'minimal'], ['fineline']],
    'Tatuo senza macchina, un punto dopo l’altro. È lento, silenzioso e guarisce in fretta.',
    { settings: { priceMinCents: 9000, maxSizeCm: 14, respondsInDays: 4, lookingFor: ['Pezzi piccoli'] } },
  ),
  artist(
    'Ruben Casalotti',
    'Milano',
    [['trash-polka'], ['realismo', 'blackout']],
    'Rosso, nero e un bel po’ di rumore. Parto da una tua foto e la rompo finché non dice qualcosa.',
    { settings: { priceMinCents: 35_000, minSizeCm: 18, ...PAYPAL, depositCents: 10_000 } },
  ),
  artist(
    'Flavia Cerquoni',
    'Roma',
    [['illustrativo', 'acquerello'], ['sketch']],
    'Vengo dall’illustrazione per bambini e si vede: storie piccole, colori leggeri, animali con un carattere.',
    {
      lookingForText: 'Animali inventati, acquerello sulla spalla.',
      settings: { priceMinCents: 18_000, ...SATISPAY, depositCents: 5000 },
    },
  ),
  artist(
    'Damiano Pietrangoli',
    'Roma',
    [['black-and-grey', 'chicano'], ['lettering']],
    'Black & grey morbido, sfumature lunghe. Santi, madonne e macchine d’epoca: al Quadraro si cresce così.',
    { settings: { priceMinCents: 25_000, paymentMethods: ['CASH', 'SATISPAY'], respondsInDays: 5 } },
  ),
  artist(
    'Ludovica Sanseri',
    'Roma',
    [['fineline', 'micro-realismo'], ['minimal']],
    'Piccolo non vuol dire facile. Faccio dettagli minuscoli che restano leggibili, e ti dico di no quando non si può.',
    {
      settings: {
        priceMinCents: 15_000,
        maxSizeCm: 15,
        ...online('ludovica-sanseri'),
        depositCents: 5000,
        notAccepting: ['Dita', 'Cover-up'],
      },
    },
  ),
  artist(
    'Ettore Balducchi',
    'Roma',
    [['traditional', 'neo-traditional']],
    'Pantere, rose, velieri. Il muro del flash si rinnova ogni mese e il sabato si entra anche senza appuntamento.',
    { settings: { priceMinCents: 10_000, flashWhenBooksClosed: true, respondsInDays: 1 } },
  ),
  artist(
    'Miriam Ofelli',
    'Roma',
    [['ornamentale', 'mandala'], ['dotwork']],
    'Ornamenti che seguono il corpo: sterno, schiena, mani. Disegno direttamente sulla pelle, a mano libera.',
    {
      settings: {
        priceMinCents: 30_000,
        ...TRANSFER,
        depositCents: 10_000,
        lookingFor: ['Schiene ornamentali', 'Mano libera'],
      },
    },
  ),
  artist(
    'Jacopo Rondinara',
    'Roma',
    [['gotico', 'lettering'], ['blackwork']],
    'Gotico, capilettera, iscrizioni. Ho passato più tempo sui manoscritti che all’università.',
    { reopensInDays: 12, settings: { ...CLOSED, priceMinCents: 20_000, lookingFor: ['Medievale'] } },
  ),
  artist(
    'Alba Pautassone',
    'Torino',
    [['dotwork', 'geometrico'], ['mandala']],
    'Righello, compasso e tanta calma. Le simmetrie le provo sul corpo in movimento, non solo sulla carta.',
    { settings: { priceMinCents: 22_000, ...SATISPAY, depositCents: 8000, bufferMin: 30 } },
  ),
  artist(
    'Corrado Fenoglietto',
    'Torino',
    [['biomeccanico', 'realismo'], ['realismo-a-colori']],
    'Pistoni sotto la pelle, ossa di metallo, ingranaggi. Ex meccanico, ed è una cosa seria.',
    {
      settings: {
        priceMinCents: 45_000,
        minSizeCm: 20,
        maxPerDay: 1,
        lookingFor: ['Pezzi grandi', 'Sedute lunghe'],
      },
    },
  ),
  artist(
    'Serena Giribaldo',
    'Torino',
    [['sketch', 'illustrativo'], ['acquerello']],
    'Segni di matita che sembrano appena tracciati. Mi mandi tre parole e io ti rispondo con tre bozzetti.',
    { settings: { priceMinCents: 14_000, respondsInDays: 2 } },
  ),
  artist(
    'Michele Bertolazzo',
    'Torino',
    [['new-school'], ['neo-traditional']],
    'Cartoni animati degli anni novanta, colori saturi, facce buffe. Se non ti fa ridere lo rifaccio.',
    { settings: { ...CLOSED, priceMinCents: 16_000, flashWhenBooksClosed: true } },
  ),
  artist(
    'Agnese Zamboletti',
    'Bologna',
    [['blackwork', 'illustrativo'], ['whipshading']],
    'Incisioni, bestiari, erbari. Lavoro in uno studio privato sotto i portici: porta le tue storie, il caffè lo metto io.',
    {
      lookingForText: 'Bestie da bestiario medievale.',
      settings: {
        priceMinCents: 18_000,
        lookingFor: ['Medievale', 'Animali'],
        ...PAYPAL,
        depositCents: 5000,
      },
    },
  ),
  artist(
    'Dario Lambertucci',
    'Bologna',
    [['giapponese']],
    'Carpe, onde, peonie, vento. Studio le stampe antiche e le porto su spalle moderne.',
    {
      settings: {
        priceMinCents: 40_000,
        minSizeCm: 18,
        ...TRANSFER,
        depositCents: 15_000,
        cancellationHours: 72,
      },
    },
  ),
  artist(
    'Noemi Fantuzzoli',
    'Bologna',
    [['fineline', 'acquerello'], ['pastello']],
    'Fiori di campo e colori annacquati. Chi ha paura dell’ago qui trova musica bassa e pause quando vuole.',
    { settings: { priceMinCents: 12_000, ...SATISPAY, depositCents: 5000, respondsInDays: 2 } },
  ),
  artist(
    'Pietro Cavazzuti',
    'Bologna',
    [['polinesiano', 'maori'], ['tribale']],
    'Prima parliamo, poi disegno: ogni simbolo ha un peso e non si copia da internet.',
    {
      settings: { priceMinCents: 30_000, minSizeCm: 15, notAccepting: ['Pezzi piccoli'], respondsInDays: 6 },
    },
  ),
  artist(
    'Bianca Torrigelli',
    'Firenze',
    [['ornamentale', 'blackwork'], ['mandala']],
    'Ferro battuto, pizzi e cornici: rubo i motivi ai palazzi e li porto sulla schiena.',
    {
      settings: {
        priceMinCents: 28_000,
        ...TRANSFER,
        depositCents: 10_000,
        lookingFor: ['Schiene ornamentali'],
      },
    },
  ),
  artist(
    'Niccolò Baldastri',
    'Firenze',
    [['micro-realismo'], ['fineline', 'ritratto']],
    'Sculture, volti e cani di famiglia in pochi centimetri. Restauravo dipinti, la mano è rimasta quella.',
    { reopensInDays: 40, settings: { ...CLOSED, priceMinCents: 25_000, maxSizeCm: 16, respondsInDays: 5 } },
  ),
  artist(
    'Elettra Mancuselli',
    'Firenze',
    [['neo-traditional'], ['illustrativo']],
    'Donne, volpi e fiori con contorni puliti e colori caldi. Un disegno lo faccio una volta sola.',
    { settings: { priceMinCents: 20_000, ...PAYPAL, depositCents: 8000 } },
  ),
  artist(
    'Ciro Montefuschi',
    'Napoli',
    [['chicano', 'lettering'], ['black-and-grey']],
    'Lettere e santi, come si deve. Il nome di tua madre lo scrivo solo se mi racconti chi è.',
    {
      settings: { priceMinCents: 10_000, paymentMethods: ['CASH'], lookingFor: ['Nomi'], respondsInDays: 1 },
    },
  ),
  artist(
    'Assunta Del Gaiso',
    'Napoli',
    [['traditional'], ['lettering']],
    'Rondini, cuori, ex voto. Ho imparato da mio zio al porto e la prima àncora non si dimentica.',
    { settings: { priceMinCents: 8000, flashWhenBooksClosed: true } },
  ),
  artist(
    'Marika Espositelli',
    'Napoli',
    [['realismo-a-colori'], ['ritratto', 'realismo']],
    'Colore vero, luce vera. Due sedute, una foto da guarito e poi ne riparliamo.',
    {
      settings: {
        priceMinCents: 35_000,
        ...online('marika-espositelli'),
        depositCents: 10_000,
        minSizeCm: 14,
      },
    },
  ),
  artist(
    'Rosalia Cutricchio',
    'Palermo',
    [['traditional', 'illustrativo'], ['ornamentale']],
    'Carretti, teste di moro, santi e limoni. La Sicilia, ma senza cartolina.',
    {
      lookingForText: 'Illustrazioni siciliane per una serie che sto disegnando.',
      settings: { priceMinCents: 15_000 },
    },
  ),
  artist(
    'Gaspare Lo Verdello',
    'Palermo',
    [['blackwork', 'whipshading']],
    'Nero e basta. Disegno di notte, tatuo di pomeriggio.',
    { settings: { priceMinCents: 17_000, notAccepting: ['Colore'], respondsInDays: 3 } },
  ),
  artist(
    'Teresa Bavastrelli',
    'Genova',
    [['traditional'], ['sketch']],
    'Ancore, polpi e velieri visti dal molo. Il mare non lo copio dalle foto, lo guardo dalla finestra.',
    { settings: { priceMinCents: 12_000, lookingFor: ['Nautico'], ...SATISPAY, depositCents: 5000 } },
  ),
  artist(
    'Ivan Campodoni',
    'Genova',
    [['dotwork', 'mandala'], ['geometrico']],
    'Puntini e cerchi, con il metronomo acceso. Sedute lunghe, pause vere.',
    { settings: { priceMinCents: 24_000, maxPerDay: 1, lookingFor: ['Sedute lunghe', 'Mandala'] } },
  ),
  artist(
    'Nicla Lorusseto',
    'Bari',
    [['pastello', 'new-school'], ['acquerello']],
    'Colori da gelateria, funghi sorridenti e gatti astronauti. Non tutto deve essere profondo.',
    { settings: { priceMinCents: 13_000, respondsInDays: 2 } },
  ),
  artist(
    'Vito Amorosini',
    'Bari',
    [['black-and-grey', 'realismo'], ['ritratto']],
    'Sfumature lente e contrasti netti. Chi viene da fuori lo aspetto in stazione.',
    { settings: { priceMinCents: 30_000, ...TRANSFER, depositCents: 10_000, cancellationHours: 24 } },
  ),
  artist(
    'Marina Zorzanello',
    'Venezia',
    [['acquerello', 'sketch'], ['fineline']],
    'Acqua, nebbia e inchiostro. Le macchie le lascio decidere un po’ anche a loro.',
    { settings: { priceMinCents: 20_000, ...PAYPAL, depositCents: 5000 } },
  ),
  artist(
    'Enrico Bressanello',
    'Padova',
    [['astratto', 'glitch'], ['geometrico']],
    'Pixel fuori posto, linee che saltano, pelle come uno schermo rotto. Porta un’idea, non un’immagine.',
    { settings: { priceMinCents: 22_000, lookingFor: ['Mano libera'] } },
  ),
  artist(
    'Sofia Perbellon',
    'Verona',
    [['single-line', 'fineline'], ['minimal']],
    'Una linea sola, dall’inizio alla fine. Se la penna si stacca, ricomincio.',
    { settings: { priceMinCents: 9000, maxSizeCm: 20, respondsInDays: 1 } },
  ),
  artist(
    'Salvo Privitelli',
    'Catania',
    [['blackout', 'tribale'], ['polinesiano']],
    'Coperture e nero pieno. I tatuaggi di cui ti sei pentito sono il mio lavoro preferito.',
    { settings: { priceMinCents: 35_000, minSizeCm: 15, lookingFor: ['Cover-up', 'Pezzi grandi'] } },
  ),
  artist(
    'Ilenia Murreddu',
    'Cagliari',
    [['geometrico', 'ornamentale'], ['dotwork']],
    'Tappeti, filigrane e pavoncelle: i disegni delle nonne, spostati sulla pelle.',
    { settings: { priceMinCents: 18_000, ...SATISPAY, depositCents: 5000, respondsInDays: 3 } },
  ),
  artist(
    'Luka Cossuttin',
    'Trieste',
    [['handpoke', 'dotwork'], ['minimal']],
    'Aghi a mano e viaggi lunghi: metà dell’anno sono ospite da amici. Guarda le date, magari passo da te.',
    { settings: { priceMinCents: 10_000, maxSizeCm: 18 } },
  ),
];
