/**
 * Draws progress as a ring that fills clockwise from the top, by shifting a dash as long as the
 * whole circle.
 */
const CIRCUMFERENCE = 2 * Math.PI * 5

export function ProgressRing({ done, total, size = 14 }: { done: number; total: number; size?: number }) {
  // 3 of 4 gives 0.75, which hides a quarter of the ring. A total of 0 gives an empty ring instead
  // of NaN.
  const fraction = total > 0 ? Math.min(1, Math.max(0, done / total)) : 0
  return (
    <svg className="progress-ring" width={size} height={size} viewBox="0 0 14 14" fill="none" aria-hidden>
      <circle className="ring-track" cx="7" cy="7" r="5" />
      <circle
        className="ring-fill"
        cx="7"
        cy="7"
        r="5"
        transform="rotate(-90 7 7)"
        strokeDasharray={CIRCUMFERENCE}
        strokeDashoffset={CIRCUMFERENCE * (1 - fraction)}
      />
    </svg>
  )
}
