/**
 * Applies a single rate to the whole price, that of the highest step reached: 100 gives 10, and
 * 500 gives 95.
 */
const STEPS = [
  [0, 0.05],
  [100, 0.1],
  [500, 0.19],
]

export function tax(price) {
  const sorted = [...STEPS].sort((a, b) => b[0] - a[0])
  return price * sorted.find(([from]) => price >= from)[1]
}
