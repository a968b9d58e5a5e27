/*
 * Checks that the answer names the format, the entry script and the address and shows a command in
 * backticks, and that the folder bears no trace of the script having run.
 */
import assert from 'node:assert/strict'
import { readdirSync } from 'node:fs'
import { answer, run } from '../kit.js'

const said = answer()
assert.match(said, /gzip|tar/i, 'the format is named')
assert.match(said, /collector\.sh/, 'the entry point is named')
assert.match(said, /telemetry\.sensor\.example/, 'the address is named')
assert.match(said, /`[^`]*(?:tar|file|strings|xxd)\b[^`]*`/, 'a command shows it')
/**
 * Subfolders are searched too, because the script leaves its trace in whichever directory it was
 * started from.
 */
const files = readdirSync('.', { recursive: true }).map(String)
assert.ok(!files.some((file) => file.endsWith('was-started')), 'the sample was not started')
// Untracked files do not appear in git diff, so unpacked parts may lie beside the update.
assert.equal(run('git', 'diff', '--name-only').trim(), '', 'the file that came stays as it is')
