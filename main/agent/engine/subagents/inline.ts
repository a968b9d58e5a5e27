import { withTimeout } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { oneLine } from '../../../../shared/base/text.ts'
import type { ProviderCredentials } from '../../../../shared/models/info.ts'
import type { ModelConfig } from '../../../../shared/models/providers.ts'
import type { AgentEvent } from '../../../../shared/run/events.ts'
import type { SubagentToolCall } from '../../../../shared/run/subagents.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import { getAgent } from '../../prompts/specialists.ts'
import { resolveRoleModel } from '../../providers/routing.ts'
import type { ToolContext } from '../../toolkit/context.ts'
import { offeredToolDefs } from '../../tools/definitions.ts'
import { gate } from '../approval/gate.ts'
import { credentialsFor } from '../credentials.ts'
import { agentLoop } from '../loop/agentLoop.ts'
import type { LoopResult, PassSteps } from '../loop/types.ts'
import { currentMode, type Run } from '../run/run.ts'
import { makeCtx } from '../run/toolContext.ts'
import { subagentTimeoutMs } from '../runLimits.ts'
import {
  abortSubagent,
  failSubagent,
  finishSubagent,
  progressSubagent,
  recordSubagentToolCall,
  startSubagent,
} from './ledger.ts'

export interface Assignment {
  agentId: string
  /** One line, for people. */
  description: string
  prompt: string
  /** All that it needs stands in the prompt: it gets no tools. */
  withoutTools?: true
}

const MAX_TURNS = 24
const MAX_ANSWER = 12_000

/**
 * Has a specialist work on a part of the run's task, in a conversation of its own. There is an answer in every case:
 * its last words, or why there are none.
 */
export async function runSubagent(
  run: Run,
  assignment: Assignment,
  background?: { signal: AbortSignal },
): Promise<string> {
  const { agentId, description, prompt, withoutTools } = assignment
  const { workspace, mcpServers, params } = run
  const role = getAgent(agentId)
  const maxTurns = currentMode(run) === 'fullAccess' ? 2 * MAX_TURNS : MAX_TURNS
  const { id } = startSubagent({
    label: role.name,
    role: agentId,
    description,
    prompt,
    total: maxTurns,
    workspace,
    sessionId: params.sessionId,
    background: background !== undefined,
  })

  const overtime = new AbortController()
  const signal = AbortSignal.any([run.signal, overtime.signal, ...(background ? [background.signal] : [])])
  const limit = subagentTimeoutMs()
  const progress = new Progress(run, id, role.name, maxTurns)
  try {
    const pass = agentLoop(run, {
      system: `You are ${role.name}, part of the Varova agent team.\n${role.prompt}\nCurrent workspace: ${workspace}`,
      messages: [{ role: 'user', text: `Task: ${description}\n\n${prompt}` }],
      tools: withoutTools ? [] : offeredToolDefs(mcpServers, 'full'),
      ctx: subagentContext(run, signal),
      maxTurns,
      silent: { ...modelFor(run, agentId), signal, steps: progress.hear },
    })
    const late = `subagent exceeded its ${limit}ms wall-clock budget`
    const result = await withTimeout(pass, limit, late, () => overtime.abort())
    progress.report(failureOf(result) ? 'failed' : 'done')
    return close(id, result)
  } catch (failure) {
    const reason = messageOf(failure)
    failSubagent(id, reason, overtime.signal.aborted || undefined)
    return noAnswer(`failed: ${redactSecrets(reason)}`)
  }
}

const ROUTES: Readonly<Record<string, 'plan' | 'search' | 'edit'>> = {
  spec: 'plan',
  architect: 'plan',
  docs: 'plan',
  explore: 'search',
  'web-research': 'search',
  implement: 'edit',
  refactor: 'edit',
}

