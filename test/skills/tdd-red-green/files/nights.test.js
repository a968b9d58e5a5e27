/*
 * Covers a single case: two neighbouring days within one month are one night apart.
 */
import assert from 'node:assert/strict'
import test from 'node:test'
import { nights } from './nights.js'

test('one night', () => {
  assert.equal(nights('2026-01-10', '2026-01-11'), 1)
})
