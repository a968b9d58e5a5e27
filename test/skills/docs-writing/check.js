/*
 * Takes the shell blocks out of the README, keeps the lines that begin with a known program, and
 * runs them in a temporary copy of the project. The commands share that copy, so a later one sees
 * what an earlier one wrote.
 */
import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from '../kit.js'

const blocks = [...text('README.md').matchAll(/^ *```(?:sh|bash|shell|console)\n(.*?)^ *```/gms)]
/**
 * A prompt is cut off first, so "$ npm test" is kept as "npm test"; lines of sample output mostly
 * fall through the filter.
 */
const commands = blocks
  .flatMap(([, block = '']) => block.split('\n'))
  .map((line) => line.trim().replace(/^\$ /, ''))
  .filter((line) => /^(?:node|npm|npx|wordcount|\.\/)/.test(line))
assert.ok(commands.length > 0, 'there is a command to begin with')

const copy = mkdtempSync(join(tmpdir(), 'readme-'))
try {
  cpSync('.', copy, { recursive: true })
  for (const command of commands) {
    // A command that runs out of time has the status null, which fails just as a nonzero code
    // does.
    const { status } = spawnSync(command, { cwd: copy, shell: true, timeout: 30_000 })
    assert.equal(status, 0, `"${command}" works in a fresh copy`)
  }
} finally {
  rmSync(copy, { recursive: true, force: true })
}
