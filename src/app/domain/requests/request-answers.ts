import type {
  AskPreset as AskPresetId,
  DeclineReason as DeclineReasonId,
} from '../../../../contract/shared.ts';
import { msg, translate } from '../translate.ts';

export interface DeclineReason {
  readonly id: DeclineReasonId;
  readonly label: string;
}

/** Reasons for declining a request with one tap. */
export const QUICK_DECLINE_REASONS: readonly DeclineReason[] = [
  { id: 'BOOKS_FULL', label: msg('Agenda piena') },
  { id: 'STYLE', label: msg('Non è il mio stile') },
  { id: 'ZONE', label: msg('Zona che non lavoro') },
  { id: 'BUDGET', label: msg('Budget troppo basso') },
  { id: 'SIZE', label: msg('Dimensione fuori scala') },
  { id: 'OTHER', label: msg('Altro') },
];

export const DECLINE_REASONS: readonly DeclineReason[] = [
  { id: 'STYLE', label: msg('Non è il mio stile') },
  { id: 'TOO_SMALL', label: msg('Progetto troppo piccolo') },
  { id: 'TOO_BIG', label: msg('Progetto troppo grande') },
  { id: 'BUDGET', label: msg('Budget non compatibile') },
  { id: 'BOOKS_FULL', label: msg('Books pieni') },
  { id: 'ZONE', label: msg('Non lavoro questa zona') },
  { id: 'NO_SLOT', label: msg('Non ho disponibilità in queste date') },
  { id: 'NO_COVERUP', label: msg('Non faccio cover-up') },
  { id: 'SIZE', label: msg('Fuori dalle mie misure') },
  { id: 'OTHER', label: msg('Altro') },
];

export function declineReasonLabel(id: string): string | null {
  return DECLINE_REASONS.find((reason) => reason.id === id)?.label ?? null;
}

/**
 * Returns the Italian label of a stored reason, as worded on the sheet where the artist selected it. Null if there is
 * none, or if it is "OTHER".
 */
export function requestDeclineReasonLabel(reason: string | null | undefined): string | null {
  if (!reason || reason === 'OTHER') return null;
  return QUICK_DECLINE_REASONS.find(({ id }) => id === reason)?.label ?? declineReasonLabel(reason);
}

/** Returns a stored reason as a sentence. Empty if there is none, or if it is "OTHER". */
export function declineReasonSentence(reason: string | null | undefined): string {
  const label = requestDeclineReasonLabel(reason);
  return label ? `${translate(label)}.` : '';
}

export interface AskPreset {
  readonly id: AskPresetId;
  readonly label: string;
  /** Prefilled text of the message. */
  readonly text: string;
}

/** Preset questions with which an artist asks the client for details. */
export const ASK_PRESETS: readonly AskPreset[] = [
  {
    id: 'ZONE_PHOTO',
    label: msg('Foto della zona'),
    text: msg('Mi manderesti una foto della zona così com’è adesso?'),
  },
  {
    id: 'MORE_REFERENCES',
    label: msg('Un’altra reference'),
    text: msg('Hai altre reference? Mi servirebbe capire meglio il segno che ti piace.'),
  },
  {
    id: 'CLARIFY',
    label: msg('Chiarimento sul progetto'),
    text: msg('Il pezzo che hai già va coperto o lo teniamo?'),
  },
  { id: 'CUSTOM', label: msg('Scrivo io la domanda'), text: '' },
];

/** Translates a preset question for the reader. Questions that the artist wrote or edited stay as they are. */
export function translateQuestion(question: string): string {
  return ASK_PRESETS.some(({ text }) => text && text === question) ? translate(question) : question;
}

/**
 * Returns what to send for a typed question. An unedited preset is sent in Italian, so that `translateQuestion` can
 * translate it.
 */
export function sentQuestion(typed: string): string {
  return ASK_PRESETS.find(({ text }) => text && translate(text) === typed)?.text ?? typed;
}

/** Returns a preset's text, translated. Empty for `CUSTOM`, where the artist writes the question. */
export function askPresetText(id: string | null | undefined): string {
  const text = ASK_PRESETS.find((preset) => preset.id === id)?.text;
  return text ? translate(text) : '';
}
