/** The pre-registration questionnaire for artists: its steps, their order and the texts. */
import type { PreRegAnswers } from '../../../contract/preregistrations.ts';
import {
  PREREGISTRATION_LIMITS,
  PREREGISTRATION_SURVEY,
  type PreregistrationQuestion,
  type PreregistrationQuestionId,
} from './preregistration.ts';
import { msg, translate } from './translate.ts';

type TextQuestionId = keyof typeof PREREGISTRATION_LIMITS;
export type PreRegQuestionId = PreregistrationQuestionId | TextQuestionId;
export type PreRegQuestionKind = 'one' | 'many' | 'text';

export interface PreRegStep {
  readonly key: string;
  /** Italian source text. */
  readonly title: string;
  readonly questions: readonly PreRegQuestionId[];
}

export const PREREG_STEPS: readonly PreRegStep[] = [
  {
    key: 'lavoro',
    title: msg('Il tuo lavoro'),
    questions: ['workMode', 'teamSize', 'experience', 'books'],
  },
  {
    key: 'richieste',
    title: msg('Richieste e agenda'),
    questions: ['channels', 'weeklyRequests', 'adminHours', 'calendar', 'deposit'],
  },
  {
    key: 'serve',
    title: msg('Cosa ti servirebbe'),
    questions: ['problems', 'features', 'device', 'missing'],
  },
  { key: 'ultime', title: msg('Ultime cose'), questions: ['pricing', 'budget', 'involvement', 'notes'] },
];

export const PREREG_QUESTION_IDS = PREREG_STEPS.flatMap(({ questions }) => questions);

interface QuestionTexts {
  readonly label: string;
  readonly hint?: string;
  readonly placeholder?: string;
  readonly options?: Readonly<Record<string, string>>;
}

const PREREG_TEXTS: Readonly<Record<PreRegQuestionId, QuestionTexts>> = {
  workMode: {
    label: msg('Come lavori?'),
    options: {
      OWNER: msg('Ho uno studio'),
      RESIDENT: msg('Lavoro in uno studio'),
      GUEST: msg('Giro in guest spot'),
      PRIVATE: msg('Studio privato, su appuntamento'),
    },
  },
  teamSize: {
    label: msg('Quanti tatuatori siete in studio?'),
    options: { SOLO: msg('Solo io'), T2_3: msg('2–3'), T4_6: msg('4–6'), T7_PLUS: msg('7 o più') },
  },
  experience: {
    label: msg('Da quanti anni tatui?'),
    options: {
      Y0_2: msg('Meno di 2'),
      Y2_5: msg('2–5'),
      Y5_10: msg('5–10'),
      Y10_PLUS: msg('Più di 10'),
    },
  },
  books: {
    label: msg('I tuoi books, adesso'),
    options: {
      OPEN: msg('Aperti'),
      SOME_DATES: msg('Aperti solo per alcune date'),
      WAITLIST: msg('Chiusi, con lista d’attesa'),
      CLOSED: msg('Chiusi'),
    },
  },
  channels: {
    label: msg('Da dove ti arrivano le richieste?'),
    hint: msg('Anche più di una'),
    options: {
      INSTAGRAM: msg('DM di Instagram'),
      WHATSAPP: msg('WhatsApp'),
      EMAIL: msg('Email'),
      PHONE: msg('Telefono'),
      IN_STUDIO: msg('Di persona in studio'),
      WEBSITE: msg('Sito o modulo online'),
      WORD_OF_MOUTH: msg('Passaparola'),
      OTHER_APPS: msg('Altre app o piattaforme'),
    },
  },
  weeklyRequests: {
    label: msg('Quante richieste ricevi in una settimana?'),
    options: {
      R0_5: msg('Meno di 5'),
      R5_15: msg('5–15'),
      R15_30: msg('15–30'),
      R30_PLUS: msg('Più di 30'),
    },
  },
  adminHours: {
    label: msg('Quante ore a settimana passi tra messaggi, preventivi e agenda?'),
    options: {
      H0_2: msg('Meno di 2'),
      H2_5: msg('2–5'),
      H5_10: msg('5–10'),
      H10_PLUS: msg('Più di 10'),
    },
  },
  calendar: {
    label: msg('Come tieni l’agenda?'),
    hint: msg('Anche più di una'),
    options: {
      PAPER: msg('Agenda di carta'),
      GOOGLE_APPLE: msg('Google o Apple Calendar'),
      SOFTWARE: msg('Un gestionale'),
      NOTES: msg('Note o fogli di calcolo'),
      RECEPTION: msg('Ci pensa la reception'),
    },
  },
  deposit: {
    label: msg('Come prendi la caparra?'),
    hint: msg('Anche più di una'),
    options: {
      NONE: msg('Non la chiedo'),
      CASH: msg('Contanti in studio'),
      BANK: msg('Bonifico'),
      PAYPAL: msg('PayPal'),
      SATISPAY: msg('Satispay'),
      CARD: msg('Carta, POS o link di pagamento'),
    },
  },
  problems: {
    label: msg('Cosa ti fa perdere più tempo o soldi?'),
    hint: msg('Fino a 3'),
    options: {
      VAGUE_REQUESTS: msg('Richieste vaghe o incomplete'),
      DM_CHASING: msg('Rincorrere i clienti nei DM'),
      NO_SHOW: msg('Clienti che non si presentano'),
      LAST_MINUTE: msg('Disdette all’ultimo momento'),
      GHOST_QUOTES: msg('Preventivi a chi poi sparisce'),
      CALENDAR_MESS: msg('Tenere in ordine l’agenda'),
      NEW_CLIENTS: msg('Trovare clienti nuovi nel mio stile'),
      GUEST_ORGANISING: msg('Organizzare guest spot e convention'),
      PAPERWORK: msg('Consensi e moduli su carta'),
    },
  },
  features: {
    label: msg('Cosa useresti per primo?'),
    hint: msg('Fino a 3'),
    options: {
      REQUESTS: msg('Richieste complete (zona, misura, reference, budget) al posto dei DM'),
      DISCOVERY: msg('Farmi trovare da clienti nuovi, per stile e zona'),
      CALENDAR: msg('Agenda online sincronizzata con Google Calendar'),
      REMINDERS: msg('Promemoria automatici ai clienti contro i no-show'),
      WAITLIST: msg('Lista d’attesa che riempie le disdette'),
      DEPOSITS: msg('Caparra pagata online quando il cliente prenota'),
      FLASH: msg('Flash prenotabili con un tocco'),
      GUEST: msg('Guest spot e convention annunciati a chi è in zona'),
      WALKIN: msg('Dire quando ho posto per un walk-in'),
      STUDIO: msg('Gestione dello studio: team, postazioni, guest'),
      CONSENTS: msg('Consensi informati digitali'),
      PORTFOLIO: msg('Una vetrina con i miei lavori al posto del link in bio'),
    },
  },
  device: {
    label: msg('Dove la useresti di più?'),
    options: {
      PHONE: msg('Telefono'),
      COMPUTER: msg('Computer'),
      TABLET: msg('Tablet in studio'),
      ALL: msg('Un po’ ovunque'),
    },
  },
  missing: {
    label: msg('C’è qualcosa che ti serve e che nessuna app ti dà?'),
    placeholder: msg('Scrivilo come lo diresti a un collega'),
  },
  pricing: {
    label: msg('Come preferiresti pagarla?'),
    options: {
      SUBSCRIPTION: msg('Abbonamento mensile fisso'),
      COMMISSION: msg('Una piccola commissione, solo sui clienti che ti porta'),
      FREEMIUM: msg('Gratis l’essenziale, a pagamento il resto'),
      UNSURE: msg('Non saprei'),
    },
  },
  budget: {
    label: msg('Quanto spenderesti al mese, se ti fa risparmiare tempo e porta clienti?'),
    options: {
      FREE: msg('Niente, deve essere gratis'),
      UP_TO_10: msg('Fino a 10 €'),
      E10_25: msg('10–25 €'),
      E25_50: msg('25–50 €'),
      OVER_50: msg('Più di 50 €'),
    },
  },
  involvement: {
    label: msg('Vuoi costruirla con noi?'),
    hint: msg('Facoltativo'),
    options: {
      BETA: msg('Voglio provarla in anteprima'),
      CALL: msg('Potete chiamarmi per 15 minuti di feedback'),
    },
  },
  notes: {
    label: msg('Vuoi dirci altro?'),
    placeholder: msg('Idee, dubbi, cose che odi delle app che usi'),
  },
};

