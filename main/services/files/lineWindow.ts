import { createReadStream } from 'node:fs'

export interface LineWindow {
  lines: string[]
  /** Whether the file goes on behind them. */
  goesOn: boolean
  /** How many lines the file has, where it ends before the first that was asked for. */
  endsAt?: number
}

const LINE_FEED = 10
const CHUNK_BYTES = 1024 * 1024

/**
 * Some lines of a file of any size, without holding more of it: `count` of them from the line `from` on, which counts
 * from 1. Ends earlier after `maxBytes`.
 */
export async function readLineWindow(
  path: string,
  { from, count, maxBytes }: { from: number; count: number; maxBytes: number },
  signal: AbortSignal,
): Promise<LineWindow> {
  const kept: Buffer[] = []
  let bytes = 0
  let toSkip = from - 1
  let toKeep = count
  const options = { highWaterMark: CHUNK_BYTES, signal }
  for await (const chunk of createReadStream(path, options) as AsyncIterable<Buffer>) {
    const start = behindLines(chunk, 0, toSkip)
    toSkip -= start.passed
    if (toSkip > 0) continue
    const end = behindLines(chunk, start.place, toKeep)
    toKeep -= end.passed
    kept.push(chunk.subarray(start.place, end.place))
    bytes += end.place - start.place
    if (toKeep === 0 || bytes >= maxBytes) break
  }
  // The last line has no line feed behind it.
  if (toSkip > 0) return { lines: [], goesOn: false, endsAt: from - toSkip }
  const lines = bytes === 0 ? [] : Buffer.concat(kept).toString('utf8').split('\n')
  // Behind the last line feed stands the next line.
  if (toKeep === 0) lines.pop()
  return { lines, goesOn: toKeep === 0 || bytes >= maxBytes }
}

/** The place behind so many line feeds, or the end, and how many there were. */
function behindLines(chunk: Buffer, from: number, count: number): { place: number; passed: number } {
  let place = from
  for (let passed = 0; passed < count; passed++) {
    const at = chunk.indexOf(LINE_FEED, place)
    if (at < 0) return { place: chunk.length, passed }
    place = at + 1
  }
  return { place, passed: count }
}
