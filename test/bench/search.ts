/*
 * Builds a tree of small source files and times three search tools on it, each beside the ripgrep
 * call that asks the same. Tools run through the dispatcher with their arguments as JSON. The rows
 * are measured one after another, so that searches don't compete for the disk.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { executeTool } from '../../main/agent/tools/dispatch.ts'
import { runProgram } from '../../main/services/shell/runProgram.ts'
import { rgAvailable } from '../../main/services/shell/versionOf.ts'
import { median, time } from '../support/timing.ts'
import { toolContext } from '../support/toolContext.ts'

const FOLDERS = 1000
const FILES_A_FOLDER = 50
const ROUNDS = 9

/** The tools that look through a whole tree, beside ripgrep on the same one. */
export default async function search() {
  const tree = mkdtempSync(join(tmpdir(), 'bench-search-'))
  try {
    // No line contains "needle", so a search for it finds nothing to stop at early.
    const lines = Array.from({ length: 40 }, (_, index) => `export const value${index} = compute(${index})\n`)
    for (let folder = 0; folder < FOLDERS; folder++) {
      // The 1000 folders spread over 50 areas, 20 in each: part51 lies in area1. The glob below
      // therefore fits 20 files.
      const path = join(tree, `area${folder % 50}`, `part${folder}`)
      mkdirSync(path, { recursive: true })
      for (let file = 0; file < FILES_A_FOLDER; file++)
        writeFileSync(join(path, `${file}.ts`), lines.join(''))
    }
    const { ctx } = toolContext(tree)
    // Gives back a function, so nothing runs until `row` times it.
    const tool = (name: string, args: object) => () => executeTool(name, JSON.stringify(args), ctx)
    // The working directory matters for `-g`, whose pattern with slashes counts from there.
    const rg = (...args: string[]) => runProgram('rg', [...args, tree], { cwd: tree, timeoutMs: 60_000 })
    return [
      await row('search_files, no match', tool('search_files', { pattern: 'needle\\w+' }), () =>
        rg('-ni', 'needle\\w+'),
      ),
      await row('glob_files', tool('glob_files', { pattern: 'area1/*/7.ts' }), () =>
        rg('--files', '-g', 'area1/*/7.ts'),
      ),
      await row('code_search', tool('code_search', { query: 'needle' }), () => rg('-l', 'needle')),
    ]
  } finally {
    rmSync(tree, { recursive: true })
  }
}

async function row(what: string, ours: () => Promise<unknown>, ripgrep: () => Promise<unknown>) {
  const hasRipgrep = await rgAvailable()
  const times: { ours: number; ripgrep: number }[] = []
  // Both take turns within a round, so a slow spell of the machine hits both. Without ripgrep a 0
  // is noted, which the row then leaves out.
  for (let round = 0; round < ROUNDS; round++)
    times.push({ ours: await time(ours), ripgrep: hasRipgrep ? await time(ripgrep) : 0 })
  const [mine, theirs] = [median(times.map((each) => each.ours)), median(times.map((each) => each.ripgrep))]
  return {
    what: `${what}, in a tree of ${FOLDERS * FILES_A_FOLDER} files`,
    figure: `${mine.toFixed(0)} ms`,
    against: hasRipgrep
      ? `rg: ${theirs.toFixed(0)} ms: ${(mine / theirs).toFixed(2)} times (at most 2)`
      : 'rg is not installed',
  }
}
