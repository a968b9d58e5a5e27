/*
 * Turns the comma-separated lines of a file into a JSON array of rows and tells how many there
 * were.
 */
import { readFileSync, writeFileSync } from 'node:fs'

const [file, ...args] = process.argv.slice(2)
/**
 * Gives the argument after an option: "--out a.json" yields a.json. Without the option it is
 * undefined, and out.json serves below.
 */
const after = (name) => (args.includes(name) ? args[args.indexOf(name) + 1] : undefined)
const rows = readFileSync(file, 'utf8').trim().split('\n').map((line) => line.split(','))
writeFileSync(after('--out') ?? 'out.json', JSON.stringify(rows))
if (!args.includes('--quiet')) console.log(`${rows.length} rows`)
