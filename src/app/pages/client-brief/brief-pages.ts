// From the first question to the artists who were asked: fetched together, since one follows the other.
export { InviatoPage } from './sent/inviato.ts';
export { RisultatiPage } from './results/risultati.ts';
export { BriefPage } from './wizard/brief.ts';
