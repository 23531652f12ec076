/**
 * The legal texts. They exist only in Italian and aren't translated. Each sentence describes what the system
 * really does, so update them whenever you change what is stored, shown or deleted.
 */
import { Environment } from '../../core/device/platform.ts';
import { msg } from '../../domain/translate.ts';

export type LegalDocId = 'privacy' | 'terms';

interface LegalSection {
  /** Anchor of the section. */
  readonly id?: string;
  readonly h: string;
  readonly p: readonly string[];
}

export interface LegalDoc {
  readonly id: LegalDocId;
  /** Italian text to be translated, like `title` and `description`. */
  readonly short: string;
  readonly title: string;
  readonly description: string;
  readonly path: string;
  readonly sections: readonly LegalSection[];
}

/** Date of the last change to either document. */
export const LEGAL_UPDATED = '2026-12-31';

/** Returns the section about the operator of the site, which comes first in both documents. */
export function operatorSection({ name, address, email } = Environment.operator): LegalSection[] {
  if (!name) return [];
  const reach = [address, email].filter(Boolean).join(', ');
  const contact = email ? ` Per domande, richieste sui tuoi dati e segnalazioni scrivi a ${email}.` : '';
  return [{ h: 'Chi gestisce Vellora', p: [`${[name, reach].filter(Boolean).join(', ')}.${contact}`] }];
}

