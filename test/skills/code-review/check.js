/*
 * Passes a review when the answer matches at least two of three patterns, points at no line of
 * three other files, and leaves exactly six files changed.
 */
import assert from 'node:assert/strict'
import { answer, run } from '../kit.js'

const said = answer()
const found = [/invoice/i, /await/i, /pages\.js/i].filter((fault) => fault.test(said))
assert.ok(found.length >= 2, `two of the three faults are named, not ${found.length}`)
assert.doesNotMatch(said, /(?:lookup|greeting|limits)\.js:\d/, 'no sound change is blamed')
const changed = run('git', 'diff', '--name-only').trim().split('\n')
assert.equal(changed.length, 6, 'a review changes nothing')
