/** What becomes of a brief that is written in two places: on a phone and a tablet, or in two tabs. */
import type { BriefText, DraftPatch } from '../../../../contract/projects.ts';
import { BRIEF_TEXTS, type BriefAnswers, draftPatch, type StoredField, TEXT_MAX } from './brief-answers.ts';

/** When each answer was last changed here. */
export type ChangeTimes = Partial<Record<StoredField, string>>;

/** Each of these alone would say something else. */
const TOGETHER: readonly (readonly StoredField[])[] = [
  ['zoneSlugs', 'sizeScope', 'sizeCm', 'sizeByZone'],
  ['styleSlugs', 'styleUnsure'],
];

/** What the server must hear to get from the one answers to the others. Pictures have calls of their own. */
export function changesBetween(before: BriefAnswers, after: BriefAnswers): DraftPatch {
  const [old, patch] = [draftPatch(before), draftPatch(after)];
  const isChanged = (field: StoredField) => JSON.stringify(old[field]) !== JSON.stringify(patch[field]);
  const changed = fieldsOf(patch).filter((field) =>
    (TOGETHER.find((fields) => fields.includes(field)) ?? [field]).some(isChanged),
  );
  return Object.fromEntries(changed.map((field) => [field, patch[field]]));
}

export function timesOfChanges(times: ChangeTimes, before: BriefAnswers, after: BriefAnswers): ChangeTimes {
  const changed = fieldsOf(changesBetween(before, after));
  const time = new Date().toISOString();
  return { ...times, ...Object.fromEntries(changed.map((field) => [field, time])) };
}

/**
 * The answers here, with what was changed elsewhere. Both began with those that are `known`; of those that were
 * `sent` since, nobody knows whether they arrived: coming back, they are no news. What was changed in both places
 * stands as it is stored, unless it is newer here, but of a text neither version is lost.
 */
export function mergedAnswers(
  here: BriefAnswers,
  stored: BriefAnswers,
  known: BriefAnswers,
  sent = known,
  isNewest: (field: StoredField) => boolean = () => false,
): BriefAnswers {
  const [own, others, unsent] = [
    changesBetween(known, here),
    changesBetween(known, stored),
    changesBetween(sent, stored),
  ];
  const news = fieldsOf(changesBetween(here, stored)).filter(
    (field) => field in others && field in unsent && (isText(field) || !isNewest(field) || !(field in own)),
  );
  return news.reduce<BriefAnswers>((merged, field) => {
    const value =
      isText(field) && field in own
        ? bothTexts(here[field], stored[field], known[field]).slice(0, TEXT_MAX[field])
        : stored[field];
    return { ...merged, [field]: value };
  }, here);
}

const isText = (field: StoredField): field is BriefText =>
  (BRIEF_TEXTS as readonly StoredField[]).includes(field);

function bothTexts(here: string, stored: string, known: string): string {
  const [own, other, old] = [here.trim(), stored.trim(), known.trim()];
  if (own.includes(other)) return here;
  if (other.includes(own)) return stored;
  const added = old && own.startsWith(old) ? own.slice(old.length) : `\n\n${own}`;
  return other + added;
}

const fieldsOf = (patch: DraftPatch) => Object.keys(patch) as StoredField[];
