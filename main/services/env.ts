/**
 * A whole number from the environment, read at each use: the variable rounded down, or the default when it is
 * absent, no number or below the minimum. A variable that is set but empty reads as 0.
 */
export function envInt(name: string, fallback: number, minimum = 0): number {
  const value = Number(process.env[name] ?? Number.NaN)
  return Number.isFinite(value) && value >= minimum ? Math.floor(value) : fallback
}
