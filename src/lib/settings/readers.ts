import type { AppSettings } from '../../../shared/settings.ts'

/** What a page shows for a stored value. The file may hold anything, or nothing. */
export interface Reader<Shown> {
  show(stored: unknown, settings: AppSettings): Shown
}

/** One of a few values. */
export interface Choice<T, Shown = T | null> extends Reader<Shown> {
  options: readonly T[]
}

export interface Range extends Reader<number> {
  min: number
  max: number
  step: number
}

export const unlessFalse: Reader<boolean> = { show: (stored) => stored !== false }
export const onlyTrue: Reader<boolean> = { show: (stored) => stored === true }
export const plainText: Reader<string> = { show: (stored) => (typeof stored === 'string' ? stored : '') }

/** Any other value shows as the first. */
export const oneOf = <T extends string | number>(first: T, ...others: readonly T[]): Choice<T, T> => ({
  options: [first, ...others],
  show: (stored) => others.find((option) => option === stored) ?? first,
})

/** Nothing stored shows as `missing`; a value that is no option marks none. */
export const choice = <T extends string | number>(missing: T, options: readonly T[]): Choice<T> => ({
  options,
  show: (stored) => options.find((option) => option === (stored ?? missing)) ?? null,
})

interface RangeOptions {
  step?: number
  missing: number | ((settings: AppSettings) => number)
  /** Shows a stored number as it is, also where it is out of range or between two steps. */
  asStored?: boolean
}

export const within = (
  min: number,
  max: number,
  { step = 1, missing, asStored = false }: RangeOptions,
): Range => ({
  min,
  max,
  step,
  show(stored, settings) {
    const absent = () => (typeof missing === 'function' ? missing(settings) : missing)
    const value = typeof stored === 'number' && Number.isFinite(stored) ? stored : absent()
    return asStored ? value : clamp(Math.round(value), min, max)
  },
})

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))
