import { isRecord } from '../base/isRecord.ts'
import type { Reader, Stored } from './readers.ts'
import type { AppSettings } from './settings.ts'

/** The members that a type names itself, without the index signature that lets others pass. */
type Named<T> = keyof { [K in keyof T as string extends K ? never : K]: T[K] } & string
type Settings = { [K in Named<AppSettings>]: NonNullable<AppSettings[K]> }
type Path = {
  [K in Named<Settings>]:
    | K
    | (Settings[K] extends Record<string, unknown> ? `${K}.${Named<Settings[K]>}` : never)
}[Named<Settings>]

/** One setting: where it lies, and what a stored value means. */
export interface Field<R> {
  path: Path
  reader: R
  /** What a write fills in where the group has nothing yet. */
  defaults?: object
  /** Members beside it, in its group or at the top, that change with it. */
  also?(value: unknown, settings: AppSettings): Record<string, unknown>
}

export const field = <R>(path: Path, reader: R, more: Omit<Field<R>, 'path' | 'reader'> = {}): Field<R> => ({
  path,
  reader,
  ...more,
})

/** A setting as it is meant, whatever the file holds. The one way to read it, in both halves. */
export function readField<Value>({ path, reader }: Field<Reader<Value>>, settings: Stored): Value {
  const [member, inner] = split(path)
  const value = settings[member]
  if (inner === undefined) return reader.read(value, settings)
  return reader.read(isRecord(value) ? value[inner] : undefined, settings)
}

type Values<Fields> = { [F in keyof Fields]: Fields[F] extends Field<Reader<infer Value>> ? Value : never }

/** A whole table of settings, by its names. */
export function readFields<Fields extends Record<string, Field<Reader<unknown>>>>(
  fields: Fields,
  settings: Stored,
): Values<Fields> {
  const values = Object.entries(fields).map(([name, of]) => [name, readField(of, settings)])
  return Object.fromEntries(values)
}

/** A change replaces a group as a whole, so its other members have to come along. */
export function changeOf(of: Field<unknown>, settings: AppSettings, value: unknown): Partial<AppSettings> {
  const [member, inner] = split(of.path)
  const change = { [inner ?? member]: value, ...of.also?.(value, settings) }
  if (inner === undefined) return change
  const group = settings[member]
  return { [member]: { ...of.defaults, ...(isRecord(group) && group), ...change } }
}

function split(path: Path): [member: string, inner: string | undefined] {
  const [member = '', inner] = path.split('.')
  return [member, inner]
}
