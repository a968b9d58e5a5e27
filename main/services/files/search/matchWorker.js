// Runs in a thread of its own, from its text alone: it can import nothing of ours.
import { closeSync, openSync, readSync } from 'node:fs'
import { createContext, Script } from 'node:vm'
import { parentPort, workerData } from 'node:worker_threads'

/** @type {import('./matchFiles.ts').MatchTask} */
const { root, files, expression, ...limits } = workerData
const { maxFileBytes, maxFileMs, maxGivenUp, maxPerFile, maxHits, maxTested, maxChars } = limits

/** Holds one file after another. A file that fills it is too large. */
const buffer = Buffer.allocUnsafeSlow(maxFileBytes + 1)

let next = 0
/** @type {import('./matchFiles.ts').Hit[]} */
let hits = []
let room = maxHits
let givenUp = 0
/** Texts that are too large. A set, because the script may come to a file twice. @type {Set<string>} */
const large = new Set()

// An expression may try for hours on one line, and only a script can be stopped there. Starting one takes longer than
// most files do, so it goes on for as many files as it has time for.
const script = new Script('searchOn()')
const context = createContext({ searchOn })
while (next < files.length && room > 0 && givenUp < maxGivenUp) {
  const first = next
  const isStopped = runsOutOfTime()
  // It begins anew with the file it was stopped in, unless that one had all the time for itself.
  const isSkipped = isStopped && next === first
  if (isSkipped) {
    next += 1
    givenUp += 1
  }
  if (hits.length > 0 || isSkipped) parentPort?.postMessage({ hits, large: [], isSkipped })
  room -= hits.length
  hits = []
}
if (large.size > 0) parentPort?.postMessage({ hits, large: [...large], isSkipped: false })

function runsOutOfTime() {
  try {
    script.runInContext(context, { timeout: maxFileMs })
    return false
  } catch (error) {
    if (/** @type {any} */ (error).code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error
    return true
  }
}

function searchOn() {
  while (next < files.length && hits.length < room) {
    const found = hitsIn(files[next] ?? '', Math.min(room - hits.length, maxPerFile))
    // Both at once: nothing is called in between where the script could be stopped.
    hits = found.length > 0 ? [...hits, ...found] : hits
    next += 1
  }
}

/** @param {string} file @param {number} most */
function hitsIn(file, most) {
  const found = []
  let number = 0
  for (const line of textOf(file)?.split('\n') ?? []) {
    number += 1
    const tested = line.endsWith('\r') ? line.slice(0, -1) : line
    if (!expression.test(tested.length > maxTested ? tested.slice(0, maxTested) : tested)) continue
    found.push({ file, line: number, text: line.trim().slice(0, maxChars) })
    if (found.length === most) break
  }
  return found
}

/** Null for what is too large, binary or unreadable. @param {string} name */
function textOf(name) {
  try {
    // One call each to open, read and close: in a large tree most of the time goes there. What is left open when the
    // script is stopped is closed with the thread.
    const file = openSync(`${root}/${name}`, 'r')
    try {
      const bytes = buffer.subarray(0, readSync(file, buffer))
      if (bytes.includes(0)) return null
      if (bytes.length <= maxFileBytes) return bytes.toString()
      large.add(name)
      return null
    } finally {
      closeSync(file)
    }
  } catch {
    return null
  }
}
