import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { stage } from '../../main/services/git/changes.ts'
import { status } from '../../main/services/git/status.ts'
import { listWorktrees } from '../../main/services/git/worktrees/list.ts'
import { median, time } from '../support/timing.ts'

const FOLDERS = 50
const FILES_A_FOLDER = 100
const ROUNDS = 41
const WORKTREES = 12

const run = promisify(execFile)

/** The page asks for the state of the repository after every change, beside the same question put to git itself. */
export default async function git() {
  const root = mkdtempSync(join(tmpdir(), 'bench-git-'))
  const bare = (...args: string[]) => run('git', ['-C', root, ...args])
  try {
    const write = (text: string, files: number) => {
      for (let n = 0; n < FOLDERS * files; n++)
        writeFileSync(join(root, `part${n % FOLDERS}`, `${Math.floor(n / FOLDERS)}.ts`), text)
    }
    for (let n = 0; n < FOLDERS; n++) mkdirSync(join(root, `part${n}`))
    write('export const value = 1\n', FILES_A_FOLDER)
    await bare('init', '-q')
    await bare('add', '.')
    await bare('-c', 'user.name=Ada', '-c', 'user.email=ada@localhost', 'commit', '-qm', 'first')
    write('export const value = 2\n', 10)

    const times = { ours: [] as number[], bare: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.ours.push(await time(() => status(root)))
      times.bare.push(await time(() => bare('status', '--porcelain=v1', '-b', '-z')))
    }
    const [ours, least] = [median(times.ours), median(times.bare)]

    for (let n = 1; n < WORKTREES; n++) {
      await bare('worktree', 'add', '-q', `${root}-${n}`, '-b', `work${n}`)
      // Git reads files as new as its index anew each time, until somebody's `git status` has noted that they are clean.
      await run('git', ['-C', `${root}-${n}`, 'status'])
    }
    const changed = (await status(root))?.changed.map(({ path }) => path) ?? []
    const staging = { ours: [] as number[], bare: [] as number[] }
    for (let round = 0; round < ROUNDS / 4; round++) {
      staging.ours.push(await time(() => stage(root, changed)))
      await bare('reset', '-q')
      staging.bare.push(await time(() => bare('add', '--', ...changed)))
      await bare('reset', '-q')
    }
    const [staged, added] = [median(staging.ours), median(staging.bare)]

    const lists: number[] = []
    for (let round = 0; round < ROUNDS / 4; round++) lists.push(await time(() => listWorktrees(root)))
    const list = median(lists)
    return [
      {
        what: `gitStatus, ${FOLDERS * 10} of ${FOLDERS * FILES_A_FOLDER} files changed`,
        figure: `${ours.toFixed(1)} ms`,
        against: `git status: ${least.toFixed(1)} ms: ${(ours - least).toFixed(1)} ms more (at most 10)`,
      },
      {
        what: `gitStage, ${changed.length} files`,
        figure: `${staged.toFixed(1)} ms`,
        against: `git add: ${added.toFixed(1)} ms: ${(staged / added).toFixed(1)} times as long (at most 2)`,
      },
      {
        what: `worktreeList, ${WORKTREES} worktrees`,
        figure: `${list.toFixed(1)} ms`,
        against: `git status: ${(list / least).toFixed(1)} times as long (at most 6)`,
      },
    ]
  } finally {
    for (let n = 1; n < WORKTREES; n++) rmSync(`${root}-${n}`, { recursive: true, force: true })
    rmSync(root, { recursive: true })
  }
}
