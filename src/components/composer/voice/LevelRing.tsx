const BARS = 28
const CENTRE = 24
const RADIUS = 16
/** Shown while nobody can tell how loud it is. */
const STEADY = 0.16

/** Bars around the button, the first at the top, that grow with the voice. */
export function LevelRing({ level }: { level: number | null }) {
  return (
    <svg className="level-ring" viewBox="0 0 48 48" aria-hidden>
      {Array.from({ length: BARS }, (_, bar) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
        <line key={bar} {...barAt(bar, level ?? STEADY)} />
      ))}
    </svg>
  )
}

function barAt(bar: number, level: number) {
  const angle = (bar / BARS) * 2 * Math.PI - Math.PI / 2
  const length = 1.4 + level * 5.2 * (0.55 + 0.45 * Math.abs(Math.sin(1.7 * bar + 0.6)))
  const [x, y] = [Math.cos(angle), Math.sin(angle)]
  return {
    x1: CENTRE + x * RADIUS,
    y1: CENTRE + y * RADIUS,
    x2: CENTRE + x * (RADIUS + length),
    y2: CENTRE + y * (RADIUS + length),
  }
}
