// Runs in a thread of its own, from its text alone: it can import nothing of ours.
import { parentPort, workerData } from 'node:worker_threads'

/** @type {import('./regexTest.ts').RegexTask} */
const { pattern, flags, input, limit } = workerData

/** @type {import('./regexTest.ts').RegexReply} */
let reply
try {
  const expression = new RegExp(pattern, flags)
  reply = { lines: flags.includes('g') ? allMatches(expression) : firstMatch(expression) }
} catch (error) {
  reply = { error: error instanceof Error ? error.message : String(error) }
}
parentPort?.postMessage(reply)

/** @param {RegExp} expression */
function firstMatch(expression) {
  const match = expression.exec(input)
  return match ? [lineOf(match, 0)] : []
}

/** @param {RegExp} expression */
function allMatches(expression) {
  const lines = []
  for (const match of input.matchAll(expression)) {
    lines.push(lineOf(match, lines.length))
    if (lines.length === limit) break
  }
  return lines
}

/** @param {RegExpExecArray} match @param {number} at */
function lineOf({ 0: text, index, groups, ...rest }, at) {
  const numbered = Object.entries(rest)
    .filter(([key]) => /^\d+$/.test(key))
    .map(([, group]) => group)
  const took = numbered.some((group) => group !== undefined)
  const shown = numbered.map((group) => (group === undefined ? '—' : JSON.stringify(group)))
  const named = Object.entries(groups ?? {})
    .filter(([, group]) => group !== undefined)
    .map(([name, group]) => `${name}=${JSON.stringify(group)}`)
  return [
    `${at + 1}. @${index} ${JSON.stringify(text)}`,
    took ? ` groups:[${shown.join(', ')}]` : '',
    groups ? ` named:{${named.join(', ')}}` : '',
  ].join('')
}
