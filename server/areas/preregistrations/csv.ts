import type { PreRegistration } from '../../../contract/preregistrations.ts';
import { DEFAULT_TIME_ZONE, toDateKey, type Instant } from '../../../src/app/domain/dates/day-keys.ts';
import {
  PREREG_QUESTION_IDS,
  preRegAnswerText,
  preRegQuestion,
} from '../../../src/app/domain/prereg-questions.ts';
import { translate } from '../../../src/app/domain/translate.ts';

/** Begins with a byte order mark, so that spreadsheets read accents correctly. */
export function preRegCsv(all: readonly PreRegistration[]): string {
  const header = [
    translate('Data'),
    translate('Completato'),
    translate('Fonte'),
    translate('Nome'),
    translate('Email'),
    'Instagram',
    translate('Telefono'),
    translate('Città'),
    ...PREREG_QUESTION_IDS.map((id) => preRegQuestion(id).label),
  ];
  const lines = all.map((person) => [
    person.createdAt,
    person.completedAt ?? '',
    person.source ?? '',
    person.name,
    person.email,
    person.instagram?.replace(/^@+/, '') ?? '',
    person.phone ?? '',
    person.city,
    ...PREREG_QUESTION_IDS.map((id) => preRegAnswerText(person.answers, id)),
  ]);
  return `\uFEFF${[header, ...lines].map((cells) => `${cells.map(csvCell).join(';')}\r\n`).join('')}`;
}

/**
 * Puts an apostrophe before anything that looks like a formula, as spreadsheets would run it. English versions don't
 * recognise our semicolons and quotes, so for them a cell begins after every comma and line break.
 */
function csvCell(text: string): string {
  const safe = text.replace(/(^|[,;\t\r\n])([\s"]*)(?=[=+\-@])/g, `$1$2'`);
  return /[";\n\r,]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

export function preRegCsvFileName(now: Instant = Date.now(), zone = DEFAULT_TIME_ZONE): string {
  return `preregistrazioni-${toDateKey(zone, now)}.csv`;
}
