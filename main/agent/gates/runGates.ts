import { resolve } from 'node:path'
import { perSession } from '../../services/perSession.ts'
import { VerificationBudget, type VerificationBudgetConfig } from './budget.ts'
import { ContinuityLedger } from './continuity.ts'
import { sha256 } from './proof/hash.ts'
import { type LineSpan, widenSpans } from './spans.ts'
import { TaintLedger } from './taint.ts'
import { isNarrowTestCommand, isTestCommand, testPartOf } from './testCommands.ts'
import { parseTestOutput } from './testOutput.ts'
import { type TestPhase, TestRecord } from './testRecord.ts'

export interface CommandOutcome {
  command: string
  exitCode: number
  output: string
  durationMs: number
}

/**
 * What a run knows about its own work: tests, taint, touched files. Tools find it by their session id; a tool
 * without one has nothing to record and goes on.
 */
export class RunGates {
  readonly testRecord = new TestRecord()
  readonly taint = new TaintLedger()
  readonly continuity = new ContinuityLedger()
  readonly budget: VerificationBudget
  /** SHA-256 of each file that the run has written, as it was before; empty where there was none. */
  readonly beforeHashes = new Map<string, string>()
  /** Every file that a tool of the run has made or changed itself, in the order of the writes. */
  readonly writes: string[] = []
  /** Subagents at work that may outlive the run. They need its gates until the last of them has ended. */
  holders = 0
  private readonly spans = new Map<string, LineSpan[]>()
  private testCommand: string | null = null

  constructor(
    readonly sessionId: string,
    budget?: VerificationBudgetConfig,
  ) {
    this.budget = new VerificationBudget(budget)
  }

  /**
   * For the tool that has written a file, with what the file held before; null where there was none. Of several writes
   * the first one counts.
   */
  recordTouch(path: string, before: Uint8Array | null): void {
    const file = resolve(path)
    this.continuity.addFile(file)
    if (this.beforeHashes.has(file)) return
    this.beforeHashes.set(file, before ? sha256(before) : '')
  }

  /** The same for a file that is the run's own work, and not one of many out of an archive. */
  recordWrite(path: string, before: Uint8Array | null): void {
    this.recordTouch(path, before)
    this.writes.push(resolve(path))
  }

  /** Lines that the run has written, from 1, both ends included. */
  reportSpan(path: string, start: number, end: number): void {
    const file = resolve(path)
    this.continuity.addFile(file)
    this.spans.set(file, widenSpans(this.spans.get(file) ?? [], { start, end }))
  }

  lineSpans(): Record<string, [number, number][]> {
    return Object.fromEntries(
      [...this.spans].map(([file, spans]) => [file, spans.map(({ start, end }) => [start, end])]),
    )
  }

  /** Takes every command of the run; only test runs are kept. */
  recordCommand({ command, exitCode, output, durationMs }: CommandOutcome): void {
    if (!isTestCommand(command)) return
    const widens = this.testCommand && isNarrowTestCommand(this.testCommand) && !isNarrowTestCommand(command)
    if (!this.testCommand || widens) this.testCommand = testPartOf(command)
    // The end of a pipe succeeds whatever stands before it: `npm test | tail` tells by its words alone.
    const hidesFailure = exitCode === 0 && command.includes('|') && parseTestOutput(output).failed.length > 0
    const code = hidesFailure ? 1 : exitCode
    this.recordTestRun(this.phaseOf(command, code), { command, exitCode: code, output, durationMs })
  }

  recordTestRun(phase: TestPhase, outcome: CommandOutcome): void {
    this.continuity.addTestCommand(outcome.command)
    this.testRecord.record({ phase, ...outcome })
  }

  /** The command that tests this project, as the run has shown: a whole suite before single files. */
  defaultTestCommand(): string | null {
    return this.testCommand
  }

  private phaseOf(command: string, exitCode: number): TestPhase {
    if (exitCode !== 0) return 'red'
    const earlier = this.testRecord.forCommand(command)
    if (earlier.length === 0) return 'before'
    return earlier.some((run) => run.exitCode !== 0) ? 'green' : 'after'
  }
}

const registered = perSession<RunGates>()

export function createRunGates(sessionId: string, budget?: VerificationBudgetConfig): RunGates {
  const gates = new RunGates(sessionId, budget)
  registered.set(sessionId, gates)
  return gates
}

export function getRunGates(sessionId: string): RunGates | null {
  return registered.get(sessionId) ?? null
}

/** Ends a run's gates once nobody works with them. Those that a newer run of the session has registered stay. */
export function clearRunGates(gates: RunGates): void {
  if (gates.holders === 0 && registered.get(gates.sessionId) === gates) registered.delete(gates.sessionId)
}
