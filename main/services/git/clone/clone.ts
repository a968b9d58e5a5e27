import { mkdir, rm } from 'node:fs/promises'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { CloneProgress, CloneResult } from '../../../../shared/workspace/git.ts'
import { errorCode } from '../../files/errorCode.ts'
import { redactCredentials } from '../../safety/redact.ts'
import { type ProgramRun, runProgram } from '../../shell/runProgram.ts'
import { manners } from '../run.ts'
import { type CloneFault, type ClonePlan, planClone } from './options.ts'

const TIMEOUT_MS = 600_000
const GRACE_MS = 2000
const LINE_EVERY_MS = 250
const MAX_LINE = 200
const MAX_REASON = 400

type Tell = (progress: CloneProgress) => void

/**
 * Clones a repository into a new folder, and tells how far it is. A clone that fails leaves no folder behind. Never
 * rejects.
 */
export async function cloneRepo(options: unknown, tell: Tell, signal?: AbortSignal): Promise<CloneResult> {
  const plan = await planClone(options, signal)
  const end = 'error' in plan ? plan : await carryOut(plan, tell, signal)
  if ('error' in end) {
    const { error, detail, projectPath } = end
    const place = projectPath !== undefined && { projectPath }
    tell({ step: 'error', message: detail, done: 0, total: 1, error, ...place })
    return { ok: false, error, detail, ...place }
  }
  const { path: projectPath } = end
  tell({ step: 'done', message: `Repository cloned to ${projectPath}`, done: 1, total: 1, projectPath })
  return { ok: true, projectPath }
}

/** Gives the plan back when it is carried out. */
async function carryOut(plan: ClonePlan, tell: Tell, signal?: AbortSignal): Promise<ClonePlan | CloneFault> {
  const { path } = plan
  try {
    // Made by us alone: of two clones into one folder, the one that fails must not take the other's away.
    await mkdir(path)
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') return notStarted(error)
    const detail = `A file or folder already exists at ${path}. Choose another name or remove it first.`
    return { error: 'exists', detail, projectPath: path }
  }
  const fault = await runClone(plan, tell, signal).then((run) => faultOf(run, signal), notStarted)
  if (!fault) return plan
  await rm(path, { recursive: true, force: true, maxRetries: 3 }).catch(() => {})
  return fault
}

const notStarted = (error: unknown): CloneFault => ({
  error: 'clone_failed',
  detail: `Clone could not be started: ${redactCredentials(messageOf(error))}`,
})

function runClone({ url, branch, parent, name }: ClonePlan, tell: Tell, signal?: AbortSignal) {
  const say = (message: string) => tell({ step: 'git', message, done: 0, total: 1 })
  say(`Cloning ${redactCredentials(url)}…`)
  const args = ['clone', '--progress', ...(branch ? ['--branch', branch] : []), '--', url, name]
  return runProgram('git', args, {
    cwd: parent,
    // Nobody could answer a question for a password.
    env: { ...process.env, ...manners(), GIT_ASKPASS: '', GCM_INTERACTIVE: 'never' },
    timeoutMs: TIMEOUT_MS,
    graceMs: GRACE_MS,
    signal,
    onLine: steadily(say),
  })
}

/** Lines that say how far the clone is always get through; of the others, those that don't follow too closely. */
function steadily(say: (line: string) => void): (line: string) => void {
  let last = 0
  return (text) => {
    const line = redactCredentials(text).trim().slice(0, MAX_LINE)
    const isDue = Date.now() - last >= LINE_EVERY_MS
    if (!line || !(isDue || /100%|Receiving objects|Resolving deltas/i.test(line))) return
    last = Date.now()
    say(line)
  }
}

function faultOf({ ended, code, stderr }: ProgramRun, signal?: AbortSignal): CloneFault | null {
  if (ended === 'abort' || signal?.aborted)
    return { error: 'cancelled', detail: 'Clone cancelled. Any partial checkout was removed.' }
  if (ended === 'timeout') {
    const detail = `Clone timed out after ${TIMEOUT_MS / 1000} seconds. Check your network and retry.`
    return { error: 'timeout', detail }
  }
  if (code === 0) return null
  const detail = `git clone failed: ${reasonIn(stderr)}. Check the URL, branch and your network access.`
  return { error: 'clone_failed', detail }
}

/** The first line that is no progress. */
function reasonIn(stderr: string): string {
  const lines = redactCredentials(stderr).split(/[\r\n]+/)
  const reason = lines.find((line) => line.trim() && !PROGRESS.test(line))
  return reason?.trim().slice(0, MAX_REASON) ?? 'git clone exited with an error'
}

const PROGRESS = /^(?:Cloning into |remote: |[A-Z]\w+ \w+: +\d)/
