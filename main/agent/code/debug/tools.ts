/*
 * Gives the agent its debugger tools: each checks its arguments, calls the session functions and
 * turns their answer into text. The session itself lives in session.ts, so the tools share it
 * without passing it along, and debug_start has to come before the others have a program to act
 * on. Starting a program needs the user's approval. Expressions from debug_eval and debug_step
 * both go through evaluateOrAsk, which tries to look first and asks the user only when something
 * may change.
 */
import { existsSync } from 'node:fs'
import { basename } from 'node:path'
import { isRecord } from '../../../../shared/base/isRecord.ts'
import { trimmedText } from '../../../../shared/base/text.ts'
import { readField } from '../../../../shared/settings/field.ts'
import { fields } from '../../../../shared/settings/fields.ts'
import { classifyCommand } from '../../../services/safety/risk.ts'
import { getSettings } from '../../../services/settings/store.ts'
import { getRunGates } from '../../gates/runGates.ts'
import { asNumber, asString } from '../../toolkit/args.ts'
import {
  denied,
  fail,
  ok,
  type ToolArgs,
  type ToolContext,
  type ToolExecutor,
  type ToolOutcome,
} from '../../toolkit/context.ts'
import { coreFail } from '../../toolkit/failures.ts'
import { resolveInWorkspace } from '../../toolkit/paths.ts'
import { missingAdapter } from './adapters.ts'
import type { DebugPosition, DebugVariable } from './evidence.ts'
import type { Breakpoint } from './handshake.ts'
import { onlyLooks, wouldChange } from './looks.ts'
import {
  DEBUG_STEPS,
  debugActive,
  debugEval,
  debugEvidence,
  debugStart,
  debugState,
  debugStep,
  debugStop,
  type EvalResult,
  MAX_EXPRESSION,
  rootCauseSummary,
} from './session.ts'
import { STOP_WAIT_MS } from './stops.ts'

const MAX_BREAKPOINTS = 20
const MAX_ARGS = 20
/**
 * currentStack hands over up to 24 variables, so a full list is cut further here: to 16 after a
 * start or a step, and to 20 when the state is asked for.
 */
const SHOWN = 16
const SHOWN_IN_STATE = 20
const MARKED_STOPS = 10

export const debugTools: Record<string, ToolExecutor> = {
  debug_start: debugStartTool,
  debug_state: debugStateTool,
  debug_eval: debugEvalTool,
  debug_step: debugStepTool,
  debug_stop: debugStopTool,
}

async function debugStartTool(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // debugStart would end the running session to make room for the new one, so the refusal has to
  // come before it.
  if (debugActive())
    return fail('A debug session is already active — call debug_stop first (one session per run).')
  const kind = asString(args.kind).trim().toLowerCase() === 'python' ? 'python' : 'node'
  const program = resolveInWorkspace(asString(args.program).trim(), ctx)
  if (program === '')
    return fail('Missing required parameter: program (absolute or workspace-relative path to the script).')
  if (!existsSync(program)) return fail(`Program not found: ${program}`)
  // This stands before the approval, so that the user is not asked about a program that cannot be
  // started anyway.
  const isolation = readField(fields.isolation, getSettings())
  if (isolation !== null)
    return coreFail(
      'debug_start',
      `the user keeps commands away from this machine (isolation "${isolation.profile}"), and a debugger cannot reach a program there; nothing was started`,
      'use run_command, or ask the user to set the isolation profile to "none"',
    )

  // The cut comes before the entries are checked, so unusable ones use up places too: of 25
  // entries the first 20 are read, and if 3 of those name no place, 17 breakpoints remain.
  const breakpoints = listOf(args.breakpoints)
    .slice(0, MAX_BREAKPOINTS)
    .flatMap((entry) => breakpointOf(entry, ctx))
  const programArgs = listOf(args.args).slice(0, MAX_ARGS).map(asString)
  const launch = [kind, program, ...programArgs].join(' ')
  // A condition is code that runs inside the program whenever its line is reached. It is therefore
  // listed in the approval beside the launch, and a dangerous one sets force.
  const conditions = breakpoints.flatMap(({ file, line, condition }) =>
    condition ? `Evaluates at ${basename(file)}:${line}: ${condition}` : [],
  )
  // Looked up before the approval, so that the user agrees to the install along with the launch.
  const install = await missingAdapter(kind)
  const allowed = await ctx.approve({
    kind: 'command',
    title: 'Debug program (runs it under a debugger)',
    detail: [launch, ...(install ? [`Installs debugpy first: ${install}`] : []), ...conditions].join('\n'),
    payload: { command: `debug_start ${launch}`, cwd: ctx.workspace },
    force: conditions.some(isDangerous),
  })
  if (!allowed) return denied(ctx)

  // The workspace is passed as cwd because debugStart would otherwise run the program in its own
  // folder, and its relative paths would lead elsewhere.
  const started = await debugStart({ kind, program, args: programArgs, breakpoints, cwd: ctx.workspace })
  if (!started.ok) return fail(`debug_start: ${started.error}${started.note ? ` (${started.note})` : ''}`)
  return ok(
    [
      `Debugger attached (${kind}). PAUSED at:`,
      `  ${placeOf(started.position)}`,
      '',
      'Live variables (top scope):',
      ...valuesOf(started.variables, SHOWN),
      '',
      'Use debug_eval to inspect expressions, debug_step to move (continue/next/stepIn/stepOut), debug_stop when done — the full state trail is kept as root-cause evidence.',
    ].join('\n'),
  )
}

