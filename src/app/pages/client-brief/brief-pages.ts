// The artists for a brief and what follows once they were asked: fetched together while somebody answers its questions.
export { InviatoPage } from './sent/inviato.ts';
export { RisultatiPage } from './results/risultati.ts';
