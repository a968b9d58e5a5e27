import type { IncomingMessage } from 'node:http'
import { isRecord } from '../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../shared/base/text.ts'
import { APP_VERSION } from '../../../shared/base/version.ts'
import { enqueueUserMessage } from '../../agent/engine/session/queue.ts'
import { aiComplete } from '../../agent/providers/complete.ts'
import { HttpError, readBody } from '../../services/net/request.ts'
import { exportSessionMarkdown } from '../../services/sessions/exports.ts'
import { createSession, list } from '../../services/sessions/store.ts'
import { getSettings } from '../../services/settings/store.ts'
import { liveRuns } from '../runs/liveRuns.ts'
import { activeOutsideRun, outsideRuns, sendToRun, startOutsideRun } from '../runs/start.ts'
import { jailedWorkspace } from './workspaceJail.ts'

const BODY_LIMIT = 2 * 1024 * 1024

export interface Reply {
  status?: number
  body: object
}

interface Asked {
  request: IncomingMessage
  /** What the path holds in the place that the route leaves open. */
  part: string
  server: { requests: number; uptimeSec: number }
}

/** What a script may ask for. The event stream is answered by the server itself. */
export const ROUTES: readonly [method: string, path: RegExp, answer: (asked: Asked) => Promise<Reply>][] = [
  ['GET', /^\/health$/, health],
  ['GET', /^\/models$/, models],
  ['GET', /^\/sessions$/, async () => ({ body: { ok: true, sessions: await list() } })],
  ['POST', /^\/sessions$/, newSession],
  ['GET', /^\/sessions\/([^/]+)\/export$/, exportSession],
  ['POST', /^\/channel\/(.*)$/s, sendMessage],
  ['POST', /^\/run$/, run],
  ['POST', /^\/abort$/, abort],
  ['POST', /^\/ai$/, complete],
]

async function health({ server }: Asked): Promise<Reply> {
  const workspace = getSettings().recentPaths[0] ?? null
  return { body: { ok: true, name: 'varova', version: APP_VERSION, workspace, ...server } }
}

async function models(): Promise<Reply> {
  const { model: active, providers } = getSettings()
  const remembered = Object.entries(providers).map(
    ([id, entry]) => [id, (entry?.lastModels ?? []).slice(0, 200)] as const,
  )
  const own = remembered.filter(([id]) => id === active.provider)
  const names = [active.model, ...[...own, ...remembered].flatMap(([, ids]) => ids)]
  return {
    body: {
      ok: true,
      active,
      models: [...new Set(names.filter(Boolean))],
      byProvider: Object.fromEntries(remembered),
    },
  }
}

async function newSession({ request }: Asked): Promise<Reply> {
  const { title } = await bodyOf(request)
  const { model, recentPaths } = getSettings()
  const [workspace] = recentPaths
  const { messages, todos, ...session } = await createSession({
    title: trimmedText(title) || 'API session',
    ...(workspace && { workspace }),
    model: `${model.provider}/${model.model}`,
  })
  return { body: { ok: true, session } }
}

async function exportSession({ part }: Asked): Promise<Reply> {
  const exported = await exportSessionMarkdown(part)
  return exported.ok ? { body: exported } : { status: 404, body: exported }
}

async function sendMessage({ request, part }: Asked): Promise<Reply> {
  const sessionId = part.trim()
  if (!sessionId) throw new HttpError(400, 'sessionId is required')
  const { text } = await bodyOf(request)
  if (!trimmedText(text)) throw new HttpError(400, 'text is required')
  const run = liveRuns().find((live) => live.sessionId === sessionId)
  const count = run ? sendToRun(run, String(text)) : enqueueUserMessage(sessionId, String(text))
  return { body: { ok: true, n: count } }
}

async function run({ request }: Asked): Promise<Reply> {
  const busy = refuseSecond()
  if (busy) return busy
  const { prompt, workspace } = await bodyOf(request)
  const task = trimmedText(prompt)
  if (!task) throw new HttpError(400, 'prompt is required')
  if (workspace !== undefined && typeof workspace !== 'string')
    throw new HttpError(400, 'workspace must be a string')
  const folder = workspace?.trim() ? await jailedWorkspace(workspace, getSettings()) : ''
  // Another may have begun while this one was read.
  const overtaken = refuseSecond()
  if (overtaken) return overtaken
  const started = startOutsideRun(task, folder)
  return { body: { ok: true, runId: started.id, sessionId: started.run.sessionId } }
}

function refuseSecond(): Reply | null {
  const active = activeOutsideRun()
  return active ? { status: 409, body: { ok: false, error: 'run in progress', runId: active.id } } : null
}

async function abort({ request }: Asked): Promise<Reply> {
  const { runId } = await bodyOf(request)
  const id = typeof runId === 'string' && runId ? runId : activeOutsideRun()?.id
  if (!id) throw new HttpError(404, 'no active run')
  const found = outsideRuns().find((one) => one.id === id)
  if (!found) throw new HttpError(404, 'unknown runId')
  if (found.isDone) return { body: { ok: true, runId: id, aborted: false, done: true } }
  found.run.stop()
  return { body: { ok: true, runId: id, aborted: true } }
}

async function complete({ request }: Asked): Promise<Reply> {
  const { prompt, system, maxTokens, temperature } = await bodyOf(request)
  if (!trimmedText(prompt)) throw new HttpError(400, 'prompt is required')
  const reply = await aiComplete({
    prompt: String(prompt),
    ...(typeof system === 'string' && { system }),
    ...(isNumber(maxTokens) && { maxTokens }),
    ...(isNumber(temperature) && { temperature }),
  })
  return { body: reply }
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

/** An empty body, or one that is no object, has no members. */
async function bodyOf(request: IncomingMessage): Promise<Record<string, unknown>> {
  const text = await readBody(request, BODY_LIMIT)
  if (text === null) throw new HttpError(413, 'payload too large (2MB limit)')
  try {
    const value: unknown = text.trim() ? JSON.parse(text) : {}
    return isRecord(value) ? value : {}
  } catch {
    throw new HttpError(400, 'invalid JSON body')
  }
}