async function debugStateTool(): Promise<ToolOutcome> {
  const state = await debugState()
  if (!state.ok) return fail(`debug_state: ${state.error}`)
  return ok(
    [`PAUSED at ${placeOf(state.position)}`, '', ...valuesOf(state.variables, SHOWN_IN_STATE)].join('\n'),
  )
}

async function debugEvalTool(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const expression = asString(args.expression).trim()
  if (expression === '') return fail('Missing required parameter: expression')
  const answer = await evaluateOrAsk(expression, ctx)
  if (answer === null) return denied(ctx)
  return answer.ok ? ok(`${expression} → ${answer.result}`) : fail(`debug_eval: ${answer.error || 'failed'}`)
}

async function debugStepTool(args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  const asked = asString(args.action).trim().toLowerCase()
  // Case is ignored in what was asked, but the step goes on in the spelling of DEBUG_STEPS, since
  // it is sent to the debugger as the request's name: "stepin" becomes stepIn.
  const action = DEBUG_STEPS.find((step) => step.toLowerCase() === asked)
  if (!action) return fail(`action must be one of: ${DEBUG_STEPS.join(' | ')} (got "${asked}")`)
  // It runs the program, which may do more than read.
  if (ctx.denyHint) return denied(ctx)
  // debugStep records only the result of a watched expression, so a refused one leaves an empty
  // result in the evidence, and the step itself still succeeds.
  const refused: EvalResult = { ok: false, result: '', error: 'refused' }
  const step = await debugStep(
    action,
    listOf(args.evaluate).map(asString),
    async (expression) => (await evaluateOrAsk(expression, ctx)) ?? refused,
  )
  if (!step.ok) return fail(`debug_step: ${step.error}`)
  // Only an ended step has this field. Past this block the step is a stop, with a position and
  // variables to show.
  if ('ended' in step) {
    const how = step.isLate
      ? `The program was still running after ${STOP_WAIT_MS / 1000}s without another stop, and was ended.`
      : 'The program ran to completion (no further stops).'
    const end = `${how} Session ended — root-cause evidence is retained; call debug_stop for the summary.`
    return ok(step.failure ? `${end}\nIt ended with a failure:\n${step.failure}` : end)
  }
  return ok(
    [`After ${action}: PAUSED at ${placeOf(step.position)}`, '', ...valuesOf(step.variables, SHOWN)].join(
      '\n',
    ),
  )
}

async function debugStopTool(_args: ToolArgs, ctx: ToolContext): Promise<ToolOutcome> {
  // This comes before the summary: ending the session stamps its evidence with the outcome and the
  // end time and retains it, and rootCauseSummary then reads the retained evidence.
  const { evidence } = await debugStop('agent finished the debug session')
  const summary = rootCauseSummary()
  // A program that ran to its end has already closed its session in debugStep, so there is no
  // evidence here, yet the summary of that last session is still given.
  if (!evidence) return ok(['No active debug session.', ...(summary ? ['', summary] : [])].join('\n'))
  const { adapter, program, stops } = evidence
  const taint = getRunGates(ctx.sessionId)?.taint
  for (const { position } of stops.slice(0, MARKED_STOPS))
    taint?.mark(
      'repo',
      `debug:${basename(program)}`,
      `stopped at ${basename(position.file)}:${position.line}`,
    )
  const end = `Debug session ended (${adapter}, ${stops.length} stopped state(s) recorded).`
  return ok(summary ? `${end}\n${summary}` : end)
}

/** The debugger may look unasked. An expression that may change something is a command; null when it was refused. */
async function evaluateOrAsk(asked: string, ctx: ToolContext): Promise<EvalResult | null> {
  // debugEval cuts at the same length. Cutting here first makes the text that is judged and shown
  // for approval the very text that runs.
  const expression = asked.slice(0, MAX_EXPRESSION)
  // debugEvidence falls back to the session that ended last, so its adapter counts only while one
  // is active. With no kind, debugEval is called at once and reports the missing session itself.
  const kind = debugActive() ? debugEvidence()?.adapter : undefined
  if (!kind || onlyLooks(kind, expression)) {
    const seen = await debugEval(expression, 'watch')
    // A value, or an error that has nothing to do with changing something, is the final answer.
    // Only a look that failed because it would change something goes on to the approval.
    if (seen.ok || !wouldChange(seen.error)) return seen
  }
  const allowed = await ctx.approve({
    kind: 'command',
    title: 'Evaluate in the debugger (may change something)',
    detail: expression,
    payload: { command: `debug_eval ${expression}`, cwd: ctx.workspace },
    force: isDangerous(expression),
  })
  // Once approved, it runs in debugEval's default context, `repl`, where it may have effects.
  return allowed ? debugEval(expression) : null
}

const isDangerous = (text: string): boolean => classifyCommand(text).level === 'danger'

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** Nothing for an entry that names no place. */
function breakpointOf(entry: unknown, ctx: ToolContext): Breakpoint[] {
  if (!isRecord(entry)) return []
  const file = resolveInWorkspace(trimmedText(entry.file), ctx)
  // A line of 12.7 becomes 12, while 0.5 becomes 0 and drops the entry below, as lines count from
  // 1.
  const line = Math.floor(asNumber(entry.line, 0))
  const condition = trimmedText(entry.condition)
  return file && line >= 1 ? [{ file, line, ...(condition && { condition }) }] : []
}

const placeOf = ({ file, line, frameName }: DebugPosition): string => `${file}:${line} in ${frameName}`

const valuesOf = (variables: readonly DebugVariable[], limit: number): string[] =>
  variables.slice(0, limit).map(({ name, value }) => `  ${name} = ${value}`)
