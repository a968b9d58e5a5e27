/*
 * Measures how long taking and restoring a checkpoint lasts in a git repository of 50,000 files,
 * beside `git stash create` in the same place. The repository is built and committed once, then
 * two small changes are left in it for all rounds. The medians are returned as rows with the
 * figure to compare them against.
 */
import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { create, restore } from '../../main/services/checkpoints/index.ts'
import { median, ms, time } from '../support/timing.ts'

const FOLDERS = 500
const FILES_A_FOLDER = 100
const ROUNDS = 9

const run = promisify(execFile)

/** The first write of a run waits for its checkpoint, here in a large repository in which little has changed. */
export default async function checkpoints() {
  const root = mkdtempSync(join(tmpdir(), 'bench-checkpoints-'))
  // Kept outside the repository, so that the data of the checkpoints does not count among its
  // files.
  const userData = mkdtempSync(join(tmpdir(), 'bench-checkpoints-data-'))
  const bare = (...args: string[]) => run('git', ['-C', root, ...args])
  process.env.VAVEDI_TEST_USERDATA = userData
  try {
    for (let folder = 0; folder < FOLDERS; folder++) {
      mkdirSync(join(root, `part${folder}`))
      for (let file = 0; file < FILES_A_FOLDER; file++)
        writeFileSync(join(root, `part${folder}`, `${file}.ts`), `export const value = ${folder * file}\n`)
    }
    await bare('init', '-q')
    await bare('add', '.')
    // The name and address are given here because git may have none configured, and then it
    // refuses to commit.
    await bare('-c', 'user.name=Ada', '-c', 'user.email=ada@localhost', 'commit', '-qm', 'first')
    // Without a change to a tracked file, `git stash create` would have nothing to store.
    writeFileSync(join(root, 'part0/0.ts'), 'export const value = "mine"\n')
    writeFileSync(join(root, 'notes.txt'), 'untracked\n')

    const times = { stash: [] as number[], create: [] as number[], restore: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.stash.push(await time(() => bare('stash', 'create')))
      let id = ''
      // The id leaves the timed function by assignment, since `time` gives back the duration; the
      // restore needs it.
      times.create.push(await time(async () => ({ id } = await create(root, 'bench'))))
      times.restore.push(await time(() => restore(root, id)))
    }
    const [stash, taken, restored] = [times.stash, times.create, times.restore].map(median)
    const against = `git stash create: ${ms(stash)}`
    return [
      {
        what: `checkpoint of ${FOLDERS * FILES_A_FOLDER} files`,
        figure: ms(taken),
        against: `${against} (at most twice that)`,
      },
      { what: 'restore, nothing changed', figure: ms(restored), against },
    ]
  } finally {
    delete process.env.VAVEDI_TEST_USERDATA
    for (const folder of [root, userData]) rmSync(folder, { recursive: true })
  }
}
