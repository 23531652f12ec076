/** The size controls of the wizard, each with a preview of how much of its zone the tattoo covers. */
import { zoneListLabel, zoneSlugLabel } from '../../domain/brief/brief-labels.ts';
import { joinParts } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';
import { type ZonePreviewShape, zonePreviewShape } from '../../domain/catalog/zone-shapes.ts';
import {
  selectionCapCm,
  sizePresetName,
  sizePresets,
  sizeStepCm,
  zoneCapCm,
} from '../../domain/catalog/zone-sizes.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { combinedSizeCm, isSingleSize, scopeSettled, zoneSizeCm } from '../../domain/brief/brief-sizes.ts';

const PREVIEW_STAGE_PX = 104;

/** Border radius of a tattoo that doesn't fill its zone. */
const LOOSE_RADIUS = '38%';

export interface PreviewBox {
  readonly widthPx: number;
  readonly heightPx: number;
  readonly radius: string;
}

export interface SizePreview {
  readonly box: PreviewBox;
  /** How much of the zone is covered, in percent. */
  readonly cover: number;
  readonly fitNote: string;
}

export interface PresetChip {
  readonly name: string;
  readonly label: string;
  readonly cm: number;
  readonly on: boolean;
}

export interface SizeRow {
  /** Null if the size applies to the whole tattoo. */
  readonly zone: string | null;
  readonly label: string;
  readonly value: number;
  readonly min: number;
  readonly max: number;
  readonly expanded: boolean;
  /** Whether one size applies to several zones. */
  readonly combined: boolean;
  readonly summary: string;
  readonly presets: readonly PresetChip[];
  readonly presetState: string;
  readonly capLabel: string;
  readonly coverLabel: string;
  readonly fitNote: string;
  readonly shapes: readonly PreviewBox[];
  readonly box: PreviewBox;
}

/** Returns no rows until the client has said whether several zones are one tattoo. */
export function buildSizeRows(answers: BriefAnswers, focusZone: string | null = null): SizeRow[] {
  const { zoneSlugs } = answers;
  if (!zoneSlugs.length || !scopeSettled(answers)) return [];
  if (isSingleSize(answers)) return [wholePieceRow(answers)];
  const open = focusZone !== null && zoneSlugs.includes(focusZone) ? focusZone : zoneSlugs[0];
  return zoneSlugs.map((slug) => {
    const capCm = zoneCapCm(slug);
    const value = zoneSizeCm(answers, slug);
    return {
      ...singleZoneRow(slug, capCm, value),
      zone: slug,
      expanded: slug === open,
      summary: joinParts(`${value} cm`, presetLabel(capCm, value)),
    };
  });
}

function wholePieceRow(answers: BriefAnswers): SizeRow {
  const { zoneSlugs } = answers;
  const capCm = selectionCapCm(zoneSlugs);
  const value = combinedSizeCm(answers);
  if (zoneSlugs.length === 1) return singleZoneRow(zoneSlugs[0], capCm, value);
  const { box, cover } = combinedPreviewBox(value, zoneSlugs);
  return {
    ...commonRow(capCm, value),
    label: zoneListLabel(zoneSlugs),
    combined: true,
    capLabel: translate('Dimensione massima consigliata: circa {cap} cm', { cap: capCm }),
    coverLabel: translate('Occupa circa il {pct}% dell’area selezionata', { pct: cover }),
    fitNote: '',
    shapes: silhouetteShapes(zoneSlugs),
    box,
  };
}

function singleZoneRow(slug: string, capCm: number, value: number): SizeRow {
  const { box, cover, fitNote } = previewBox(value, slug);
  return {
    ...commonRow(capCm, value),
    label: zoneSlugLabel(slug),
    combined: false,
    capLabel: translate('Dimensione massima indicativa su questa zona: {cap} cm', { cap: capCm }),
    coverLabel: translate('Copre circa il {pct}% della zona', { pct: cover }),
    fitNote,
    shapes: silhouetteShapes([slug]),
    box,
  };
}

function commonRow(capCm: number, value: number) {
  return {
    zone: null,
    value,
    min: sizeStepCm(capCm),
    max: capCm,
    expanded: true,
    summary: '',
    presets: presetChips(capCm, value),
    presetState: joinParts(presetLabel(capCm, value), `${value} cm`),
  };
}

function presetChips(capCm: number, value: number): PresetChip[] {
  return sizePresets(capCm).map(([name, cm]) => ({ name, label: translate(name), cm, on: cm === value }));
}

function presetLabel(capCm: number, value: number): string {
  return translate(sizePresetName(capCm, value));
}

export function previewBox(sizeCm: number, slug: string): SizePreview {
  const shape = zonePreviewShape(slug);
  return {
    ...drawnOn(shape, sizeCm, shape.r),
    fitNote:
      sizeCm > shape.W
        ? translate('Più lungo che largo: la zona è larga circa {width} cm.', { width: shape.W })
        : '',
  };
}

/** Treats several zones as one area, side by side. */
function combinedPreviewBox(sizeCm: number, slugs: readonly string[]): SizePreview {
  const shapes = slugs.map(zonePreviewShape);
  const L = Math.max(...shapes.map((shape) => shape.L));
  const W = shapes.reduce((sum, shape) => sum + shape.W, 0);
  return { ...drawnOn({ L, W }, sizeCm, LOOSE_RADIUS), fitNote: '' };
}

function drawnOn({ L, W }: Omit<ZonePreviewShape, 'r'>, sizeCm: number, fullRadius: string) {
  const length = Math.min(sizeCm, L);
  const width = Math.min(sizeCm, W);
  const toPx = (cm: number) => Math.max(5, Math.round((cm * PREVIEW_STAGE_PX) / L));
  const percent = Math.round((length * width * 100) / (L * W));
  return {
    box: {
      widthPx: toPx(width),
      heightPx: toPx(length),
      radius: length === L && width === W ? fullRadius : LOOSE_RADIUS,
    },
    cover: Math.min(100, Math.max(2, percent)),
  };
}

/** Returns the outlines of the zones, scaled so that the longest fills the stage. */
function silhouetteShapes(slugs: readonly string[]): PreviewBox[] {
  const shapes = slugs.map(zonePreviewShape);
  const scale = PREVIEW_STAGE_PX / Math.max(...shapes.map(({ L }) => L));
  return shapes.map(({ L, W, r }) => ({
    widthPx: Math.round(W * scale),
    heightPx: Math.round(L * scale),
    radius: r,
  }));
}
