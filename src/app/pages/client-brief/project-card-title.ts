import type { Brief } from '../../../../contract/projects.ts';
import type { Named } from '../../../../contract/shared.ts';
import { localizedCatalogName, styleSlugLabel, zoneSlugLabel } from '../../domain/brief/brief-labels.ts';
import { midSentenceLabel } from '../../domain/brief/stored-names.ts';
import { joinParts } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import { modeFromEntryMode, type BriefMode } from './brief-steps.ts';

const ENTRY_MODE_TITLES: Readonly<Record<BriefMode, string>> = {
  discovery: msg('Brief aperto'),
  direct: msg('Brief a un artista'),
  wanted: msg('Risposta a un Wanted'),
  flash: msg('Richiesta su un flash'),
  studio: msg('Brief a uno studio'),
};

interface TitledProject extends Pick<Brief, 'title' | 'entryMode'> {
  readonly zones: readonly Named[];
  readonly styles: readonly Named[];
}

/** Returns the title chosen by the client, or else a description: "Avambraccio sx · fineline". */
export function projectCardTitle(project: TitledProject): string {
  const title = project.title?.trim();
  if (title) return title;
  const zones = project.zones.map((zone) => localizedCatalogName(zone, zoneSlugLabel)).join(' + ');
  const [first] = project.styles;
  const style = first ? localizedCatalogName(first, styleSlugLabel).trim() : '';
  return (
    joinParts(zones, zones ? midSentenceLabel(style) : style) ||
    translate(ENTRY_MODE_TITLES[modeFromEntryMode(project.entryMode)])
  );
}
