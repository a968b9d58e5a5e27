import { isRunOf, normTestCommand } from './testCommands.ts'
import { type ParsedTests, parseTestOutput } from './testOutput.ts'

export type TestPhase = 'before' | 'after' | 'red' | 'green' | 'verify' | 'mutation'

export interface TestRun extends ParsedTests {
  phase: TestPhase
  /** The command exactly as it ran. */
  command: string
  /** 0 means passed. -1 stands for a run that timed out, was stopped or never started. */
  exitCode: number
  at: number
  durationMs: number
  outputTail: string
}

export interface TestRunInput {
  phase: TestPhase
  command: string
  exitCode: number
  output?: string
  durationMs?: number
  at?: number
}

export type RedGreenCompliance =
  { compliant: false; reason: string } | { compliant: true; reason: string; redAt: number; greenAt: number }

export interface RegressionCheck {
  tests: string[]
  /** No judgement was possible. */
  unknown: boolean
}

const MAX_RUNS = 200
const TAIL_CHARS = 2_000
const FULL_RUNS: readonly TestPhase[] = ['before', 'after', 'verify']

/** Every test run of an agent run. Verdicts are judged from here, never from the model's words. */
export class TestRecord {
  private runs: TestRun[] = []

  record({ phase, command, exitCode, output = '', durationMs = 0, at = Date.now() }: TestRunInput): TestRun {
    const run: TestRun = {
      phase,
      command,
      exitCode,
      at,
      durationMs: Math.max(0, Math.round(durationMs)),
      outputTail: output.slice(-TAIL_CHARS),
      ...parseTestOutput(output),
    }
    this.runs = [...this.runs, run].slice(-MAX_RUNS)
    return run
  }

  /** Oldest first. */
  all(): TestRun[] {
    return [...this.runs]
  }

  /** A run of single test files belongs to the suite that they are part of. */
  forCommand(command: string): TestRun[] {
    return this.runs.filter((run) => isRunOf(run.command, command))
  }

  /** Whether a test was seen to fail before it passed. The order of recording counts, not the clock. */
  redGreenCompliant(command?: string): RedGreenCompliance {
    const runs = this.relevant(command)
    const firstGreen = runs.findIndex((run) => run.exitCode === 0)
    const green = runs[firstGreen]
    if (!green) return { compliant: false, reason: 'no passing test run was recorded by the harness' }
    const red = runs.slice(0, firstGreen)[0]
    if (!red) {
      const name = green.command.slice(0, 120)
      const reason = `the first recorded run of "${name}" already PASSED — no failing (red) run came before it, so the bug was never shown to reproduce`
      return { compliant: false, reason }
    }
    const [redTime, greenTime] = [red, green].map((run) => new Date(run.at).toISOString())
    const reason = `red run (exit ${red.exitCode}, ${redTime}) precedes green run (${greenTime})`
    return { compliant: true, reason, redAt: red.at, greenAt: green.at }
  }

  /** Whether these tests, or the whole suite, have passed since this command last failed. */
  hasPassedSince(command: string, suite: string | null): boolean {
    const lastRed = this.runs.findLastIndex((run) => run.exitCode !== 0 && run.command === command)
    const later = this.runs.slice(lastRed + 1).filter((run) => run.exitCode === 0)
    return later.some((run) => [command, suite].some((each) => each && isSameTest(run.command, each)))
  }

  /** Tests that passed in the first full run and fail in the last. */
  regressions(command?: string): RegressionCheck {
    const full = this.runs.filter(
      (run) => FULL_RUNS.includes(run.phase) && (!command || isSameTest(run.command, command)),
    )
    const first = full[0]
    const last = full.at(-1)
    if (!first || !last || first === last || !first.parseable || !last.parseable) {
      return { tests: [], unknown: true }
    }
    return { tests: last.failed.filter((test) => first.passed.includes(test)), unknown: false }
  }

  private relevant(command?: string): TestRun[] {
    return command ? this.forCommand(command) : this.runs
  }
}

const isSameTest = (run: string, command: string): boolean =>
  normTestCommand(run) === normTestCommand(command)
