import type { AppSettings } from './settings.ts'

/** The settings as they may really come: any member can be missing. */
export type Stored = Readonly<Partial<AppSettings>>

/** What a stored value means. The file may hold anything, or nothing. */
export interface Reader<Value> {
  read(stored: unknown, settings: Stored): Value
}

/** One of a few values. */
export interface Choice<T, Value = T | null> extends Reader<Value> {
  options: readonly T[]
}

export interface Range extends Reader<number> {
  min: number
  max: number
  step: number
}

export const unlessFalse: Reader<boolean> = { read: (stored) => stored !== false }
export const onlyTrue: Reader<boolean> = { read: (stored) => stored === true }
/** Also in the words in which a variable of the environment says it. */
export const switchedOn: Reader<boolean> = {
  read: (stored) => /^(1|true|yes|on)$/i.test(String(stored).trim()),
}

export const textOr = (missing: string): Reader<string> => ({
  read: (stored) => (typeof stored === 'string' && stored !== '' ? stored : missing),
})
export const plainText = textOr('')

/** The texts of a list without blanks, in lower case. */
export const wordList: Reader<string[]> = {
  read(stored) {
    if (!Array.isArray(stored)) return []
    return stored
      .filter((word) => typeof word === 'string')
      .map((word) => word.trim().toLowerCase())
      .filter(Boolean)
  },
}

/** Any other value counts as the first. */
export const oneOf = <T extends string | number>(first: T, ...others: readonly T[]): Choice<T, T> => ({
  options: [first, ...others],
  read: (stored) => others.find((option) => option === stored) ?? first,
})

/** Nothing stored counts as `missing`; a value that is no option is none of them. */
export const choice = <T extends string | number>(missing: T, options: readonly T[]): Choice<T> => ({
  options,
  read: (stored) => options.find((option) => option === (stored ?? missing)) ?? null,
})

type Missing = number | ((settings: Stored) => number)
const missingIn = (missing: Missing, settings: Stored): number =>
  typeof missing === 'function' ? missing(settings) : missing

interface RangeOptions {
  step?: number
  missing: Missing
  /** Takes a stored number as it is, also where it is out of range or between two steps. */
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
  read(stored, settings) {
    const value = Number.isFinite(stored) ? (stored as number) : missingIn(missing, settings)
    return asStored ? value : clamp(Math.round(value), min, max)
  },
})

/** A whole number from 1 that the engine keeps to. */
export const limit = (max: number, missing: Missing): Range => ({
  min: 1,
  max,
  step: 1,
  read: (stored, settings) => clamp(Math.floor(numberIn(stored) ?? missingIn(missing, settings)), 1, max),
})

/** A number, also where the file holds it as text. */
export function numberIn(stored: unknown): number | null {
  const number = typeof stored === 'string' && stored.trim() ? Number(stored) : stored
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}

export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))
