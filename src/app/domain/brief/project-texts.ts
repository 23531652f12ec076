import type { Brief, Project } from '../../../../contract/projects.ts';
import type { Named } from '../../../../contract/shared.ts';
import { styleDisplayName } from '../catalog/style-names.ts';
import { upperCase } from '../intl-formats.ts';
import { formatCm } from '../measures.ts';
import { formatMoneyRange } from '../money.ts';
import { joinParts, withinLine } from '../short-texts.ts';
import { translate } from '../translate.ts';
import { timeWindowLabel } from './brief-labels.ts';
import { type StoredName, zoneLabel } from './stored-names.ts';

/** The fields needed for a title, which both projects and conversations have. */
interface TitledProject {
  readonly title?: string | null;
  readonly zones: readonly StoredName[];
  readonly styles: readonly Named[];
}

export interface BriefHeadLine {
  readonly head: string;
  readonly line: string;
}

/** The title that the client gave, or else "Avambraccio sx · Fineline". */
export function projectTitle({ title, zones, styles }: TitledProject): string {
  return title?.trim() || joinParts(zonesText(zones), styles[0] && styleDisplayName(styles[0]));
}

/** "AVAMBRACCIO SX · FINELINE" above "12 cm · 300–600 € · entro 3 mesi" */
export function briefHeadLine(project: Project): BriefHeadLine {
  const { zones, styles, styleUnsure, budget, budgetBand, timeWindow } = project;
  const style = styleUnsure || !styles.length ? '' : styleDisplayName(styles[0]);
  const range = budgetBand === 'UNKNOWN' ? '' : formatMoneyRange(budget?.minCents, budget?.maxCents);
  return {
    head: upperCase(joinParts(zonesText(zones), style)),
    line: joinParts(briefSizeText(project), range, withinLine(timeWindowLabel(timeWindow))),
  };
}

/** Returns the first reference images of a brief. Photos of the client's body aren't among them. */
export function referenceUrls({ references }: Pick<Brief, 'references'>, count = 3): string[] {
  return references
    .filter(({ kind }) => kind === 'REFERENCE')
    .slice(0, count)
    .map(({ url }) => url);
}

export function zonesText(zones: readonly StoredName[]): string {
  return zones.map(zoneLabel).join(' + ');
}

/** "12 cm", or "8 cm / 12 cm" for separate tattoos. */
function briefSizeText({ sizeScope, sizeByZone, zones, sizeCm }: Brief): string {
  const sizes =
    sizeScope === 'SEPARATE' && zones.length > 1 ? zones.map(({ slug }) => sizeByZone?.[slug]) : [];
  const known = sizes.filter((size) => typeof size === 'number');
  if (known.length) return known.map(formatCm).join(' / ');
  return sizeCm ? formatCm(sizeCm) : '';
}

export function picturesText(n: number): string {
  return n === 1 ? translate('{n} immagine', { n }) : translate('{n} immagini', { n });
}