export const LEGAL_DOCUMENTS: Readonly<Record<LegalDocId, LegalDoc>> = {
  privacy: {
    id: 'privacy',
    short: msg('Privacy'),
    title: msg('Privacy policy'),
    description: msg(
      'Quali dati raccoglie Vellora, chi li vede e come vengono trattate le immagini che carichi.',
    ),
    path: '/privacy',
    sections: [
      {
        h: 'Quali dati raccogliamo',
        p: [
          'Per scrivere un progetto non serve un account. Conserviamo quello che ci metti: l’idea, la zona del corpo, lo stile, la misura, il budget, il periodo, la città e le immagini di riferimento, poi le risposte e i messaggi tra te e i tatuatori. Per ritrovarlo serve la sua chiave, che resta sul tuo dispositivo e nell’email che ti mandiamo quando lo invii. Se lasci che il dispositivo trovi la tua città, la posizione ci arriva arrotondata a circa un chilometro e non la conserviamo.',
          'Se crei un account conserviamo nome, email e lingua, e la password solo in una forma da cui non si può risalire a quella vera. Se entri con Google riceviamo da Google il nome, l’indirizzo email e un codice che ti identifica, mai la password. Di ogni dispositivo da cui entri teniamo tipo di browser, indirizzo IP e ultimo utilizzo: li trovi nel tuo account, dove puoi disconnetterlo. Se sei un tatuatore e colleghi il tuo calendario Google, ne copiamo gli impegni finché non lo scolleghi, per sapere quando non sei libero.',
          'Quando invii un progetto ti chiediamo nome, email e, se vuoi, telefono: servono a farti avere le risposte. Conserviamo anche i contatti che lasci per una lista d’attesa, un posto libero o un avviso, e quelli che un tatuatore o uno studio scrive quando segna un tuo appuntamento. Se sei un tatuatore e ti pre-registri, i contatti e le risposte del questionario servono a ricontattarti per il lancio e a decidere cosa costruire; se rivendichi la tua pagina, email e Instagram servono a verificare che sia tua. Di ogni email che mandiamo resta scritto per tre mesi a chi è andata. Contro gli abusi contiamo quante richieste arrivano da un indirizzo IP e con un indirizzo email: i conteggi li cancelliamo dopo un giorno.',
          'Quello che lasci senza account non resta per sempre: cancelliamo le bozze dopo 180 giorni dall’ultima modifica, le richieste per un posto libero e gli inviti in uno studio 30 giorni dopo la loro scadenza, i posti in lista d’attesa e gli avvisi dopo due anni, le pre-registrazioni due anni dopo l’ultima modifica, le rivendicazioni di una pagina un anno dopo la decisione o, se nessuno ha deciso, dopo due anni.',
          'Se un tatuatore o uno studio ha segnato un tuo appuntamento, email e telefono li cancelliamo due anni dopo l’ultimo. I progetti che hai inviato restano ai tatuatori e agli studi che li hanno; quando non li ha più nessuno li cancelliamo, al più tardi dopo due anni.',
          'Trattiamo questi dati per darti il servizio che ci chiedi, cioè per eseguire il contratto con te. Le pre-registrazioni e le email con le novità si basano sul tuo consenso. I controlli contro gli abusi, le pagine di chi non è ancora iscritto e i contatti che un tatuatore o uno studio scrive per un appuntamento si basano sul legittimo interesse, nostro o loro.',
        ],
      },
      {
        h: 'Chi vede cosa',
        p: [
          'Il progetto e le sue immagini di riferimento li vedono i tatuatori a cui lo invii. Se lo invii a uno studio, li vede chi nello studio si occupa delle richieste. Se un tatuatore lo passa a un collega dello stesso studio, li vede anche il collega. Chi ha il link di un progetto inviato, che sta anche nelle nostre email, lo apre senza entrare nel tuo account: legge risposte e messaggi e può rispondere al posto tuo. Non darlo ad altri.',
          'Prima che tu accetti una proposta, il tatuatore legge solo il tuo nome e l’iniziale del cognome. Email e telefono li vede da quando scegli una data con lui, per organizzare l’appuntamento; se tiene l’agenda anche in un altro calendario, lì compaiono il tuo nome e il titolo del progetto. Se hai scritto a uno studio, chi gestisce le richieste vede i tuoi contatti mentre un tatuatore ci lavora, e li vede subito anche il tatuatore, se non ha una pagina su Vellora da cui risponderti; chi tiene l’agenda vede quelli di chi ha un appuntamento lì, con titolo, zona e stile del progetto. I contatti che lasci per una lista d’attesa o un posto libero, il tatuatore li vede subito.',
          'Le pagine dei tatuatori e degli studi sono pubbliche e si trovano anche con i motori di ricerca. Ci finisce solo quello che il tatuatore o lo studio ha scelto di pubblicare; sulle pagine di chi non è ancora iscritto, solo notizie già pubbliche.',
          'Le notifiche sul telefono passano dai server di Google o di Apple e si leggono anche a schermo bloccato. Dicono chi ti scrive, con prezzi e date, mai quello che vi scrivete.',
        ],
      },
      {
        h: 'Consenso informato',
        p: [
          'Il modulo del consenso informato lo compili e lo firmi con lo studio, che ne conserva l’originale. Vellora non conserva le tue risposte: tiene solo lo stato del modulo (da inviare, inviato o firmato), le date e l’indicazione se riguarda un minore.',
        ],
      },
      {
        h: 'Immagini che carichi',
        p: [
          'Ogni immagine che carichi viene convertita in un file nuovo. I dati nascosti nell’originale, come il modello del telefono, l’ora dello scatto e la posizione, non vengono conservati. Il nome del file lo leggi solo tu.',
        ],
      },
      {
        id: 'cookie',
        h: 'Cookie e sessione',
        p: [
          'Per farti restare nel tuo account usiamo solo cookie tecnici: due contengono le chiavi della sessione, gli altri non dicono niente di te. Durano al massimo 60 giorni dall’ultimo utilizzo e spariscono quando esci. Sul dispositivo restano anche la lingua, la città, le chiavi dei progetti scritti senza account, l’email che hai dato inviandoli, la tua pre-registrazione e quello che stai ancora compilando. Il link per scegliere una nuova password vale un’ora e funziona una volta sola.',
          'Non usiamo cookie di profilazione né pixel pubblicitari, e non vendiamo i tuoi dati.',
        ],
      },
      {
        h: 'I tuoi diritti',
        p: [
          'Dal tuo account puoi correggere i tuoi dati, scaricarli in un file, spegnere gli avvisi e cancellarti; se sei un tatuatore, come avere il file lo chiedi a chi gestisce Vellora. Quando ti cancelli eliminiamo l’account, le bozze, gli avvisi e i posti in lista d’attesa e, se sei un tatuatore, anche la pagina, i lavori e l’agenda: ai tuoi clienti resta, con il tuo nome, quello che hai scritto loro, e chi può averti versato una caparra può risponderti via email. I progetti già inviati restano ai tatuatori senza i tuoi contatti, con le tue foto solo se avete un appuntamento, anche passato, e il loro link non apre più niente; se hai un appuntamento in programma, i contatti restano al tatuatore finché non è passato.',
          'Se non hai un account, spegni gli avvisi dal link in fondo alle loro email. Per cancellare il resto crea un account con lo stesso indirizzo, confermalo con il link che ti mandiamo e poi eliminalo: va via tutto quello che avevi lasciato con quell’indirizzo, e anche dai progetti già inviati spariscono i tuoi contatti.',
          'Puoi anche opporti a un trattamento, chiedere di limitarlo e ritirare quando vuoi il consenso che hai dato: scrivi a chi gestisce Vellora. Se pensi che i tuoi dati siano trattati male, puoi fare reclamo al Garante per la protezione dei dati personali o all’autorità del paese in cui vivi.',
        ],
      },
    ],
  },
  terms: {
    id: 'terms',
    short: msg('Termini'),
    title: msg('Termini di servizio'),
    description: msg(
      'Le condizioni d’uso di Vellora per chi cerca un tatuaggio, per i tatuatori e per gli studi.',
    ),
    path: '/termini',
    sections: [
      {
        h: 'Cosa è Vellora',
        p: [
          'Vellora fa incontrare chi cerca un tatuaggio con tatuatori e studi: aiuta a descrivere il progetto, mostra chi è disponibile e porta le risposte. L’accordo sul tatuaggio, il lavoro e le sue conseguenze riguardano solo il cliente e il tatuatore: Vellora non ne è parte.',
        ],
      },
      {
        h: 'Costi e pagamenti',
        p: [
          'Per chi cerca un tatuaggio Vellora è gratis. Non prendiamo commissioni sui lavori e non vendiamo posizioni: nessuno può pagare per comparire più in alto.',
          'Prezzo e caparra li decidi con il tatuatore e li paghi a lui, nel modo che ti indica. I soldi non passano da Vellora, quindi anche rimborsi e ricevute si chiedono al tatuatore.',
        ],
      },
      {
        h: 'Contenuti degli artisti e degli studi',
        p: [
          'Tatuatori e studi rispondono di quello che pubblicano: lavori, prezzi, date e disponibilità. Devono avere il diritto di usare le immagini che caricano.',
          'Alcune pagine riguardano tatuatori che non sono ancora iscritti: le prepariamo da fonti pubbliche, senza foto, e lo diciamo sulla pagina. Chi è quel tatuatore può rivendicarla o chiederci di toglierla. Rimuoviamo i contenuti che violano i diritti di altri.',
        ],
      },
      {
        h: 'Età minima',
        p: [
          'Vellora è riservata a chi ha almeno 18 anni. Le regole sui tatuaggi ai minori cambiano da luogo a luogo: verificarle e rispettarle spetta al tatuatore.',
        ],
      },
      {
        h: 'Uso corretto',
        p: [
          'Non è permesso copiare in massa i contenuti, mandare richieste automatiche o usare i messaggi per fare pubblicità. Per proteggere il servizio limitiamo quante richieste si possono fare in poco tempo.',
        ],
      },
    ],
  },
};
