/*
 * Tags the starting commit as v1.4 and puts three commits on top, each made by one replacement in
 * convert.js. The messages can tell less than the change: "Cleanup" renames an option.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'

const git = (/** @type {string[]} */ ...args) => execFileSync('git', args)
/** @param {string} message @param {string} from @param {string} to */
function commit(message, from, to) {
  // The old text must be in the file, and its first occurrence is replaced. Without it nothing
  // would change, and git commit would fail and stop the script.
  writeFileSync('convert.js', readFileSync('convert.js', 'utf8').replace(from, to))
  git('commit', '-qam', message)
}
git('tag', 'v1.4')
commit('Support semicolons', "line.split(',')", 'line.split(/[,;]/)')
commit('Cleanup', "after('--out')", "after('--target')")
commit('Fix rows with blanks at their end', '.trim().split', '.trimEnd().split')
