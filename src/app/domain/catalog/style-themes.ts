export type ThemeId = 'medieval' | 'horror' | 'blackwork' | 'fineline' | 'traditional' | 'realistic';

export interface Theme {
  readonly id: ThemeId;
  readonly label: string;
  readonly font: string;
  readonly bg: string;
  readonly surface: string;
  readonly text: string;
  readonly muted: string;
  readonly accent: string;
  readonly note: string;
}

export const THEMES: readonly Theme[] = [
  {
    id: 'medieval',
    label: 'Medieval / Engraving',
    font: "'Pirata One', serif",
    bg: '#100E0C',
    surface: '#191510',
    text: '#EDE6D8',
    muted: '#9C9484',
    accent: '#C9A227',
    note: 'blackletter, oro spento, fondo caldo',
  },
  {
    id: 'horror',
    label: 'Horror',
    font: "'Metal Mania', cursive",
    bg: '#08080A',
    surface: '#141417',
    text: '#E8E4E4',
    muted: '#8A8A90',
    accent: '#B3121D',
    note: 'titoli graffiati, rosso sangue, nero pieno',
  },
  {
    id: 'blackwork',
    label: 'Blackwork / Ornamental',
    font: "'Archivo', sans-serif",
    bg: '#0B0A0D',
    surface: '#16151A',
    text: '#F2F0F5',
    muted: '#8E8A99',
    accent: '#F2F0F5',
    note: 'solo bianco e nero, massimo contrasto',
  },
  {
    id: 'fineline',
    label: 'Fineline',
    font: "'Cormorant Garamond', serif",
    bg: '#F4F1EC',
    surface: '#FFFFFF',
    text: '#1A1A1A',
    muted: '#6B6B6B',
    accent: '#1A1A1A',
    note: 'fondo chiaro, serif leggero, linee sottili',
  },
  {
    id: 'traditional',
    label: 'Traditional / Neo-trad',
    font: "'Alfa Slab One', serif",
    bg: '#14100E',
    surface: '#1E1815',
    text: '#F5EFE6',
    muted: '#A79C8E',
    accent: '#C9352B',
    note: 'slab pieno, rosso insegna, crema',
  },
  {
    id: 'realistic',
    label: 'Realistic',
    font: "'Archivo', sans-serif",
    bg: '#0E0E10',
    surface: '#17171A',
    text: '#EDEDF0',
    muted: '#8E8A99',
    accent: '#8E8A99',
    note: 'neutro, niente colore: contano le foto',
  },
];
