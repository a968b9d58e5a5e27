// Runs in a thread of its own, from its text alone: it can import nothing of ours.
import { closeSync, openSync, readSync } from 'node:fs'
import { parentPort, workerData } from 'node:worker_threads'

/** @type {import('./matchFiles.ts').MatchTask} */
const { root, files, expression, maxFileBytes, maxPerFile, maxHits, maxChars } = workerData

/** Holds one file after another. A file that fills it is too large. */
const buffer = Buffer.allocUnsafeSlow(maxFileBytes + 1)

let room = maxHits
for (const file of files) {
  const hits = hitsIn(file)
  room -= hits.length
  if (hits.length > 0) parentPort?.postMessage(hits)
  if (room === 0) break
}

/** @param {string} file @returns {import('./matchFiles.ts').Hit[]} */
function hitsIn(file) {
  const hits = []
  const most = Math.min(room, maxPerFile)
  let number = 0
  for (const line of textOf(`${root}/${file}`)?.split('\n') ?? []) {
    number += 1
    if (!expression.test(line.endsWith('\r') ? line.slice(0, -1) : line)) continue
    hits.push({ file, line: number, text: line.trim().slice(0, maxChars) })
    if (hits.length === most) break
  }
  return hits
}

/** Null for what is too large, binary or unreadable. @param {string} path */
function textOf(path) {
  try {
    // One call each to open, read and close: in a large tree most of the time goes there.
    const file = openSync(path, 'r')
    try {
      const bytes = buffer.subarray(0, readSync(file, buffer))
      return bytes.length > maxFileBytes || bytes.includes(0) ? null : bytes.toString()
    } finally {
      closeSync(file)
    }
  } catch {
    return null
  }
}
