/*
 * Writes a value that the inspector reports as one line of source-like text. textOf works from the
 * preview that came with the value, and asks the inspector for the real properties only when a
 * member hides a further object or array. shortText then writes those members from their own
 * previews, and previewText writes what lies on the last level, where nothing more is fetched.
 * Both levels end in around, which adds the brackets and the class name.
 */
import type { Runtime } from 'node:inspector'
import { oneLine } from '../../../../../shared/base/text.ts'
import type { Inspector } from './inspector.ts'

const MAX_FUNCTION = 60

/** A value as the program's own language would write it, objects two levels deep. */
export async function textOf(value: Runtime.RemoteObject, inspector: Inspector): Promise<string> {
  const { objectId, preview } = value
  // What a preview has cut off may be a million members.
  if (!objectId || !preview || preview.overflow || !preview.properties.some(holdsMore))
    return shortText(value)
  const { result } = await inspector.send('Runtime.getProperties', {
    objectId,
    ownProperties: true,
    generatePreview: true,
  })
  // An object can own more than its preview shows, as an array owns its length. Keeping to the
  // previewed names gives the same members with or without the second request.
  const known = new Set(preview.properties.map(({ name }) => name))
  const members = result.filter(({ name }) => known.has(name))
  // An accessor comes back without a value, so it is shown as (…) and its getter is not run.
  return around(
    preview,
    members.map(({ name, value }) => [name, value ? shortText(value) : '(…)']),
  )
}

/**
 * No subtype means a plain object or a class instance. A map, a date or null has one, and is not
 * worth another request.
 */
const holdsMore = ({ type, subtype }: Runtime.PropertyPreview): boolean =>
  type === 'object' && (subtype === undefined || subtype === 'array')

function shortText({
  type,
  subtype,
  value,
  unserializableValue,
  description = '',
  preview,
}: Runtime.RemoteObject): string {
  if (type === 'string') return JSON.stringify(value)
  if (type === 'function') return oneLine(description, MAX_FUNCTION)
  // NaN, -0 and bigints exist only as unserializableValue, so that goes first. undefined has
  // neither that nor a description and falls through to String(value).
  if (type !== 'object' || subtype === 'null') return unserializableValue ?? (description || String(value))
  if (!preview || WHOLE_IN_WORDS.has(subtype ?? '')) return oneLine(description)
  return around(
    preview,
    preview.properties.map((member) => [member.name, previewText(member)]),
  )
}

/** Their description says all. */
const WHOLE_IN_WORDS = new Set(['date', 'regexp', 'error'])

function previewText({ type, subtype, value = '' }: Runtime.PropertyPreview): string {
  if (type === 'string') return JSON.stringify(value)
  if (type === 'function') return 'ƒ'
  if (type === 'accessor') return '(…)'
  // Only a plain object shrinks to {…}; an array or a class instance keeps its description, such
  // as Array(3).
  return type === 'object' && subtype === undefined && value === 'Object' ? '{…}' : value
}

/** The members between their brackets, behind the name of a class that says something. */
function around(
  { subtype, description = '', entries, overflow }: Runtime.ObjectPreview,
  members: readonly (readonly [name: string, value: string])[],
): string {
  const isList = subtype === 'array'
  // Maps and sets carry entries. A map of "a" to 1 becomes Map(1) {"a" => 1}, while a set's
  // entries have no key and show the value alone. In an array the index names are dropped but
  // others stay, as in [1, x: 2].
  const texts = entries
    ? entries.map(({ key, value }) =>
        [key, value].flatMap((each) => (each ? entryText(each) : [])).join(' => '),
      )
    : members.map(([name, value]) => (isList && /^\d+$/.test(name) ? value : `${name}: ${value}`))
  const inside = [...texts, ...(overflow ? ['…'] : [])].join(', ')
  if (isList) return `[${inside}]`
  return `${description === 'Object' ? '' : `${description} `}{${inside}}`
}

const entryText = ({ type, subtype, description = '' }: Runtime.ObjectPreview): string =>
  previewText({ name: '', type, subtype, value: description })
