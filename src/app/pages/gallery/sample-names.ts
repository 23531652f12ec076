/** Invented people and places for the samples. */
export const ARTIST = 'Selva Nera';
export const OTHER_ARTIST = 'Tito Brace';
export const STUDIO = 'Officina Corvo';
export const OTHER_STUDIO = 'Mano Ferma';
export const CLIENT = 'Giulia Conti';
export const CLIENT_FIRST_NAME = 'Giulia';
export const CONVENTION = 'Inchiostro sul Reno';
export const THIRD_ARTIST = 'Lupo Bianco';
export const FOURTH_ARTIST = 'Rame Vivo';
export const FULL_NAME_ARTIST = 'Ada Ferrante';
export const FOREIGN_ARTIST = 'Ingrid Solberg';
export const FOREIGN_PLACE = 'Bergen, Norvegia';
export const VENUE = 'Vecchia Darsena';
export const CLIENT_EMAIL = 'giulia.conti@example.org';
