import type { PreRegAnswers } from '../../../../contract/preregistrations.ts';
import {
  type PreRegQuestionView,
  type PreRegStep,
  isTextQuestion,
  preRegQuestion,
} from '../../domain/prereg-questions.ts';

/** Selects an option, or clears it if it was selected. Returns the same object if nothing changes. */
export function toggleAnswer(
  answers: PreRegAnswers,
  { id, kind, max }: PreRegQuestionView,
  option: string,
): PreRegAnswers {
  const { [id]: answer, ...others } = answers;
  if (kind === 'text') return answers;
  if (kind === 'one') return answer === option ? others : { ...others, [id]: option };
  const chosen = Array.isArray(answer) ? answer : [];
  if (chosen.includes(option)) {
    const left = chosen.filter((other) => other !== option);
    return left.length ? { ...others, [id]: left } : others;
  }
  return max !== null && chosen.length >= max ? answers : { ...others, [id]: [...chosen, option] };
}

export function isAnswerOn(answers: PreRegAnswers, id: string, option: string): boolean {
  const answer = answers[id];
  return Array.isArray(answer) ? answer.includes(option) : answer === option;
}

/**
 * Returns the answers to all questions of a step. Unanswered ones are sent as empty, so that earlier answers
 * can be removed.
 */
export function stepAnswers(answers: PreRegAnswers, { questions }: PreRegStep): PreRegAnswers {
  return Object.fromEntries(
    questions.map((id) => {
      const answer = answers[id];
      if (preRegQuestion(id).kind === 'many') return [id, Array.isArray(answer) ? answer : []];
      const text = typeof answer === 'string' ? answer : '';
      return [id, isTextQuestion(id) ? text.trim() : text];
    }),
  );
}
