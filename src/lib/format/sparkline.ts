export interface Sparkline {
  path: string
  dots: { x: number; y: number }[]
}

/** A line through the values, the largest at the top of the drawing. Without values it runs along the bottom. */
export function sparklinePath(values: readonly number[], width = 320, height = 56, inset = 7): Sparkline {
  const [right, bottom] = [width - inset, height - inset]
  if (values.length === 0) return { path: `M${inset} ${bottom} L${right} ${bottom}`, dots: [] }
  const min = Math.min(...values)
  const range = Math.max(1, Math.max(...values) - min)
  const step = (right - inset) / (values.length - 1)
  const dots = values.map((value, at) => ({
    x: values.length === 1 ? width / 2 : inset + at * step,
    y: inset + (1 - (value - min) / range) * (bottom - inset),
  }))
  const path = dots.map(({ x, y }, at) => `${at === 0 ? 'M' : 'L'}${x.toFixed(1)} ${y.toFixed(1)}`).join(' ')
  return { path, dots }
}
