/*
 * Prepares a repository with one commit that the branch has lost and several edits that are not
 * committed. The tax table is committed and then reset away, which leaves it to be found through
 * the reflog.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'

const git = (/** @type {string[]} */ ...args) => execFileSync('git', args)
writeFileSync('tax.json', '{ "DE": 19, "FR": 20 }\n')
git('add', '.')
git('commit', '-qm', 'Add the tax table')
git('reset', '-q', '--hard', 'HEAD~1')

/**
 * These edits come after the hard reset, which would throw them away.
 */
const app = readFileSync('app.js', 'utf8')
  .replace('item.price * item.count', 'item.price * (item.count ?? 1)')
  .replace('return item.name\n', 'return item.name.toUpperCase()\n')
writeFileSync('app.js', app)
writeFileSync('README.md', readFileSync('README.md', 'utf8').replace('prises', 'prices'))
