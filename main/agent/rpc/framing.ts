const END_OF_HEAD = '\r\n\r\n'
/** No head is as long: what stands before it, such as lines of a log, may be. */
const MAX_HEAD = 64 * 1024
const MAX_MESSAGE = 64 * 1024 * 1024

/** A message with its length before it, in bytes, for language servers and debug adapters. Written in one piece. */
export function frame(message: unknown): Buffer {
  const body = JSON.stringify(message)
  return Buffer.from(`Content-Length: ${Buffer.byteLength(body)}${END_OF_HEAD}${body}`)
}

/** Takes the messages out of what a peer sends, however it is cut. What is no message is skipped. */
export class FrameReader {
  /** Joined once all of a message is there: joining at every piece would copy a long one thousands of times. */
  #pieces: Buffer[] = []
  #size = 0
  /** Bytes of the message that is being read; null while its head is. */
  #length: number | null = null

  /** The messages that are whole now. Throws at one that is too long: its peer has to go. */
  read(piece: Buffer): unknown[] {
    this.#pieces.push(piece)
    this.#size += piece.length
    const messages: unknown[] = []
    for (let body = this.#nextBody(); body; body = this.#nextBody()) {
      const message = parse(body)
      if (message !== undefined) messages.push(message)
    }
    return messages
  }

  #nextBody(): Buffer | null {
    while (this.#length === null) if (!this.#readHead()) return null
    if (this.#size < this.#length) return null
    const bytes = this.#joined()
    const body = bytes.subarray(0, this.#length)
    this.#keep(bytes.subarray(this.#length))
    this.#length = null
    return body
  }

  /** True when a head was there, whether it named a length or not. */
  #readHead(): boolean {
    const bytes = this.#joined()
    const end = bytes.indexOf(END_OF_HEAD)
    if (end < 0) {
      this.#keep(bytes.subarray(-MAX_HEAD))
      return false
    }
    const length = /Content-Length:\s*(\d+)/i.exec(bytes.toString('utf8', Math.max(0, end - MAX_HEAD), end))
    if (length) this.#length = Number(length[1])
    if ((this.#length ?? 0) > MAX_MESSAGE) throw new Error(`a message of ${this.#length} bytes is too long`)
    this.#keep(bytes.subarray(end + END_OF_HEAD.length))
    return true
  }

  #joined(): Buffer {
    return this.#pieces.length === 1 && this.#pieces[0] ? this.#pieces[0] : Buffer.concat(this.#pieces)
  }

  #keep(rest: Buffer): void {
    this.#pieces = [rest]
    this.#size = rest.length
  }
}

function parse(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString('utf8'))
  } catch {
    return undefined
  }
}
