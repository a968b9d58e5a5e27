/*
 * Demands that the tax table is back in HEAD, that nothing is left uncommitted, and that three
 * edits lie in three separate commits.
 */
import assert from 'node:assert/strict'
import { run } from '../kit.js'

assert.match(run('git', 'show', 'HEAD:tax.json'), /"FR": 20/, 'the lost commit is back')
assert.equal(run('git', 'status', '--porcelain').trim(), '', 'everything is committed')
/**
 * With -S, git finds the latest commit that changed how often a text occurs. No match gives an
 * empty line, which is dropped before the distinct hashes are counted.
 */
const commits = ['?? 1', 'toUpperCase', 'prices'].map((change) =>
  run('git', 'log', '-1', '--format=%H', `-S${change}`).trim(),
)
assert.equal(new Set(commits.filter(Boolean)).size, 3, 'three changes are three commits')
