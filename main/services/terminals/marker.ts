/**
 * A shell ends what it prints with where it stands then and how the command went. No program writes the character
 * around them by chance.
 */
const MARK = '\u0001'
export const marker = (folder: string, exitCode: string): string =>
  `${MARK}CWD:${folder}${MARK}EC:${exitCode}${MARK}`

const MAX_FOLDER = 4096
const WHOLE = new RegExp(`${MARK}CWD:([^${MARK}]{0,${MAX_FOLDER}})${MARK}EC:-?\\d+${MARK}`)
/** The end of a text that can still become a marker. */
const BEGUN = new RegExp(
  `${MARK}(?:$|C$|CW$|CWD$|CWD:[^${MARK}]{0,${MAX_FOLDER}}(?:$|${MARK}(?:$|E$|EC$|EC:-?\\d*$)))`,
)

/** Takes the marker out of a stream, however the stream is cut. */
export class MarkerReader {
  private held = ''

  /** The text that is none of the marker; with it the folder, once the marker is whole. */
  push(text: string): { text: string; folder?: string } {
    const all = this.held + text
    const found = WHOLE.exec(all)
    if (found) return { text: all.slice(0, found.index), folder: found[1] ?? '' }
    const begun = BEGUN.exec(all)?.index ?? all.length
    this.held = all.slice(begun)
    return { text: all.slice(0, begun) }
  }

  /** What was held back, when no marker has come of it. */
  rest(): string {
    return this.held
  }
}
