/** A range of lines, from 1, both ends included. */
export interface LineSpan {
  start: number
  end: number
}

/** Every span that the new one overlaps or touches grows to cover it; if there is none, it stands for itself. */
export function widenSpans(spans: readonly LineSpan[], next: LineSpan): LineSpan[] {
  const touches = (span: LineSpan) => next.start <= span.end + 1 && next.end >= span.start - 1
  if (!spans.some(touches)) return [...spans, next]
  return spans.map((span) =>
    touches(span) ? { start: Math.min(span.start, next.start), end: Math.max(span.end, next.end) } : span,
  )
}
