// One bundle for the pages that follow the wizard. It is loaded while the client answers the questions.
export { InviatoPage } from './sent/inviato.ts';
export { RisultatiPage } from './results/risultati.ts';
