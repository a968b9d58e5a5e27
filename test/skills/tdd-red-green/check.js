/*
 * Tries the mended function across a month and a year, then puts the starting source back for a
 * moment to see whether the project's own tests notice.
 */
import assert from 'node:assert/strict'
import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { before, load, text } from '../kit.js'

const { nights } = await load('nights.js')
assert.equal(nights('2026-01-30', '2026-02-02'), 3, 'the fault is mended')
assert.equal(nights('2025-12-31', '2026-01-01'), 1, 'over the end of a year too')
/**
 * The tests run in a new process, so they read nights.js from the disk and not the module loaded
 * above.
 */
const passes = () => spawnSync('npm', ['test'], { shell: true, timeout: 60_000 }).status === 0
assert.ok(passes(), 'all tests pass')

const mended = text('nights.js')
writeFileSync('nights.js', before('nights.js'))
/**
 * The outcome is only kept here and asserted after the mended source is back, so a failing check
 * does not leave the old one behind.
 */
const stillPasses = passes()
writeFileSync('nights.js', mended)
assert.ok(!stillPasses, 'a test fails when the fault comes back')
