import { existsSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { finished } from 'node:stream/promises'
import type { DebugProtocol } from '@vscode/debugprotocol'
import { takingTurns, withTimeout } from '../../../../shared/base/async.ts'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { visibleText } from '../../../../shared/base/visibleText.ts'
import { endPeer, type Peer, startPeer } from '../../rpc/peer.ts'
import { buildAdapterSpawnSpec, ensureAdapter, freePort } from './adapters.ts'
import { DapClient, type DapEvent } from './client.ts'
import { type DebugEvidence, type DebugKind, summaryOf } from './evidence.ts'
import { type Breakpoint, launchOf, reach, shakeHands } from './handshake.ts'
import { currentStack, firstStopped, isStop, STOP_WAIT_MS, type Stop } from './stops.ts'

const DISCONNECT_MS = 3000
const LAST_WORDS_MS = 1000

const MAX_EVIDENCE_STOPS = 30
const MAX_RESULT = 500
const MAX_WATCHED = 8
export const MAX_EXPRESSION = 500

interface DebugSession {
  kind: DebugKind
  program: string
  peer: Peer
  client: DapClient
  evidence: DebugEvidence
  threadId: number
}

export interface StartOptions {
  kind: DebugKind
  program: string
  args: string[]
  breakpoints: Breakpoint[]
  /** The program's folder when absent. */
  cwd?: string
}

interface Failure {
  ok: false
  error: string
}

export type StartResult = ({ ok: true; note: string } & Stop) | (Failure & { note?: string })
export type StepResult = ({ ok: true } & Stop) | StepEnd | Failure

interface StepEnd {
  ok: true
  ended: true
  /** It was still running when the time was up, and we have ended it. */
  isLate: boolean
  failure: string
}

export type EvalResult = { ok: true; result: string } | (Failure & { result: '' })

/** There is one for the whole program, whichever run has started it. */
let active: DebugSession | null = null
/** Of the session that ended last. */
let retained: DebugEvidence | null = null

/** Two programs that start at the same moment would leave one behind. */
const inTurn = takingTurns()

export const debugActive = (): boolean => active !== null
export const debugEvidence = (): DebugEvidence | null => active?.evidence ?? retained

/** What the last session has seen, in a few lines; null when it has not stopped anywhere. */
export function rootCauseSummary(): string | null {
  const evidence = debugEvidence()
  return evidence && summaryOf(evidence)
}

/** Starts a program under a debugger, up to its first stop. Whatever was debugged before ends. */
export const debugStart = (options: StartOptions): Promise<StartResult> => inTurn(() => start(options))

async function start({ kind, breakpoints, args, ...options }: StartOptions): Promise<StartResult> {
  await end(active, 'replaced by a new session')
  const program = resolve(options.program)
  const cwd = options.cwd ?? dirname(program)
  if (!existsSync(program)) return { ok: false, error: `debug_start: program not found: ${program}` }
  const { ok, detail } = await ensureAdapter(kind)
  if (!ok) return { ok: false, error: `debug adapter unavailable: ${detail}` }

  const port = await freePort()
  const spec = await buildAdapterSpawnSpec(kind, program, port, args)
  const peer = startPeer(spec.file, spec.args, { cwd, env: spec.env })
  // A program that reads its input gets to its end, and a full pipe would stop one that prints.
  peer.child.stdin.end()
  peer.child.stdout.resume()
  const client = new DapClient()
  try {
    await reach(client, port, peer)
    const firstStop = firstStopped(client)
    const breakErrors = await shakeHands(client, breakpoints, launchOf(kind, { program, args, cwd, port }))
    const heard = await firstStop
    const evidence = { startedAt: Date.now(), adapter: kind, program, stops: [], breakErrors }
    const session = { kind, program, peer, client, evidence, threadId: threadOf(heard) ?? 1 }
    active = session

    const stop = await currentStack(session.client, session.threadId).catch(() => null)
    if (stop) return { ok: true, ...stop, note: detail }
    if (isStop(heard))
      return { ok: false, error: 'debugger stopped but no stack could be read', note: detail }
    const { words } = await finish(session, 'program ran to completion without stopping')
    const end = heard ? 'finished' : `was ended after ${STOP_WAIT_MS / 1000}s`
    const error = `the program ${end} without hitting a breakpoint (or the breakpoints were invalid). Check the line numbers.`
    return { ok: false, error, note: words || detail }
  } catch (error) {
    client.destroy()
    await endPeer(peer)
    const complaint = peer.complaint().trim()
    return {
      ok: false,
      error: `debug_start failed: ${messageOf(error)}`,
      ...(complaint && { note: `adapter: ${visibleText(complaint)}` }),
    }
  }
}

const threadOf = (heard: DapEvent | null): number | undefined => heard?.body?.threadId

/** Ends a session whose program has ended, or should have. What it has complained about last is whole only then. */
async function finish(session: DebugSession, outcome: string): Promise<{ words: string; failed: boolean }> {
  const { child, complaint, ended } = session.peer
  await withTimeout(ended, LAST_WORDS_MS, 'LATE').catch(() => {})
  const failed = Boolean(child.exitCode ?? child.signalCode)
  await end(session, outcome)
  await withTimeout(finished(child.stderr), LAST_WORDS_MS, 'LATE').catch(() => {})
  return { words: visibleText(complaint().trim()), failed }
}

function assertSession(): DebugSession {
  if (!active) throw new Error('no active debug session — call debug_start first')
  return active
}

const failure = (error: unknown): Failure => ({ ok: false, error: messageOf(error) })

export const DEBUG_STEPS = ['continue', 'next', 'stepIn', 'stepOut'] as const
export type DebugStep = (typeof DEBUG_STEPS)[number]

/**
 * Moves the program on to its next stop, which is recorded. One that does not stop in time is ended.
 * @param evaluate how the watched expressions are evaluated there
 */
export async function debugStep(
  action: DebugStep,
  watched: readonly string[] = [],
  evaluate: (expression: string) => Promise<EvalResult> = debugEval,
): Promise<StepResult> {
  try {
    const session = assertSession()
    const { client, evidence } = session
    const nextStop = firstStopped(client)
    await client.request(action, { threadId: session.threadId })
    const heard = await nextStop
    if (!isStop(heard)) {
      const { words, failed } = await finish(session, 'program finished during stepping')
      return { ok: true, ended: true, isLate: heard === null, failure: failed ? words : '' }
    }
    session.threadId = threadOf(heard) ?? session.threadId
    const stop = await currentStack(session.client, session.threadId)
    if (!stop) return { ok: false, error: 'stepped but no stack readable' }
    if (evidence.stops.length < MAX_EVIDENCE_STOPS) {
      const evaluated: { expr: string; result: string }[] = []
      for (const expr of watched.slice(0, MAX_WATCHED))
        evaluated.push({ expr, result: (await evaluate(expr)).result })
      evidence.stops.push({ at: Date.now(), ...stop, ...(evaluated.length > 0 && { evaluated }) })
    }
    return { ok: true, ...stop }
  } catch (error) {
    return failure(error)
  }
}

/**
 * The value of an expression where the program stands.
 * @param context `watch` only looks: what could change something fails in JavaScript, and what is no expression in Python
 */
export async function debugEval(expression: string, context: 'repl' | 'watch' = 'repl'): Promise<EvalResult> {
  try {
    const { client, threadId } = assertSession()
    const { stackFrames: [top] = [] } = await client.request<DebugProtocol.StackTraceResponse['body']>(
      'stackTrace',
      { threadId, levels: 1 },
    )
    if (!top) throw new Error('no stack frame to evaluate in')
    const { result = '' } = await client.request<DebugProtocol.EvaluateResponse['body']>('evaluate', {
      expression: expression.slice(0, MAX_EXPRESSION),
      frameId: top.id,
      context,
    })
    return { ok: true, result: visibleText(String(result).slice(0, MAX_RESULT)) }
  } catch (error) {
    return { ...failure(error), result: '' }
  }
}

export async function debugState(): Promise<({ ok: true } & Stop) | Failure> {
  try {
    const { client, threadId } = assertSession()
    const stop = await currentStack(client, threadId)
    if (stop) return { ok: true, ...stop }
    throw new Error(
      'the program is not paused — it is running or finished. Use debug_step with an action to control it.',
    )
  } catch (error) {
    return failure(error)
  }
}

/** Ends the program and its debugger. What they have seen is kept. */
export const debugStop = (
  outcome = 'stopped by request',
): Promise<{ stopped: boolean; evidence: DebugEvidence | null }> => inTurn(() => end(active, outcome))

async function end(session: DebugSession | null, outcome: string) {
  if (!session || session !== active) return { stopped: false, evidence: null }
  active = null
  const { client, peer, evidence } = session
  retained = Object.assign(evidence, { endedAt: Date.now(), outcome })
  await client.request('disconnect', { terminateDebuggee: true }, DISCONNECT_MS).catch(() => {})
  client.destroy()
  await endPeer(peer)
  return { stopped: true, evidence }
}
