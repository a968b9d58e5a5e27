import { takingTurns } from '../../../shared/base/async.ts'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { parseRecord } from '../../../shared/base/parseRecord.ts'
import { logLine } from '../../services/log/log.ts'
import { readNote, removeNote, writeLongNote } from './folderStore.ts'

/*
 * Earlier states of what is kept for a folder, newest first: a JSON list with one of them a line. So a new one is put
 * in front of megabytes that nobody has to read.
 */

const MAX_REVISIONS = 40
/** A larger note would not be read again. */
const MAX_BYTES = 2_000_000

interface Revision {
  version: number
  [member: string]: unknown
}

export const readHistory = (folder: string, name: string): Revision[] => revisionsIn(linesIn(folder, name))

const revisionsIn = (lines: readonly string[]): Revision[] =>
  lines
    .map(parseRecord)
    .filter((record): record is Revision => typeof record?.version === 'number')
    .sort((a, b) => b.version - a.version)

/** Whoever has made a revision goes on: this is much to write, and never fails. */
export const keepRevision = (folder: string, name: string, revision: Revision): Promise<void> =>
  changeLines(folder, name, (lines) => [JSON.stringify(revision), ...lines]).catch((error) =>
    logLine('warn', 'memory', `.varova/${name} could not be written: ${error}`),
  )

/** Changes what earlier states say. With none left the file goes. Fails when it can't be changed. */
export const changeHistory = (
  folder: string,
  name: string,
  step: (revisions: Revision[]) => Revision[],
): Promise<void> =>
  changeLines(folder, name, (lines) => step(revisionsIn(lines)).map((revision) => JSON.stringify(revision)))

const inTurn = takingTurns()

/** One change after another, each in a turn of its own. */
const changeLines = (folder: string, name: string, step: (lines: string[]) => string[]): Promise<void> =>
  inTurn(async () => {
    await new Promise((resolve) => setImmediate(resolve))
    const lines = fitting(step(linesIn(folder, name)))
    if (lines.length > 0) await writeLongNote(folder, name, `[\n${lines.join(',\n')}\n]`)
    else removeNote(folder, name)
  })

/** The newest, as many as there is room for. */
function fitting(lines: readonly string[]): string[] {
  let left = MAX_BYTES
  const end = lines.findIndex((line) => {
    left -= Buffer.byteLength(line) + 2
    return left < 0
  })
  return lines.slice(0, Math.min(MAX_REVISIONS, end < 0 ? MAX_REVISIONS : end))
}

/** Empty for a damaged file: no lesson is lost with it. */
function linesIn(folder: string, name: string): string[] {
  const text = readNote(folder, name) ?? ''
  const lines = text
    .split('\n')
    .slice(1, -1)
    .map((line) => line.replace(/,$/, ''))
  if (lines.every((line) => line.startsWith('{"') && line.endsWith('}'))) return lines
  try {
    // Somebody has laid it out anew.
    const raw: unknown = JSON.parse(text)
    return Array.isArray(raw) ? raw.filter(isRecord).map((record) => JSON.stringify(record)) : []
  } catch {
    return []
  }
}
