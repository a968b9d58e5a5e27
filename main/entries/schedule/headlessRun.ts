import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { oneLine } from '../../../shared/base/text.ts'
import type { AgentEvent } from '../../../shared/run/events.ts'
import type { AgentRunParams } from '../../../shared/run/run.ts'
import type { ScheduleJob } from '../../../shared/schedule.ts'
import { readField } from '../../../shared/settings/field.ts'
import { fields } from '../../../shared/settings/fields.ts'
import { timeLimit } from '../../services/net/timeLimit.ts'
import { getSettings } from '../../services/settings/store.ts'
import { playKeptRun } from '../runs/keptRun.ts'
import { watchRuns } from '../runs/liveRuns.ts'

const LIMIT_MS = 30 * 60_000
const MAX_TEXT = 65_536
const MAX_SUMMARY = 500
const MAX_RESULT = 200

export interface HeadlessRunResult {
  ok: boolean
  summary: string
  sessionId: string
  error?: string
}

/** What a job may do at most, whatever the settings say. */
const MODES = {
  read: { mode: 'default', taskMode: 'review' },
  autoEdit: { mode: 'autoEdit' },
  fullAccess: { mode: 'fullAccess' },
} as const satisfies Record<ScheduleJob['mode'], Partial<AgentRunParams>>

/** Has the agent do a job with nobody there: whatever would need a word of the user is refused. Never rejects. */
export async function runHeadlessAgent(
  { name, prompt, workspace, mode, model: own }: ScheduleJob,
  signal: AbortSignal,
  limitMs = LIMIT_MS,
): Promise<HeadlessRunResult> {
  const sessionId = randomUUID()
  const settings = getSettings()
  const model = own?.model ? own : settings.model
  // A tool would make a folder that is gone anew, and the job would look done.
  const missing = !model.model
    ? 'no model configured'
    : !existsSync(workspace) && `the folder is gone: ${workspace}`
  if (missing) return { ok: false, sessionId, summary: missing, error: missing }
  const memory = readField(fields.memory, settings)
  let text = ''
  let error = ''
  function hear(event: AgentEvent): void {
    if (event.type === 'error') error = event.message
    if (text.length >= MAX_TEXT) return
    if (event.type === 'text_delta') text += event.text
    if (event.type === 'message_end') text += '\n'
    if (event.type === 'tool_result')
      text += `\n[tool${event.ok ? '' : '-error'}] ${event.output.slice(0, MAX_RESULT)}\n`
  }

  const stopHearing = watchRuns({ heard: (run, event) => run.sessionId === sessionId && hear(event) })
  const run = playKeptRun(
    {
      task: 'chat',
      sessionId,
      messages: [
        {
          id: randomUUID(),
          role: 'user',
          from: 'user',
          kind: 'text',
          content: prompt,
          timestamp: Date.now(),
        },
      ],
      model,
      workspace,
      ...MODES[mode],
      modeIsCeiling: true,
      ...(memory && { memory }),
    },
    name,
    { from: 'schedule', waitMs: 0 },
  )
  const limit = timeLimit(limitMs, signal)
  const stop = () => run.stop()
  limit.addEventListener('abort', stop)
  if (limit.aborted) stop()
  await run.end
  limit.removeEventListener('abort', stop)
  stopHearing()
  // The user may also have opened its conversation and stopped it there, or have quit the program.
  const wasStopped = limit.aborted || run.wasStopped
  const summary = oneLine(text) || error || (wasStopped ? 'run aborted' : '')
  return {
    ok: !wasStopped && error === '',
    summary: summary.slice(0, MAX_SUMMARY),
    sessionId,
    ...(error && { error }),
  }
}
