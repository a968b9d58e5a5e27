import { withTimeout } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { splitPictures } from '../../../../shared/run/pictures.ts'
import type { SubagentRecord } from '../../../../shared/run/subagents.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { mcpCallTool } from '../../mcp/gateway.ts'
import { getAgent } from '../../prompts/specialists.ts'
import { refCreds } from '../../providers/routing.ts'
import { streamTurn } from '../../providers/turn.ts'
import type { ProviderMessage, ProviderToolCall, StopReason, StreamArgs } from '../../providers/types.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { offeredToolDefs } from '../../tools/definitions.ts'
import { executeTool } from '../../tools/dispatch.ts'
import { assembleCalls, type PendingCalls } from '../calls/assemble.ts'
import { prepareCall } from '../calls/prepare.ts'
import {
  abortSubagent,
  failSubagent,
  finishSubagent,
  progressSubagent,
  recordSubagentToolCall,
} from './ledger.ts'
import { buildSubagentSystemPrompt } from './standalonePrompt.ts'

/* A subagent that belongs to no run: it works with the model of the settings, and nobody is there to allow anything. */

export const MAX_TURNS = 12
const MAX_CHARS = 12_000

export type Outcome =
  { ok: true; result: string } | { ok: false; error: string; timedOut?: true; aborted?: true }

interface Terms {
  ms: number
  /** Opens the message that its time was up. */
  who: string
  signal: AbortSignal
  progress?: (done: number, step: string) => void
}

/** Has the subagent of a row do its work within its time, and closes the row. It never rejects. */
export async function workOff(row: SubagentRecord, { ms, who, signal, progress }: Terms): Promise<Outcome> {
  const overtime = new AbortController()
  const report = (done: number, step: string) => {
    progressSubagent(row.id, done, MAX_TURNS, step)
    progress?.(done, step)
  }
  try {
    const work = runStandaloneSubagent(row, AbortSignal.any([signal, overtime.signal]), report)
    const result = await withTimeout(work, ms, `${who} timed out after ${ms}ms`, () => overtime.abort())
    finishSubagent(row.id, result)
    return { ok: true, result }
  } catch (failure) {
    const error = messageOf(failure)
    if (signal.aborted) {
      abortSubagent(row.id)
      return { ok: false, error: `Subagent "${row.label}" was aborted by the parent.`, aborted: true }
    }
    const timedOut = overtime.signal.aborted
    failSubagent(row.id, error, timedOut || undefined)
    return { ok: false, error, ...(timedOut && { timedOut }) }
  }
}

/** The subagent's last words. Throws when it cannot work, or is stopped. */
async function runStandaloneSubagent(
  row: SubagentRecord,
  signal: AbortSignal,
  report: (done: number, step: string) => void,
): Promise<string> {
  const settings = getSettings()
  const { model } = settings
  if (!model.model) throw new Error('No model configured — set one in Settings → AI providers.')
  const role = getAgent(row.role)
  const tools = offeredToolDefs([], 'full')
  const workspace = row.workspace || process.cwd()
  const ctx: ToolContext = {
    workspace,
    sessionId: row.sessionId || `subagent-${row.id}`,
    signal,
    mcpServers: [],
    emit: () => {},
    approve: async () => false,
    denyHint:
      'This subagent was started again on its own, and nobody is there to allow that. Do what you can without it, and say what is left to do.',
    fullAccess: false,
    callMcpTool: mcpCallTool,
  }
  const messages: ProviderMessage[] = [{ role: 'user', text: `Task: ${row.description}\n\n${row.prompt}` }]
  const request = {
    model,
    ...refCreds(settings, model),
    system: buildSubagentSystemPrompt({
      role,
      tools,
      profile: readField(fields.toolProfile, settings),
      workspace,
    }),
    messages,
    tools,
    signal,
    promptCaching: false,
    maxRetries: 0,
  }

  report(0, 'start')
  for (let turn = 1; turn <= MAX_TURNS; turn++) {
    const answer = await ask(request)
    const { text = '', toolCalls = [] } = answer
    if (toolCalls.length === 0) {
      report(MAX_TURNS, 'done')
      return text.trim().slice(0, MAX_CHARS) || '(subagent produced no output)'
    }
    messages.push(answer)
    for (const call of toolCalls) {
      signal.throwIfAborted()
      messages.push(await answerCall(row.id, ctx, call))
    }
    report(turn, `${toolCalls.length > 1 ? 'calls' : 'call'}:${toolCalls.map(({ name }) => name).join(',')}`)
  }
  return '(subagent reached its step limit)'
}

const UNANSWERED: ReadonlySet<StopReason> = new Set(['refusal', 'content_filter', 'context_full'])

type Request = Omit<StreamArgs, 'onText' | 'onToolUse'>

async function ask(request: Request): Promise<Extract<ProviderMessage, { role: 'assistant' }>> {
  const pending: PendingCalls = new Map()
  let said = ''
  const { stopReason, kept } = await streamTurn({
    ...request,
    onText: (piece) => (said += piece),
    onToolUse: (id, name, args) => pending.set(id, { name, args }),
  })
  if (UNANSWERED.has(stopReason)) throw new Error('Model call failed during subagent run.')
  const { text, calls } = assembleCalls(pending, said, request.tools)
  return { role: 'assistant', ...(text && { text }), toolCalls: calls, ...(kept && { kept }) }
}

async function answerCall(id: string, ctx: ToolContext, call: ProviderToolCall): Promise<ProviderMessage> {
  const { name, args } = call
  const shown = { toolCallId: call.id, name, input: JSON.stringify(prepareCall(call).parsed), at: Date.now() }
  recordSubagentToolCall(id, { ...shown, status: 'running' })
  const { ok, output } = await executeTool(name, args, ctx)
  const { text, images } = splitPictures(output)
  recordSubagentToolCall(id, { ...shown, status: ok ? 'done' : 'error', output: text })
  return {
    role: 'tool_result',
    callId: call.id,
    content: text.slice(0, MAX_CHARS),
    isError: !ok,
    ...(images.length > 0 && { images }),
  }
}
