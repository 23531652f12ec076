import type { FitCode, Match } from '../../../../contract/projects.ts';
import type { ArtistRequestDetail } from '../../../../contract/requests.ts';
import { formatPercent } from '../intl-formats.ts';
import { capitalizeFirst } from '../short-texts.ts';
import { msg, translate } from '../translate.ts';

/** A reason why an artist does or doesn't fit a project. */
export interface FitReason {
  readonly ok: boolean;
  /** The criterion, such as "Stile". Only clients see it. */
  readonly label?: string;
  readonly text: string;
}

/** A criterion, and whether it is met. */
interface FitCheck {
  readonly code: string;
  readonly ok: boolean;
}

/** In the order shown to clients. */
const CLIENT_TEXTS: readonly { code: FitCode; label: string; ok: string; notOk: string }[] = [
  {
    code: 'STYLE',
    label: msg('Stile'),
    ok: msg('Lavora lo stile che hai scelto'),
    notOk: msg('Stile lontano dal suo portfolio'),
  },
  {
    code: 'ZONE',
    label: msg('Zona'),
    ok: msg('Zona che tatua regolarmente'),
    notOk: msg('Zona che tatua di rado'),
  },
  {
    code: 'BUDGET',
    label: msg('Budget'),
    ok: msg('La tua fascia rientra nelle sue tariffe'),
    notOk: msg('Di solito lavora su budget più alti'),
  },
  {
    code: 'DISTANCE',
    label: msg('Distanza'),
    ok: msg('Dentro il raggio che hai indicato'),
    notOk: msg('Ai margini del raggio che hai indicato'),
  },
  {
    code: 'AVAILABILITY',
    label: msg('Disponibilità'),
    ok: msg('Ha date compatibili con i tuoi tempi'),
    notOk: msg('Prime date oltre i tuoi tempi'),
  },
];

const ARTIST_TEXTS: Readonly<Partial<Record<string, { ok: string; notOk: string }>>> = {
  STYLE: { ok: msg('Stile coerente col tuo portfolio'), notOk: msg('Stile lontano dal tuo portfolio') },
  ZONE: { ok: msg('Zona che lavori davvero'), notOk: msg('Zona che lavori di rado') },
  BUDGET: { ok: msg('Budget compatibile'), notOk: msg('Budget sotto le tue tariffe') },
  SIZE: { ok: msg('Dimensione che accetti'), notOk: msg('Dimensione fuori da quelle che accetti') },
  TIMING: { ok: msg('Date disponibili'), notOk: msg('Books chiusi per i suoi tempi') },
  COVERUP: { ok: msg('Cover-up che accetti'), notOk: msg('Cover-up: di solito non li fai') },
};

/** Reasons as shown to the client. A zone that doesn't fit is left out. */
export function clientFitReasons(checks: readonly FitCheck[] | null | undefined): FitReason[] {
  const okByCode = new Map(checks?.map(({ code, ok }) => [code, ok === true]));
  return CLIENT_TEXTS.filter(({ code }) => (code === 'ZONE' ? okByCode.get(code) : okByCode.has(code))).map(
    (texts) => {
      const ok = okByCode.get(texts.code) === true;
      return { ok, label: translate(texts.label), text: translate(ok ? texts.ok : texts.notOk) };
    },
  );
}

/** Estimates the reasons from the score alone. */
export function fitReasonsFromScore(score: number): FitReason[] {
  return clientFitReasons([
    { code: 'STYLE', ok: score >= 60 },
    { code: 'ZONE', ok: true },
    { code: 'BUDGET', ok: score >= 50 },
    { code: 'DISTANCE', ok: score >= 60 },
    { code: 'AVAILABILITY', ok: score >= 70 },
  ]);
}

/** Reasons as shown to the artist on a request. */
export function artistFitReasons(checks: readonly FitCheck[] | null | undefined): FitReason[] {
  return (checks ?? []).map(({ code, ok }) => {
    const texts = ARTIST_TEXTS[code];
    return { ok, text: texts ? translate(ok ? texts.ok : texts.notOk) : '' };
  });
}

/** Capitalises the reasons' texts, which come from the server. */
export function normalizeFitReasons(reasons: readonly FitReason[] | null | undefined): FitReason[] {
  return (reasons ?? []).map((reason) => ({ ...reason, text: capitalizeFirst(reason.text) }));
}

export function splitTopReasons<T>(reasons: readonly T[], count = 3): { top: T[]; rest: T[] } {
  const at = Math.max(0, count);
  return { top: reasons.slice(0, at), rest: reasons.slice(at) };
}

/** How well a request fits the artist who received it. */
export type FitLevel = ArtistRequestDetail['fitLabel'];

export type FitTone = 'lime' | 'cream' | 'muted';

export interface FitVerdict {
  readonly text: string;
  readonly tone: FitTone;
}

export function fitLevelLabel(level: FitLevel): FitVerdict {
  switch (level) {
    case 'OTTIMO':
      return { text: translate('Ottimo fit'), tone: 'lime' };
    case 'BUONO':
      return { text: translate('Buon fit'), tone: 'cream' };
    case 'POSSIBILE':
      return { text: translate('Fit possibile'), tone: 'muted' };
    case 'BASSO':
      return { text: translate('Fit basso'), tone: 'muted' };
  }
}

export function formatFitPercent(score: number): string {
  const known = Number.isFinite(score) ? score : 0;
  return formatPercent(Math.min(100, Math.max(0, known)));
}

export function formatFitTag(score: number): string {
  return translate('{percent} FIT', { percent: formatFitPercent(score) });
}

/** How well an artist fits a client's project. */
export type CompatibilityLevel = Match['fitLabel'];

/** How well a request with this score would fill a free slot. */
export function fillingLevel(score: number): CompatibilityLevel {
  if (score >= 80) return 'ALTA';
  return score >= 60 ? 'BUONA' : 'POSSIBILE';
}

export function compatibilityLabel(level: CompatibilityLevel | null | undefined): string {
  switch (level) {
    case 'ALTA':
      return translate('Compatibilità alta');
    case 'BUONA':
      return translate('Compatibilità buona');
    case 'POSSIBILE':
      return translate('Compatibilità possibile');
    default:
      return '';
  }
}

export function compatibilityTone(level: CompatibilityLevel | null | undefined): FitTone {
  if (level === 'ALTA') return 'lime';
  return level === 'BUONA' ? 'cream' : 'muted';
}
