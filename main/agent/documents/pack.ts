import { closeSync, openSync, readFileSync, writeSync } from 'node:fs'
import { type ZipEntry, zipPieces } from '../../services/zip.ts'

export interface PackInput {
  /** The name that each file has in the archive, and where it lies. */
  files: { name: string; path: string }[]
  to: string
}

/** Writes an archive of these files, holding one at a time; tells how many of them could not be read. */
export function pack({ files, to }: PackInput): { unread: number } {
  let unread = 0
  function* entries(): Generator<ZipEntry> {
    for (const { name, path } of files) {
      let data: Uint8Array
      try {
        data = readFileSync(path)
      } catch {
        unread++
        continue
      }
      yield { name, data }
    }
  }

  const archive = openSync(to, 'w')
  try {
    for (const piece of zipPieces(entries(), { deflate: true }))
      for (let written = 0; written < piece.length; ) written += writeSync(archive, piece, written)
  } finally {
    closeSync(archive)
  }
  return { unread }
}
