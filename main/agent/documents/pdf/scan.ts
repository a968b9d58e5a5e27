import { inflateRawSync, inflateSync } from 'node:zlib'

/* Looks for text in a PDF without regard to how the file is built: what is left to do with a broken one. */

export interface PdfScan {
  /** What the streams hold, unpacked, in the order of the file. */
  contents: string[]
  /** Streams that were found. */
  streams: number
  /** Whatever looked like a stream and gave no text. */
  skipped: number
}

const PDF_READ_STREAM_MAX = 12 * 1024 * 1024
const MAX_FOUND = 400
/** A small file may unpack to gigabytes. */
const MAX_UNPACKED = 64 * 1024 * 1024
/** How far before its keyword the description of a stream is looked for. */
const WINDOW = 400

const HOLDS_NO_TEXT =
  /\/Type[\s\0]*\/(?:XRef|ObjStm)(?!\w)|\/Subtype[\s\0]*\/Image(?!\w)|\/(?:DCTDecode|JPXDecode|CCITTFaxDecode|JBIG2Decode|RunLengthDecode|LZWDecode|ASCII85Decode|Crypt)(?!\w)/
const HAS_FILTER = /\/Filter(?!\w)/

export function pdfScanStreams(bytes: Uint8Array): PdfScan {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const scan: PdfScan = { contents: [], streams: 0, skipped: 0 }
  let unpacked = 0
  let position = 0
  while (scan.streams + scan.skipped < MAX_FOUND) {
    const keyword = file.indexOf('stream', position, 'latin1')
    if (keyword === -1) break
    position = keyword + 'stream'.length
    const dictionary = file.toString('latin1', Math.max(0, keyword - WINDOW), keyword)
    if (!dictionary.trimEnd().endsWith('>>') || HOLDS_NO_TEXT.test(dictionary)) {
      scan.skipped += 1
      continue
    }
    const start = afterLineEnd(file, position)
    const end = file.indexOf('endstream', start, 'latin1')
    if (end === -1) break
    position = end + 'endstream'.length
    scan.streams += 1
    const content = contentOf(file.subarray(start, end), dictionary, MAX_UNPACKED - unpacked)
    if (content === null) scan.skipped += 1
    else scan.contents.push(content)
    unpacked += content?.length ?? 0
  }
  return scan
}

function afterLineEnd(file: Buffer, at: number): number {
  const afterReturn = file[at] === 0x0d ? at + 1 : at
  return file[afterReturn] === 0x0a ? afterReturn + 1 : afterReturn
}

function contentOf(body: Buffer, dictionary: string, room: number): string | null {
  if (body.length > PDF_READ_STREAM_MAX) return null
  if (dictionary.includes('/FlateDecode')) return inflated(body, room)?.toString('latin1') ?? null
  return HAS_FILTER.test(dictionary) || body.length > room ? null : body.toString('latin1')
}

function inflated(body: Buffer, room: number): Buffer | null {
  // Some writers leave out the two bytes in front.
  for (const inflate of [inflateSync, inflateRawSync]) {
    try {
      return inflate(body, { maxOutputLength: Math.max(1, room) })
    } catch {}
  }
  return null
}

/** The texts that page contents write as they are, a line for each block. Letters that are numbered glyphs stay unread. */
export function pdfTextFromContent(contents: readonly string[]): string {
  return contents
    .flatMap((content) => [...textBlocks(content)].map(textOfBlock))
    .filter((line) => line.trim() !== '')
    .join('\n')
}

function* textBlocks(content: string): Generator<string> {
  let end = 0
  for (;;) {
    const start = content.indexOf('BT', end)
    end = start === -1 ? -1 : content.indexOf('ET', start + 2)
    if (end === -1) return
    yield content.slice(start + 2, end)
    end += 2
  }
}

const LITERAL = /\(([^()\\]*(?:\\[\s\S][^()\\]*)*)\)/g

const textOfBlock = (block: string): string =>
  Array.from(block.matchAll(LITERAL), ([, body = '']) => pdfUnescape(body)).join('')

const ESCAPES: Record<string, string> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' }

export const pdfUnescape = (body: string): string =>
  body.replace(/\\(?:([0-7]{1,3})|([\s\S]))/g, (_, octal?: string, character = '') =>
    octal ? String.fromCharCode(Number.parseInt(octal, 8)) : (ESCAPES[character] ?? character),
  )
