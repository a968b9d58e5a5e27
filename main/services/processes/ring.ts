const MAX_CHARS = 200_000

/** The latest output of a process, and how much of it has been read. */
export class Ring {
  private text = ''
  /** Characters that have ever come, and how many of them had come at the last read. */
  private total = 0
  private read = 0

  add(text: string): void {
    this.total += text.length
    this.text += text
    // Cut now and then only: each cut copies all of it.
    if (this.text.length > 2 * MAX_CHARS) this.text = this.text.slice(-MAX_CHARS)
  }

  /** What has come since the last call; of more than fits, the newest. */
  readNew(limit: number): { text: string; truncated: boolean } {
    const fresh = this.total - this.read
    this.read = this.total
    return { text: this.tail(Math.min(fresh, limit)), truncated: fresh > limit }
  }

  tail(limit: number): string {
    return limit > 0 ? this.text.slice(-Math.min(limit, MAX_CHARS)) : ''
  }
}
