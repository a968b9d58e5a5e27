import { randomUUID } from 'node:crypto'

const STRING_OR_NUMBER = /"([^"\\]*(?:\\.[^"\\]*)*)"(\s*:)?|-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?/g

/**
 * A JSON text with a change in it. Whatever was not touched stays as it was written: parsed alone, "1.0" would become 1,
 * long numbers would lose digits, and names that are numbers would move to the front.
 */
export function changedJson<T>(text: string, indent: number, change: (value: unknown) => T): [string, T] {
  const mark = randomUUID()
  const guarded = text.replace(STRING_OR_NUMBER, (token, name?: string, colon?: string) => {
    if (name !== undefined) return colon && /^\d+$/.test(name) ? `"${mark}${name}"${colon}` : token
    return String(Number(token)) === token ? token : `"${mark}${token}"`
  })
  const value: unknown = JSON.parse(guarded)
  const result = change(value)
  const written = JSON.stringify(value, null, indent).replace(
    new RegExp(`"${mark}([^"]*)"(:)?`, 'g'),
    (_, token: string, colon?: string) => (colon ? `"${token}":` : token),
  )
  return [written, result]
}
