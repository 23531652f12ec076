/** Statistics and view models for the staff page about pre-registrations. */
import type { PreRegAnswers, PreRegistration } from '../../../../contract/preregistrations.ts';
import { instagramHandle, instagramProfileUrl, phoneHref } from '../../domain/contacts/contact-links.ts';
import { mailtoLink } from '../../domain/contacts/mail-link.ts';
import { formatDateTime } from '../../domain/dates/date-texts.ts';
import {
  PREREG_QUESTION_IDS,
  type PreRegOption,
  type PreRegQuestionId,
  isTextQuestion,
  preRegAnswerText,
  preRegQuestion,
} from '../../domain/prereg-questions.ts';
import { foldAccents } from '../../domain/slug.ts';
import { translate } from '../../domain/translate.ts';

export interface PreRegSourceCount {
  /** Campaign code; null for artists who came without one. */
  readonly source: string | null;
  readonly count: number;
}

export interface PreRegSummary {
  readonly total: number;
  readonly completed: number;
  readonly beta: number;
  readonly call: number;
  readonly sources: readonly PreRegSourceCount[];
}

export function preRegSummary(all: readonly PreRegistration[]): PreRegSummary {
  const wants = (option: string) =>
    all.filter(({ answers }) => listOf(answers['involvement']).includes(option)).length;
  const counts = new Map<string | null, number>();
  for (const { source } of all) counts.set(source || null, (counts.get(source || null) ?? 0) + 1);
  const sources = [...counts].map(([source, count]) => ({ source, count }));
  return {
    total: all.length,
    completed: all.filter(({ completedAt }) => completedAt).length,
    beta: wants('BETA'),
    call: wants('CALL'),
    sources: sources.sort(
      (a, b) =>
        b.count - a.count ||
        Number(a.source === null) - Number(b.source === null) ||
        (a.source ?? '').localeCompare(b.source ?? ''),
    ),
  };
}

const listOf = (answer: unknown): readonly string[] => (Array.isArray(answer) ? answer : []);

export interface PreRegTally {
  readonly id: PreRegQuestionId;
  readonly label: string;
  readonly kind: 'one' | 'many';
  /** Number of artists who answered the question. */
  readonly answered: number;
  readonly rows: readonly (PreRegOption & { readonly count: number; readonly share: number })[];
}

/** Counts the answers to each choice question, most popular options first. */
export function preRegTallies(all: readonly PreRegistration[]): PreRegTally[] {
  return PREREG_QUESTION_IDS.flatMap((id) => {
    const { label, kind, options } = preRegQuestion(id);
    if (kind === 'text') return [];
    const answers = all.map((person) => {
      const answer: unknown = person.answers[id];
      return typeof answer === 'string' ? [answer] : listOf(answer);
    });
    const answered = answers.filter(({ length }) => length).length;
    const rows = options.map((option) => {
      const count = answers.flat().filter((chosen) => chosen === option.id).length;
      return { ...option, count, share: answered && count / answered };
    });
    return [{ id, label, kind, answered, rows: rows.sort((a, b) => b.count - a.count) }];
  });
}

export interface PreRegAnswerLine {
  readonly id: string;
  readonly label: string;
  readonly text: string;
  /** True for free text. */
  readonly long: boolean;
}

export type PreRegRowProgress = 'complete' | 'partial' | 'contacts';

export interface PreRegRow {
  readonly id: string;
  readonly name: string;
  readonly city: string;
  readonly email: string;
  readonly handle: string;
  readonly instagramUrl: string;
  readonly mailto: string;
  readonly phone: string;
  readonly tel: string;
  readonly at: string;
  readonly when: string;
  readonly source: string;
  readonly progress: PreRegRowProgress;
  readonly answers: readonly PreRegAnswerLine[];
}

export function preRegRow(person: PreRegistration): PreRegRow {
  const { id, name, city, email, instagram, createdAt, completedAt } = person;
  const phone = person.phone?.trim() ?? '';
  const answers = preRegAnswerList(person.answers);
  return {
    ...{ id, name, city, email, phone, answers },
    handle: instagramHandle(instagram),
    instagramUrl: instagramProfileUrl(instagram),
    mailto: email && mailtoLink(email),
    tel: phoneHref(phone),
    at: createdAt,
    when: formatDateTime(createdAt),
    source: preRegSourceLabel(person.source),
    progress: completedAt ? 'complete' : answers.length ? 'partial' : 'contacts',
  };
}

export function preRegSourceLabel(source: string | null | undefined): string {
  return source || translate('diretto');
}

function preRegAnswerList(answers: PreRegAnswers): PreRegAnswerLine[] {
  return PREREG_QUESTION_IDS.map((id) => ({
    id,
    label: preRegQuestion(id).label,
    text: preRegAnswerText(answers, id),
    long: isTextQuestion(id),
  })).filter(({ text }) => text.trim());
}

/** Ignores accents, upper case and the @ of an Instagram name. */
export function matchesPreRegQuery(person: PreRegistration, query: string): boolean {
  const wanted = foldAccents(query).trim();
  const holds = (text: string | null, part: string) => foldAccents(text ?? '').includes(part);
  if ([person.name, person.email, person.city].some((text) => holds(text, wanted))) return true;
  const handle = wanted.replace(/^@+/, '');
  return handle !== '' && holds(person.instagram, handle);
}

/** Newest first. */
export function sortPreRegs(all: readonly PreRegistration[]): PreRegistration[] {
  const at = ({ createdAt }: PreRegistration) => Date.parse(createdAt) || 0;
  return [...all].sort((a, b) => at(b) - at(a) || b.id.localeCompare(a.id));
}
