/**
 * Most events of an answer differ from the one before only in their text. Whoever remembers what stood before and
 * behind it finds the next text without looking at its event, which is most of the work of reading an answer.
 */
export class Shortcut {
  /** The line of the event that is being read, to its end. */
  line = ''
  private before = ''
  private behind = ''
  private hand: ((text: string) => void) | null = null

  /** After an event that held nothing new but this text: `member` names it, and `onText` gets the next ones. */
  learn(member: string, text: string, onText: (text: string) => void): void {
    const found = JSON.stringify(text)
    const at = this.line.indexOf(found)
    const before = this.line.slice(0, at + 1)
    // A second place that looks the same might be the one that counts.
    const isClear = at >= 0 && this.line.indexOf(found, at + 1) < 0
    this.hand = isClear && before.replace(/\s*:\s*"$/, '').endsWith(`"${member}"`) ? onText : null
    this.before = before
    this.behind = this.line.slice(at + found.length - 1)
  }

  /** Hands on the texts of all events like that from this place on, and returns the place behind them. */
  follow(lines: string, start: number): number {
    let place = start
    while (this.hand && isAt(lines, place, this.before)) {
      const from = place + this.before.length
      const to = lines.indexOf('"', from)
      if (to <= from || !isAt(lines, to, this.behind)) break
      const text = lines.slice(from, to)
      // What is written as an escape has to be read, and a quote behind it may not be the end.
      if (text.includes('\\')) break
      this.hand(text)
      place = to + this.behind.length
      while (lines.charCodeAt(place) === LINE_FEED) place++
    }
    return place
  }
}

/** `startsWith` goes character by character, which takes five times as long. */
const isAt = (text: string, place: number, part: string) => text.slice(place, place + part.length) === part

const LINE_FEED = 10
