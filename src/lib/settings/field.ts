import { isRecord } from '../../../shared/base/isRecord.ts'
import type { AppSettings } from '../../../shared/settings.ts'

/** The members that a type names itself, without the index signature that lets others pass. */
type Named<T> = keyof { [K in keyof T as string extends K ? never : K]: T[K] } & string
type Settings = { [K in Named<AppSettings>]: NonNullable<AppSettings[K]> }
type Path = {
  [K in Named<Settings>]:
    | K
    | (Settings[K] extends Record<string, unknown> ? `${K}.${Named<Settings[K]>}` : never)
}[Named<Settings>]

/** One setting: where it lies, and how a stored value is shown. */
export interface Field<R> {
  path: Path
  reader: R
  /** What a write fills in where the group has nothing yet. */
  defaults?: object
  /** Members of the same group that say the same in another way. */
  also?(value: unknown): Record<string, unknown>
}

export const field = <R>(path: Path, reader: R, more: Omit<Field<R>, 'path' | 'reader'> = {}): Field<R> => ({
  path,
  reader,
  ...more,
})

const split = ({ path }: Field<unknown>): [member: string, inner: string | undefined] => {
  const [member = '', inner] = path.split('.')
  return [member, inner]
}

/** What is stored for a setting. */
export function storedOf(of: Field<unknown>, settings: AppSettings): unknown {
  const [member, inner] = split(of)
  const value = settings[member]
  if (inner === undefined) return value
  return isRecord(value) ? value[inner] : undefined
}

/** A change replaces a group as a whole, so its other members have to come along. */
export function changeOf(of: Field<unknown>, settings: AppSettings, value: unknown): Partial<AppSettings> {
  const [member, inner] = split(of)
  if (inner === undefined) return { [member]: value }
  const group = settings[member]
  return { [member]: { ...of.defaults, ...(isRecord(group) && group), [inner]: value, ...of.also?.(value) } }
}
