/** A time span in milliseconds since the epoch. It excludes its end. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

export function spanOf({ startsAt, endsAt }: { startsAt: string; endsAt: string }): Span {
  return { start: Date.parse(startsAt), end: Date.parse(endsAt) };
}

/** Spans that only touch don't overlap. */
export function overlap(one: Span, other: Span): boolean {
  return one.start < other.end && other.start < one.end;
}

/** Extends the span by the same time on both sides. */
export function widen({ start, end }: Span, by: number): Span {
  return { start: start - by, end: end + by };
}

/** The span from the first start to the last end. */
export function boundingSpan(spans: readonly Span[]): Span {
  return {
    start: Math.min(...spans.map(({ start }) => start)),
    end: Math.max(...spans.map(({ end }) => end)),
  };
}

/** Sorts the spans and merges those that overlap or touch. */
export function mergeSpans(spans: readonly Span[]): Span[] {
  const joined: { start: number; end: number }[] = [];
  for (const { start, end } of spans.toSorted((one, other) => one.start - other.start)) {
    const last = joined.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else joined.push({ start, end });
  }
  return joined;
}

/** Returns `spans` without the times in `taken`. */
export function subtract(spans: readonly Span[], taken: readonly Span[]): Span[] {
  const away = mergeSpans(taken);
  const left: Span[] = [];
  let next = 0;
  for (const { start, end } of mergeSpans(spans)) {
    let from = start;
    while (next < away.length && away[next].end <= from) next++;
    for (let at = next; at < away.length && away[at].start < end; at++) {
      if (away[at].start > from) left.push({ start: from, end: away[at].start });
      from = Math.max(from, away[at].end);
    }
    if (from < end) left.push({ start: from, end });
  }
  return left;
}

/** The time that both lists have in common. */
export function intersect(spans: readonly Span[], others: readonly Span[]): Span[] {
  const joined = mergeSpans(others);
  return mergeSpans(spans).flatMap((span) =>
    joined
      .filter((other) => overlap(span, other))
      .map((other) => ({ start: Math.max(span.start, other.start), end: Math.min(span.end, other.end) })),
  );
}

/** Whether the spans cover the whole of the given one. */
export function contains(spans: readonly Span[], { start, end }: Span): boolean {
  return mergeSpans(spans).some((span) => span.start <= start && end <= span.end);
}
