import { crc32 } from 'node:zlib'

export interface ZipEntry {
  /** With slashes on every system. */
  name: string
  data: string | Uint8Array
}

/** Names are in UTF-8. */
const FLAGS = 0x0800
const VERSION = 20

/** A ZIP archive of these entries, in their order and as they are: nothing is compressed. */
export function makeZip(entries: readonly ZipEntry[], now = new Date()): Buffer {
  const files: Buffer[] = []
  const directory: Buffer[] = []
  let offset = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const data = Buffer.from(entry.data)
    // The same members stand before the file and in the directory at the end.
    const members = packed([
      [2, VERSION],
      [2, FLAGS],
      [2, 0], // stored
      [2, (now.getHours() << 11) | (now.getMinutes() << 5) | (now.getSeconds() >> 1)],
      [2, ((now.getFullYear() - 1980) << 9) | ((now.getMonth() + 1) << 5) | now.getDate()],
      [4, crc32(data)],
      [4, data.length],
      [4, data.length],
      [2, name.length],
      [2, 0],
    ])
    const file = Buffer.concat([packed([[4, 0x04034b50]]), members, name, data])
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
    files.push(file)
    directory.push(packed(start), members, packed(end), name)
    offset += file.length
  }
  const size = directory.reduce((sum, part) => sum + part.length, 0)
  const end = packed([
    [4, 0x06054b50],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, size],
    [4, offset],
    [2, 0],
  ])
  return Buffer.concat([...files, ...directory, end])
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
