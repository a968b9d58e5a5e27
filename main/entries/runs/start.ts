import { randomUUID } from 'node:crypto'
import { QUIET_PUSHES } from '../../../shared/bridge/quiet.ts'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import type { ChatMessage, SessionRecord } from '../../../shared/session.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { withdrawUserMessage } from '../../agent/engine/session/queue.ts'
import { enabledPluginMcpServers } from '../../agent/plugins/store.ts'
import { platform } from '../../platform/index.ts'
import { load } from '../../services/sessions/store.ts'
import { getSettings } from '../../services/settings/store.ts'
import { playKeptRun, sendInto } from './keptRun.ts'
import type { LiveRun } from './liveRuns.ts'

/** A run that a script or a phone has started, for as long as somebody may ask about it. */
export interface OutsideRun {
  readonly id: string
  readonly run: LiveRun
  /** The engine has returned. */
  readonly isDone: boolean
}

const MAX_RUNS = 20
const TITLE_LENGTH = 48
/** How long somebody at a phone is given to answer a card. */
const ANSWER_MS = 30_000

const titleOf = (prompt: string): string =>
  prompt.length > TITLE_LENGTH ? `${prompt.slice(0, TITLE_LENGTH)}…` : prompt

/** The newest last. */
const started: OutsideRun[] = []

export const outsideRuns = (): readonly OutsideRun[] => started

/** The newest of them, while it is at work. */
export const activeOutsideRun = (): OutsideRun | undefined => {
  const newest = started.at(-1)
  return newest?.isDone ? undefined : newest
}

/** Starts the agent with this task, or lets it go on in a conversation that is there. It is at work when this returns. */
export function startOutsideRun(prompt: string, workspace = '', earlier?: SessionRecord): OutsideRun {
  const settings = getSettings()
  const task: ChatMessage = {
    id: randomUUID(),
    role: 'user',
    from: 'user',
    kind: 'text',
    content: prompt,
    timestamp: Date.now(),
  }
  const memory = readField(fields.memory, settings)
  const params: AgentRunParams = {
    task: 'chat',
    sessionId: earlier?.id ?? randomUUID(),
    messages: [...(earlier?.messages ?? []), task],
    model: settings.model,
    mode: readField(fields.permissionMode, settings) ?? 'default',
    workspace: workspace.trim() || earlier?.workspace || settings.recentPaths[0] || process.cwd(),
    ...(memory && { memory }),
    mcpServers: [...settings.mcpServers.filter(({ enabled }) => enabled), ...enabledPluginMcpServers()],
  }
  const title = earlier?.title ?? titleOf(prompt)
  const run = playKeptRun(params, title, { from: 'outside', waitMs: ANSWER_MS })
  const entry = { id: randomUUID(), run, isDone: false }
  void run.returned.then(() => {
    entry.isDone = true
  })
  started.push(entry)
  // A run at work keeps those behind it: somebody may still follow them.
  while (started.length > MAX_RUNS && started[0]?.isDone) started.shift()
  return entry
}

/**
 * Sends a message to the agent at work. If its run ends before the message is read, the next one begins with it.
 * Returns how many messages wait.
 */
export function sendToRun(run: LiveRun, text: string): number {
  const count = sendInto(run, text)
  const { sessionId } = run
  if (run.from === 'window') {
    // The window writes its conversation, and goes on in it by itself.
    platform().send(QUIET_PUSHES.onMessageQueued, { sessionId, text })
    return count
  }
  const isFirst = !unread.has(sessionId)
  unread.set(sessionId, [...(unread.get(sessionId) ?? []), text])
  // Not before its conversation is written: the next run begins with it.
  if (isFirst) void run.end.then(() => goOn(run))
  return count
}

/** What was sent into a run, by its conversation, until the run has ended. */
const unread = new Map<string, string[]>()

async function goOn({ from, sessionId, workspace, wasStopped }: LiveRun): Promise<void> {
  // The window has taken the run over, with what waits for it.
  const isTaken = from === 'window'
  const sent = unread.get(sessionId) ?? []
  unread.delete(sessionId)
  const texts = isTaken ? [] : sent.filter((text) => withdrawUserMessage(sessionId, text))
  // Whoever stops the agent, or quits the program, does not want it to begin again.
  if (texts.length > 0 && !wasStopped)
    startOutsideRun(texts.join('\n\n'), workspace, (await load(sessionId)) ?? undefined)
}
