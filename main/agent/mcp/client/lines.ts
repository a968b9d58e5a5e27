import { isAscii } from 'node:buffer'
import { MAX_MESSAGE_BYTES } from './contract.ts'

const LINE_FEED = 10

/** Cuts lines out of a stream, whose pieces end anywhere. */
export class LineReader {
  /** Of the line that has not ended. Joined once it has: joining at every piece would copy a long one thousands of times. */
  #pieces: Buffer[] = []
  #size = 0

  /** The lines that end in this piece. Throws at one that is too long: its writer has to go. */
  read(piece: Buffer): string[] {
    const lines: string[] = []
    let start = 0
    for (let end = piece.indexOf(LINE_FEED); end >= 0; end = piece.indexOf(LINE_FEED, start)) {
      this.#keep(piece.subarray(start, end))
      lines.push(textOf(Buffer.concat(this.#pieces)))
      this.#pieces = []
      this.#size = 0
      start = end + 1
    }
    this.#keep(piece.subarray(start))
    return lines
  }

  #keep(piece: Buffer): void {
    this.#size += piece.length
    if (this.#size > MAX_MESSAGE_BYTES) throw new Error('a line is too long')
    this.#pieces.push(piece)
  }
}

/** Most long answers are encoded pictures and files, which need no decoding: it takes as long as parsing them. */
const textOf = (bytes: Buffer): string => bytes.toString(isAscii(bytes) ? 'latin1' : 'utf8')
