import { readFileSync, statSync } from 'node:fs'

/** A file's text without the blanks around it; empty when there is none to read. */
export function trimmedFile(path: string): string {
  try {
    // Reading anything but a file could wait for ever.
    return statSync(path).isFile() ? readFileSync(path, 'utf8').trim() : ''
  } catch {
    return ''
  }
}
