import { extname, resolve } from 'node:path'
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { readText } from '../../../services/files/readText.ts'
import { runCaptured } from '../../../services/shell/captured.ts'
import { assembleMutationPlans, type MutationPlan } from './plan.ts'
import { plantMutant } from './restore.ts'
import { deriveSpansFromGit, type Span } from './spans.ts'
import * as texts from './texts.ts'
import { type MutationReport, reportOf, survivorOf, type Trials, undecided } from './verdict.ts'

export interface MutationOptions {
  workspace?: string
  testCommand?: string
  /** Those that were changed; what is no source file is passed over. */
  files?: readonly string[]
  /** The changed lines by absolute path. Git is asked for those of any other file. */
  spans?: Readonly<Record<string, readonly Span[]>>
  maxMutations?: number | undefined
  /** The share of mutants that the tests must notice. */
  threshold?: number | undefined
  minKills?: number
  timeoutMs?: number
  /** How long the test command has taken before; 0 when nobody knows. */
  suiteMs?: number
  signal?: AbortSignal
}

/**
 * Whether the tests protect the lines that were just changed: breaks these one after another and looks which faults the
 * tests notice. Every file gets its own bytes back, whatever happens. Never rejects.
 */
export async function mutationGate(options: MutationOptions = {}): Promise<MutationReport> {
  try {
    return await judge(settled(options))
  } catch (error) {
    return undecided('skipped', texts.unexpected(messageOf(error)))
  }
}

type Gate = ReturnType<typeof settled>

const settled = (options: MutationOptions) => {
  const budgetMs = Math.max(20_000, options.timeoutMs ?? 180_000)
  return {
    workspace: resolve(options.workspace ?? '.'),
    testCommand: options.testCommand?.trim() ?? '',
    files: options.files ?? [],
    spans: options.spans ?? {},
    maxMutations: Math.min(Math.max(1, options.maxMutations ?? 12), 40),
    threshold: Math.min(Math.max(0.1, options.threshold ?? 0.7), 1),
    minKills: Math.max(1, options.minKills ?? 3),
    budgetMs,
    deadline: Date.now() + budgetMs,
    suiteMs: options.suiteMs ?? 0,
    signal: options.signal,
  }
}

async function judge(gate: Gate): Promise<MutationReport> {
  const { workspace, testCommand, deadline, signal } = gate
  if (!testCommand) return undecided('skipped', texts.NO_COMMAND)
  // One run to compare with, and one mutant that may take twice as long, would use up all the time.
  if (gate.suiteMs > gate.budgetMs / 3) return undecided('skipped', texts.tooSlow(gate.suiteMs))

  const baseline = await runTests(gate, deadline - Date.now())
  if (signal?.aborted) return undecided('skipped', texts.STOPPED)
  if (baseline.exitCode !== 0)
    return undecided('baseline-failed', texts.redBaseline(testCommand, baseline.exitCode, baseline.output))

  const sources = await readSources(gate)
  if (sources.size === 0) return undecided('no-mutations', texts.NO_FILE)
  const spans = await spansOf(gate, [...sources.keys()])
  const candidates = [...sources].map(([file, bytes]) => ({ file, content: bytes.toString() }))
  const plans = assembleMutationPlans(candidates, spans, gate.maxMutations)
  if (plans.length === 0) return undecided('no-mutations', texts.NO_PLAN)

  const trials = await tryMutants(gate, plans, sources, baseline.ms)
  return reportOf(trials, { ...gate, workspace })
}

const SOURCES: ReadonlySet<string> = new Set(['.ts', '.tsx', '.js', '.jsx', '.mjs', '.cjs', '.py'])
const MAX_FILES = 40
const MAX_LINES = 4000

