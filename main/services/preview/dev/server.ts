import { once } from 'node:events'
import { resolve } from 'node:path'
import { sleepAbortable, takingTurns, withTimeout } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { Reply } from '../../../../shared/bridge/member.ts'
import type { DevRuntime, DevStatus } from '../../../../shared/workspace/preview.ts'
import { killTree } from '../../shell/killTree.ts'
import { slots, tell } from '../slots.ts'
import { syncWatcher } from '../watcher.ts'
import { agentServers } from './agentServers.ts'
import { follow, startPlan } from './follow.ts'
import { devPlan } from './plan.ts'
import { probePort } from './ports.ts'

const GRACE_MS = 1500
const SHOWN_LINES = 80

/** One start or stop after another: a server that a second start has overtaken would belong to nobody. */
const inTurn = takingTurns()

/** Starts the project's own server, in place of the one that runs. Whoever calls has asked the user. */
export const devStart = (
  workspace: string,
  runtime: DevRuntime = 'npm',
): Promise<Reply<{ script: string }>> =>
  inTurn(async () => {
    const folder = resolve(workspace.trim())
    const plan = await devPlan(folder, runtime)
    if (typeof plan === 'string') return { ok: false, error: plan }
    await stop()
    const isTaken = plan.port !== null && (await probePort(plan.port, 200))
    try {
      const child = startPlan(plan, folder)
      const mark = runtime === 'npm' ? '' : `  [${runtime}]`
      follow(child, { plan, workspace: folder, firstLine: `$ ${plan.label}${mark}`, isTaken })
      return { ok: true, script: plan.script }
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  })

export const devStop = (): Promise<void> => inTurn(stop)

async function stop(): Promise<void> {
  const { dev } = slots
  slots.dev = null
  syncWatcher()
  if (!dev) return
  tell({ kind: 'dev', state: 'stopped', ...(dev.url && { url: dev.url }), ws: dev.workspace })
  if (!dev.child) return
  const closed = once(dev.child, 'close')
  killTree(dev.child, 'SIGTERM')
  await withTimeout(closed, GRACE_MS, 'LATE').catch(() => {})
  // Some of its tree may have let go of its output, and not have heard the first signal.
  killTree(dev.child)
}

export function devStatus(): DevStatus {
  const agentSources = agentServers()
  const agents = { agentUrls: agentSources.map(({ url }) => url), agentSources }
  const { dev } = slots
  if (!dev) return { running: false, state: 'idle', lines: [], ...agents }
  const { child, state, url, script, lines, startedAt } = dev
  return {
    running: child !== null,
    state,
    ...(url && { url }),
    script,
    lines: lines.slice(-SHOWN_LINES),
    startedAt,
    ...agents,
  }
}

/** Where the server that was started last can be reached, as soon as it has answered. */
export async function waitForDevUrl(
  budgetMs = 8000,
  signal: AbortSignal = new AbortController().signal,
): Promise<Reply<{ url: string }>> {
  const budget = Math.min(Math.max(budgetMs, 0), 120_000)
  const until = Date.now() + budget
  for (;;) {
    const { dev } = slots
    if (dev?.url) return { ok: true, url: dev.url }
    const last = dev?.lines.slice(-3).join(' ')
    if (dev?.state !== 'starting' || !dev.child) {
      const state = `dev server is ${dev?.state ?? 'idle'}`
      return {
        ok: false,
        error: last ? `${state} without a URL — ${last}` : `${state} and announced no preview URL`,
      }
    }
    if (Date.now() >= until) {
      const error = `no preview URL announced within ${budget} ms`
      return { ok: false, error: last ? `${error} — last log: ${last}` : error }
    }
    try {
      await sleepAbortable(150, signal)
    } catch (error) {
      return { ok: false, error: messageOf(error) }
    }
  }
}
