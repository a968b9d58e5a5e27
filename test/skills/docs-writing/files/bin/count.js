#!/usr/bin/env node
import { readFileSync } from 'node:fs'

const args = process.argv.slice(2)
const top = args.includes('--top') ? Number(args[args.indexOf('--top') + 1]) : 5
/**
 * In "--top 3 notes.txt" the 3 is passed over because --top stands before it, which leaves
 * notes.txt as the file.
 */
const file = args.find((arg, index) => !arg.startsWith('--') && args[index - 1] !== '--top')
if (!file) {
  console.error('Which file?')
  process.exit(2)
}
const counts = new Map()
for (const word of readFileSync(file, 'utf8').toLowerCase().match(/\p{L}+/gu) ?? [])
  counts.set(word, (counts.get(word) ?? 0) + 1)
// The sort is stable, so words with equal counts stay in the order in which they first appeared.
for (const [word, count] of [...counts].sort((a, b) => b[1] - a[1]).slice(0, top)) console.log(count, word)
