import { valid } from 'semver'
import { parseRecord } from '../../../shared/base/parseRecord.ts'

/** The newest version, as `latest.json` of a feed describes it. `scripts/release.js` writes it. */
export interface Release {
  version: string
  notes: string
  /** The archive, which lies beside `latest.json`. */
  file: string
  /** In bytes. */
  size: number
  /** In hexadecimal digits. */
  sha512: string
}

const MAX_NOTES = 2000

/** Throws when the text describes no version that could be fetched and checked. */
export function parseRelease(text: string): Release {
  const { version, notes, file, size, sha512 } = parseRecord(text) ?? {}
  if (typeof version !== 'string' || valid(version) !== version)
    throw new Error('The update feed names no version.')
  if (typeof file !== 'string' || !/^\w[\w.+-]*$/.test(file))
    throw new Error('The update feed names no file that lies beside it.')
  if (typeof size !== 'number' || !Number.isSafeInteger(size) || size <= 0)
    throw new Error('The update feed does not tell how big its file is.')
  if (typeof sha512 !== 'string' || !/^[\da-f]{128}$/i.test(sha512))
    throw new Error('The update feed has no checksum for its file.')
  return {
    version,
    notes: typeof notes === 'string' ? notes.slice(0, MAX_NOTES) : '',
    file,
    size,
    sha512: sha512.toLowerCase(),
  }
}
