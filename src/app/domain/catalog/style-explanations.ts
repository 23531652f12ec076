import { msg } from '../translate.ts';

export interface StyleExplanation {
  readonly title: string;
  readonly short: string;
  readonly description: string;
}

/** By style slug. Styles that aren't listed need no explanation. */
export const STYLE_EXPLANATIONS: Readonly<Record<string, StyleExplanation>> = {
  blackwork: {
    title: 'Blackwork',
    short: msg('Nero pieno, aree scure'),
    description: msg(
      'Nero pieno, contrasti forti e grandi aree scure. Nessuna sfumatura: o è nero o è pelle.',
    ),
  },
  'black-and-grey': {
    title: 'Black & grey',
    short: msg('Grigi sfumati, niente colore'),
    description: msg(
      'Solo nero diluito: tutta la gamma dal grigio chiarissimo al nero. Morbido, senza contorni netti.',
    ),
  },
  dotwork: {
    title: 'Dotwork',
    short: msg('Ombre fatte di puntini'),
    description: msg(
      'Ombre costruite a puntini invece che a campiture. Da vicino si vedono i punti, da lontano sembra una sfumatura.',
    ),
  },
  fineline: {
    title: 'Fineline',
    short: msg('Linea sottile, nessun pieno'),
    description: msg('Linea sottilissima e costante, nessuna campitura. Disegni piccoli e leggeri.'),
  },
  traditional: {
    title: 'Traditional',
    short: msg('Contorno spesso, colori piatti'),
    description: msg('Contorno nero spesso, pochi colori piatti, soggetti classici: rose, pugnali, rondini.'),
  },
  'neo-traditional': {
    title: 'Neo-traditional',
    short: msg('Traditional più ricco'),
    description: msg(
      'Il traditional con più dettaglio e più profondità: contorni variabili, palette più ricca.',
    ),
  },
  realismo: {
    title: 'Realismo',
    short: msg('Come una fotografia'),
    description: msg('Riproduce una fotografia: nessun contorno, tutto costruito con luci e ombre.'),
  },
  illustrativo: {
    title: 'Illustrativo',
    short: msg('Disegnato, non fotografico'),
    description: msg(
      'Sta fra realismo e disegno: si vede la mano di chi lo ha disegnato, non la fotografia.',
    ),
  },
  ornamentale: {
    title: 'Ornamentale',
    short: msg('Motivi che seguono il corpo'),
    description: msg(
      'Motivi che seguono il corpo: merletti, pizzi, simmetrie. Decora la forma invece di rappresentare qualcosa.',
    ),
  },
  'trash-polka': {
    title: 'Trash polka',
    short: msg('Nero e rosso, collage'),
    description: msg(
      'Nero e rosso, collage di realismo e macchie, tagli e scritte. Volutamente disordinato.',
    ),
  },
  acquerello: {
    title: 'Acquerello',
    short: msg('Colore sfumato, senza contorni'),
    description: msg(
      'Colore sfumato senza contorni, come dipinto ad acqua: macchie, schizzi, bordi morbidi.',
    ),
  },
};
