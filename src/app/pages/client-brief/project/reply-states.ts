import type { Reply } from '../../../../../contract/projects.ts';
import type { BadgeTone } from '../../../domain/artists/badges.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { type ShownState, shownState } from '../reply-texts.ts';

interface ReplyStateLook {
  /** Text of the badge. */
  readonly word: string;
  readonly tone: BadgeTone;
  /** Whether the card is highlighted, because the client has something to decide or to look forward to. */
  readonly hot: boolean;
  readonly one: string;
  readonly many: string;
}

/** In the order in which replies are shown. */
const LOOKS: Readonly<Record<ShownState, ReplyStateLook>> = {
  BOOKED: {
    word: msg('PRENOTATO'),
    tone: 'lime-solid',
    hot: true,
    one: msg('{n} prenotato'),
    many: msg('{n} prenotati'),
  },
  DATE_CHOSEN: {
    word: msg('CAPARRA'),
    tone: 'amber',
    hot: true,
    one: msg('{n} caparra da versare'),
    many: msg('{n} caparre da versare'),
  },
  TO_CONFIRM: {
    word: msg('DA CONFERMARE'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} da confermare'),
    many: msg('{n} da confermare'),
  },
  PROPOSAL: {
    word: msg('PROPOSTA'),
    tone: 'lime-dim',
    hot: true,
    one: msg('{n} proposta'),
    many: msg('{n} proposte'),
  },
  INFO_REQUESTED: {
    word: msg('INFO RICHIESTE'),
    tone: 'amber',
    hot: false,
    one: msg('{n} risposta richiesta'),
    many: msg('{n} risposte richieste'),
  },
  WAITING: {
    word: msg('IN ATTESA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} in attesa'),
    many: msg('{n} in attesa'),
  },
  SESSION_DONE: {
    word: msg('SEDUTA FATTA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} con una seduta fatta'),
    many: msg('{n} con una seduta fatta'),
  },
  DATE_PASSED: {
    word: msg('DATA PASSATA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} con la data passata'),
    many: msg('{n} con la data passata'),
  },
  DONE: {
    word: msg('COMPLETATO'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} completato'),
    many: msg('{n} completati'),
  },
  DECLINED: {
    word: msg('DECLINATA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} declinata'),
    many: msg('{n} declinate'),
  },
  WITHDRAWN: {
    word: msg('RINUNCIATA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} rinunciata'),
    many: msg('{n} rinunciate'),
  },
  GONE: {
    word: msg('CHIUSA'),
    tone: 'neutral-2',
    hot: false,
    one: msg('{n} chiusa'),
    many: msg('{n} chiuse'),
  },
};

const REPLY_STATE_ORDER = Object.keys(LOOKS) as readonly ShownState[];

export function replyStateWord(state: ShownState): string {
  return translate(LOOKS[state].word);
}

export function replyStateTone(state: ShownState): BadgeTone {
  return LOOKS[state].tone;
}

export function isHotReplyState(state: ShownState): boolean {
  return LOOKS[state].hot;
}

/** The client can withdraw until a date is chosen. */
export function canWithdraw(state: ShownState): boolean {
  return isOneOf(state, 'WAITING', 'INFO_REQUESTED', 'PROPOSAL');
}

/** Whether client and artist have agreed on a date, even if it isn't confirmed yet. */
export function hasDate(state: ShownState): boolean {
  return isOneOf(state, 'DATE_CHOSEN', 'TO_CONFIRM', 'BOOKED', 'DONE');
}

/** Sorts by state. Replies in the same state keep the server's order. */
export function sortReplies(replies: readonly Reply[]): Reply[] {
  const place = (reply: Reply) => REPLY_STATE_ORDER.indexOf(shownState(reply));
  return replies.toSorted((a, b) => place(a) - place(b));
}

/** `ofStudio` is the status of a project sent to a studio. If set, it is shown instead of the number. */
export function contactedText(count: number, ofStudio: string | null = null): string {
  if (ofStudio) return ofStudio;
  if (!count) return translate('Nessun artista segue più questo progetto');
  return count === 1
    ? translate('{n} artista contattato', { n: count })
    : translate('{n} artisti contattati', { n: count });
}

/** "1 prenotato · 2 proposte" */
export function replyBreakdown(states: readonly ShownState[]): string {
  return joinParts(
    ...REPLY_STATE_ORDER.map((state) => {
      const n = states.filter((other) => other === state).length;
      return n ? translate(n === 1 ? LOOKS[state].one : LOOKS[state].many, { n }) : '';
    }),
  );
}

/**
 * Returns the id of the reply under which other artists are suggested: the first artist who declined and
 * asked for it.
 */
export function suggestionHost(replies: readonly Reply[]): string | null {
  const host = replies.find(({ state, suggestAlternatives }) => state === 'DECLINED' && suggestAlternatives);
  return host?.submissionId ?? null;
}

export function replaceReply(replies: readonly Reply[], reply: Reply): Reply[] {
  return replies.map((other) => (other.submissionId === reply.submissionId ? reply : other));
}
