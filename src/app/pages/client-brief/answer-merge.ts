/** Merges the versions of a brief that is edited in two places, such as two devices or two tabs. */
import type { BriefText, DraftPatch } from '../../../../contract/projects.ts';
import { BRIEF_TEXTS, type BriefAnswers, draftPatch, type StoredField, TEXT_MAX } from './brief-answers.ts';

/** Time at which each answer was last changed on this device. */
export type ChangeTimes = Partial<Record<StoredField, string>>;

/** Fields that only make sense together. If one of them changes, all of them are sent. */
const TOGETHER: readonly (readonly StoredField[])[] = [
  ['zoneSlugs', 'sizeScope', 'sizeCm', 'sizeByZone'],
  ['styleSlugs', 'styleUnsure'],
];

/**
 * Returns the patch that turns `before` into `after`. Images aren't included, because they are saved with
 * separate requests.
 */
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
 * Merges the answers on this device (`here`) with those on the server (`stored`).
 * - `known` is the last version that both had in common.
 * - `sent` has been sent since, but may not have arrived. If the server returns the same values, they don't
 *   count as changes made elsewhere.
 * If a field has changed in both places, the stored value wins, unless `isNewest` says that the one here is
 * newer. For texts, both versions are kept.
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