export interface PreRegOption {
  readonly id: string;
  readonly label: string;
}

/** One question, translated into the current language. */
export interface PreRegQuestionView {
  readonly id: PreRegQuestionId;
  readonly label: string;
  readonly hint: string | null;
  readonly placeholder: string | null;
  readonly kind: PreRegQuestionKind;
  /** Maximum number of options that can be selected in a `many` question. */
  readonly max: number | null;
  /** Maximum length of the answer to a `text` question. */
  readonly maxLength: number | null;
  readonly options: readonly PreRegOption[];
}

export function preRegQuestion(id: PreRegQuestionId): PreRegQuestionView {
  const texts = PREREG_TEXTS[id];
  const words = {
    id,
    label: translate(texts.label),
    hint: texts.hint ? translate(texts.hint) : null,
    placeholder: texts.placeholder ? translate(texts.placeholder) : null,
  };
  if (isTextQuestion(id)) {
    return { ...words, kind: 'text', max: null, maxLength: PREREGISTRATION_LIMITS[id], options: [] };
  }
  const { kind, max, options }: PreregistrationQuestion = PREREGISTRATION_SURVEY[id];
  const labelled = options.map((option) => ({
    id: option,
    label: translate(texts.options?.[option] ?? option),
  }));
  return { ...words, kind, max: max ?? null, maxLength: null, options: labelled };
}

export function isTextQuestion(id: PreRegQuestionId): id is TextQuestionId {
  return id in PREREGISTRATION_LIMITS;
}

/** Returns an empty string for a question that was skipped. */
export function preRegAnswerText(answers: PreRegAnswers, id: PreRegQuestionId): string {
  const answer = answers[id];
  if (isTextQuestion(id)) return typeof answer === 'string' ? answer : '';
  const { options } = preRegQuestion(id);
  return [answer ?? []]
    .flat()
    .map((chosen) => options.find((option) => option.id === chosen)?.label ?? chosen)
    .join('; ');
}