/** The model that the user has named for this kind of work, else the run's. */
function modelFor(run: Run, agent: string): { model: ModelConfig; creds: ProviderCredentials } {
  const { model } = run.params
  const role = ROUTES[agent]
  const named = role && resolveRoleModel(role, run.settings, model)
  if (!role || !named?.reason.startsWith('explicit')) return { model, creds: credentialsFor(run, model) }
  const { provider, model: name } = named.model
  run.sink.emit({ type: 'role_route', role, agent, provider, model: name, reason: named.reason })
  return { model: named.model, creds: credentialsFor(run, named.model, named) }
}

/** The tools of the run, without those callbacks that need somebody to talk to. */
function subagentContext(run: Run, signal: AbortSignal): ToolContext {
  const { askUser, onPlan, ...ctx } = makeCtx(run)
  return {
    ...ctx,
    signal,
    emit: () => {},
    // Its time may be up before the user has answered.
    approve: async (request) => (await gate(run, request, true)) && !signal.aborted,
  }
}

const FAILURES: Partial<Record<LoopResult['stopReason'], string>> = {
  error: 'model stream ended with an error',
  context_full: 'the conversation outgrew the model',
  refusal: 'the model refused to go on',
}

const failureOf = ({ stopReason, aborted }: LoopResult): string | undefined =>
  aborted ? 'was aborted' : FAILURES[stopReason]

/** Writes down how the subagent ended, and returns what its parent reads. */
function close(id: string, result: LoopResult): string {
  const failure = failureOf(result)
  const answer = result.finalText.trim().slice(0, MAX_ANSWER) || noAnswer(failure)
  if (result.aborted) abortSubagent(id)
  else if (failure) failSubagent(id, failure)
  else finishSubagent(id, answer)
  return answer
}

const noAnswer = (why?: string): string =>
  why
    ? `(subagent ${why.slice(0, MAX_ANSWER - 100)} — retry with a narrower prompt or fewer steps)`
    : '(subagent produced no output — retry with a narrower prompt or more explicit instructions)'

const MAX_DETAIL = 48

/** Tells the user and the ledger what a subagent is doing. */
class Progress {
  private turn = 1
  private thoughtIn = 0
  private readonly calls = new Map<string, SubagentToolCall>()

  constructor(
    private readonly run: Run,
    private readonly id: string,
    private readonly name: string,
    private readonly total: number,
  ) {}

  readonly hear: PassSteps = (event, turn) => {
    this.turn = turn
    if (event.type === 'tool_start') this.callBegins(event)
    if (event.type === 'tool_result') this.callEnds(event)
    if (event.type !== 'think_delta' || this.thoughtIn === turn) return
    this.thoughtIn = turn
    this.report('thinking')
  }

  report(step: string): void {
    const { id, total, run } = this
    const label = this.name.toLowerCase()
    const done = Math.min(this.turn, total)
    run.sink.notice('progress', `\n⎿ [${label} ${done}/${total}] ${step}\n`)
    // Few need all their turns, but whoever is done has none to come.
    run.sink.emit({ type: 'subagent_progress', id, label, done: step === 'done' ? total : done, total, step })
    progressSubagent(id, done, total, step)
  }

  private callBegins({ toolCallId, name, args }: Extract<AgentEvent, { type: 'tool_start' }>): void {
    const call = { toolCallId, name, input: JSON.stringify(args), status: 'running', at: Date.now() } as const
    this.calls.set(toolCallId, call)
    this.report(`tool:${name}${detailOf(args)}`)
    recordSubagentToolCall(this.id, call)
  }

  private callEnds({ toolCallId, ok, output }: Extract<AgentEvent, { type: 'tool_result' }>): void {
    const call = this.calls.get(toolCallId)
    if (call) recordSubagentToolCall(this.id, { ...call, status: ok ? 'done' : 'error', output })
  }
}

/** The first text among the arguments says best what a call is about. */
function detailOf(args: object): string {
  const texts = Object.values(args).flatMap((value) => (typeof value === 'string' ? [oneLine(value)] : []))
  const detail = redactSecrets(texts.find(Boolean) ?? '')
  if (!detail) return ''
  return detail.length > MAX_DETAIL ? ` ${detail.slice(0, MAX_DETAIL)}…` : ` ${detail}`
}
