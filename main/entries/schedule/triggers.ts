import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { ScheduleJob } from '../../../shared/schedule.ts'
import { logOnce } from '../../services/log/logOnce.ts'
import { runProgram } from '../../services/shell/runProgram.ts'
import { rememberFailure } from './store.ts'

/* What a job waits for, beside the clock. Times are measured from the end of its last run. */

const SETTLED_MS = 5000
const NEWER_MS = 1000
const CI_PAUSE_MS = 5 * 60_000
const CI_LIMIT_MS = 20_000

const lastEnd = ({ createdAt, lastRun, lastDurationMs = 0 }: ScheduleJob): number =>
  lastRun === undefined ? createdAt : lastRun + lastDurationMs

/** Whether what the job watches has changed since. */
export async function fileWatchFired(job: ScheduleJob, now: number): Promise<boolean> {
  const path = job.trigger?.path
  const since = lastEnd(job)
  if (!path || now - since <= SETTLED_MS) return false
  const found = await stat(resolve(job.workspace, path)).catch(() => null)
  return found !== null && found.mtimeMs > since + NEWER_MS
}

/** Whether the newest CI run of a repository has failed, and no job has heard of it yet. */
export async function ciFailureFired(job: ScheduleJob, now: number): Promise<boolean> {
  const repository = job.trigger?.path
  if (!repository || now - lastEnd(job) <= CI_PAUSE_MS) return false
  const query = ['--limit', '1', '--json', 'conclusion,databaseId']
  const { code, stdout, stderr } = await runProgram('gh', ['run', 'list', '--repo', repository, ...query], {
    cwd: job.workspace,
    // Its user has signed in there.
    env: process.env,
    timeoutMs: CI_LIMIT_MS,
  })
  if (code !== 0) {
    logOnce(
      'warn',
      'varova-schedule',
      `gh could not list the runs of ${repository}: ${stderr.trim().slice(0, 200)}`,
    )
    return false
  }
  const run = newestRun(stdout)
  return run?.conclusion === 'failure' && rememberFailure(`ci-${repository}-${run.databaseId}`)
}

function newestRun(text: string): { conclusion?: unknown; databaseId?: unknown } | undefined {
  try {
    return JSON.parse(text)[0]
  } catch {
    return undefined
  }
}
