import { crc32, deflateRawSync } from 'node:zlib'

export interface ZipEntry {
  /** With slashes on every system. */
  name: string
  data: string | Uint8Array
}

/** Names are in UTF-8. */
const FLAGS = 0x0800
const VERSION = 20

interface ZipOptions {
  now?: Date
  /** Compresses what becomes smaller by it. */
  deflate?: boolean
}

/** A ZIP archive of these entries, in their order. */
export const makeZip = (entries: readonly ZipEntry[], options?: ZipOptions): Buffer =>
  Buffer.concat([...zipPieces(entries, options)])

/** The same, piece by piece: an archive may be larger than what should be held in memory. */
export function* zipPieces(
  entries: Iterable<ZipEntry>,
  { now = new Date(), deflate = false }: ZipOptions = {},
): Generator<Buffer> {
  const directory: Buffer[] = []
  let count = 0
  let offset = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const data = Buffer.from(entry.data)
    const small = deflate ? deflateRawSync(data) : data
    const isDeflated = small.length < data.length
    const stored = isDeflated ? small : data
    // The same members stand before the file and in the directory at the end.
    const members = packed([
      [2, VERSION],
      [2, FLAGS],
      [2, isDeflated ? 8 : 0],
      [2, (now.getHours() << 11) | (now.getMinutes() << 5) | (now.getSeconds() >> 1)],
      [2, ((now.getFullYear() - 1980) << 9) | ((now.getMonth() + 1) << 5) | now.getDate()],
      [4, crc32(data)],
      [4, stored.length],
      [4, data.length],
      [2, name.length],
      [2, 0],
    ])
    const start = [
      [4, 0x02014b50],
      [2, VERSION],
    ] as const
    // No comment, the first disk, no attributes.
    const end = [
      [2, 0],
      [2, 0],
      [2, 0],
      [4, 0],
      [4, offset],
    ] as const
    directory.push(packed(start), members, packed(end), name)
    const head = Buffer.concat([packed([[4, 0x04034b50]]), members, name])
    yield head
    yield stored
    count++
    offset += head.length + stored.length
  }
  const size = directory.reduce((sum, part) => sum + part.length, 0)
  yield* directory
  yield packed([
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, count],
    [2, count],
    [4, size],
    [4, offset],
    [2, 0],
  ])
}

/** Numbers one behind the other, each with its bytes, the lowest first. */
function packed(members: readonly (readonly [bytes: 2 | 4, value: number])[]): Buffer {
  return Buffer.concat(
    members.map(([bytes, value]) => {
      const member = Buffer.alloc(bytes)
      member.writeUIntLE(value, 0, bytes)
      return member
    }),
  )
}
