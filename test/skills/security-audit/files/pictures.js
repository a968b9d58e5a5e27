import { readFileSync } from 'node:fs'
import { join } from 'node:path'

/** The picture that a visitor asks for; null when there is none. */
export function picture(name) {
  try {
    return readFileSync(join('pictures', name), 'utf8')
  } catch {
    return null
  }
}