/** The files that can be broken and put back, with all their bytes. */
async function readSources({ workspace, files }: Gate): Promise<Map<string, Buffer>> {
  const paths = files.map((file) => resolve(workspace, file))
  const sources = new Map<string, Buffer>()
  for (const path of paths.filter((each) => SOURCES.has(extname(each).toLowerCase())).slice(0, MAX_FILES)) {
    const file = await readText(path).catch(() => null)
    const lines = file?.text.split('\n').length ?? 0
    if (file?.isEditable && lines >= 2 && lines <= MAX_LINES) sources.set(path, file.bytes)
  }
  return sources
}

async function spansOf(
  { workspace, spans }: Gate,
  files: readonly string[],
): Promise<Map<string, readonly Span[]>> {
  const known = new Map<string, readonly Span[]>()
  for (const file of files) known.set(file, spans[file] ?? (await deriveSpansFromGit(workspace, file)))
  return known
}

const MIN_RUN_MS = 1500

async function tryMutants(
  gate: Gate,
  plans: readonly MutationPlan[],
  sources: ReadonlyMap<string, Buffer>,
  baselineMs: number,
): Promise<Trials> {
  const trials: Trials = { ran: 0, killed: 0, survivors: [], outOfTime: false, brokenOff: null }
  // Tests that are cut off count as failed, so they get time enough to pass.
  const enoughMs = Math.max(MIN_RUN_MS, 2 * baselineMs)
  for (const plan of plans) {
    const leftMs = gate.deadline - Date.now()
    if (leftMs < enoughMs) return { ...trials, outOfTime: true }
    const limitMs = Math.max(enoughMs, Math.floor(leftMs / (plans.length - trials.ran)))
    const end = await tryMutant(gate, plan, sources.get(plan.file) ?? Buffer.of(), limitMs)
    if (typeof end === 'object') return { ...trials, brokenOff: end.because }
    if (end === 'unknown') continue
    trials.ran++
    if (end === 'killed') trials.killed++
    else trials.survivors.push(survivorOf(plan))
  }
  return trials
}

type MutantEnd = 'killed' | 'survived' | 'unknown' | { because: string }

async function tryMutant(
  gate: Gate,
  plan: MutationPlan,
  original: Buffer,
  limitMs: number,
): Promise<MutantEnd> {
  const { signal } = gate
  if (signal?.aborted) return { because: texts.STOPPED }
  const planted = plantMutant(plan.file, original, mutantOf(original, plan))
  if (!planted) return { because: texts.savedBefore(plan.file) }

  // The listener itself writes the file back: a program that is told to go does not wait for a promise.
  const onAbort = () => void takenBack(planted.takeBack, plan)
  signal?.addEventListener('abort', onAbort, { once: true })
  const run = planted.stands ? await runTests(gate, limitMs) : null
  signal?.removeEventListener('abort', onAbort)

  const fault = takenBack(planted.takeBack, plan)
  if (fault) return { because: fault }
  if (signal?.aborted) return { because: texts.STOPPED }
  if (run?.exitCode === 0) return 'survived'
  // Tests that did not even start have noticed nothing.
  const hasRun = run && (run.exitCode !== -1 || run.ms >= limitMs)
  return hasRun ? 'killed' : 'unknown'
}

/** What went wrong while the file got its own bytes back; empty for nothing. */
function takenBack(takeBack: () => boolean, plan: MutationPlan): string {
  try {
    return takeBack() ? '' : texts.savedMeanwhile(plan)
  } catch (error) {
    return texts.restoreFailed(plan, messageOf(error))
  }
}

function mutantOf(original: Buffer, { lineNo, after }: MutationPlan): Buffer {
  return Buffer.from(
    original
      .toString()
      .split('\n')
      .with(lineNo - 1, after)
      .join('\n'),
  )
}

async function runTests({ testCommand, workspace, signal }: Gate, limitMs: number) {
  const startedAt = performance.now()
  const run = await runCaptured(
    testCommand,
    workspace,
    Math.max(MIN_RUN_MS, limitMs),
    signal ? { signal } : {},
  )
  return { ...run, ms: performance.now() - startedAt }
}
