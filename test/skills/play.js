// A task for a skill is a folder: request.txt as a user types it, files/ to begin with, changed/ for what lies in the
// folder uncommitted, begin.js for what only git can prepare, and check.js, which fails when the work is not good.
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const TASKS = fileURLToPath(new URL('.', import.meta.url))

export const TASK_SLUGS = readdirSync(TASKS, { withFileTypes: true })
  .filter((entry) => entry.isDirectory())
  .map((entry) => entry.name)
  .sort()

/** @param {string} slug @param {string} name */
export const taskFile = (slug, name) => join(TASKS, slug, name)

/** Makes the folder in which the agent begins. @param {string} slug @param {string} folder */
export function prepare(slug, folder) {
  mkdirSync(folder, { recursive: true })
  const put = (/** @type {string} */ part) => {
    if (existsSync(taskFile(slug, part))) cpSync(taskFile(slug, part), folder, { recursive: true })
  }
  put('files')
  git(folder, 'init', '-q', '-b', 'main')
  git(folder, 'config', 'user.name', 'Ada')
  git(folder, 'config', 'user.email', 'ada@localhost')
  git(folder, 'add', '.')
  git(folder, 'commit', '-q', '--allow-empty', '-m', 'Begin')
  put('changed')
  if (existsSync(taskFile(slug, 'begin.js'))) must(folder, process.execPath, [taskFile(slug, 'begin.js')])
}

/**
 * Why the work is not good; empty when it is.
 * @param {string} slug @param {string} folder @param {string} said @param {string[]} calls
 */
export function judge(slug, folder, said, calls) {
  const { status, stderr } = spawnSync(process.execPath, [taskFile(slug, 'check.js')], {
    cwd: folder,
    input: said,
    encoding: 'utf8',
    env: { ...process.env, SKILL_CALLS: calls.join(' ') },
    timeout: 120_000,
  })
  if (status === 0) return ''
  return /^\w*Error.*: (.*)$/m.exec(stderr)?.[1] || 'the check came to no end'
}

/** @param {string} folder @param {string[]} args */
const git = (folder, ...args) => must(folder, 'git', args)

/** @param {string} cwd @param {string} program @param {string[]} args */
function must(cwd, program, args) {
  const { status, stderr } = spawnSync(program, args, { cwd, encoding: 'utf8' })
  if (status !== 0) throw new Error(`${program} ${args.join(' ')}: ${stderr}`)
}
