interface Waiting {
  resolve(value: unknown): void
  reject(error: Error): void
  timer: NodeJS.Timeout
}

/**
 * Requests that wait for the answer with their number. Each is settled once: an answer that comes too late, or comes
 * again, is for nobody.
 */
export class PendingRequests {
  #last = 0
  readonly #waiting = new Map<number, Waiting>()

  get size(): number {
    return this.#waiting.size
  }

  get ids(): number[] {
    return [...this.#waiting.keys()]
  }

  /** A number for a message that wants no answer, where all messages are counted. */
  next(): number {
    this.#last += 1
    return this.#last
  }

  /**
   * Gives out the next number. The answer fails with `late` when nothing has come in time; as a function, it can also
   * tell the peer that nobody waits any more.
   */
  open<T = unknown>(
    timeoutMs: number,
    late: string | ((id: number) => Error),
  ): { id: number; answer: Promise<T> } {
    const id = this.next()
    const answer = new Promise<T>((resolve, reject) => {
      const tooLate = () => this.reject(id, typeof late === 'string' ? new Error(late) : late(id))
      const timer = setTimeout(tooLate, timeoutMs).unref()
      this.#waiting.set(id, { resolve: resolve as (value: unknown) => void, reject, timer })
    })
    // Whoever has stopped waiting must not bring the program down.
    answer.catch(() => {})
    return { id, answer }
  }

  /** False when nobody waits for it. */
  resolve(id: number, value: unknown): boolean {
    const request = this.#take(id)
    request?.resolve(value)
    return request !== undefined
  }

  reject(id: number, error: Error): boolean {
    const request = this.#take(id)
    request?.reject(error)
    return request !== undefined
  }

  /** For a peer that has gone. */
  rejectAll(error: Error): void {
    for (const id of this.ids) this.reject(id, error)
  }

  #take(id: number): Waiting | undefined {
    const request = this.#waiting.get(id)
    this.#waiting.delete(id)
    clearTimeout(request?.timer)
    return request
  }
}
