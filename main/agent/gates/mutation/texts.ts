/*
 * Builds the sentences that end up as the detail of a mutation report. Fixed texts cover the cases
 * without figures; the functions fill in counts, paths and lines of code from the trials, the plan
 * or the output of the command. The helpers at the end shorten what comes from outside, so that a
 * long suite output or a long list of survivors still fits one message.
 */
import { relative } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { oneLine } from '../../../../shared/base/text.ts'
import { redactSecrets } from '../../../services/safety/redact.ts'
import type { MutationPlan } from './plan.ts'
import type { MutationSurvivor, Trials } from './verdict.ts'

/* One line each, for the user and for the agent. */

export const NO_COMMAND = 'MUTATION_GATE skipped: no test command.'
/**
 * Used both after the baseline and between or during mutants, so it says nothing about how far the
 * run came.
 */
export const STOPPED = 'MUTATION_GATE skipped: the run was stopped.'
export const BUSY = 'MUTATION_GATE skipped: a background subagent is still at work in this folder.'
export const NO_FILE =
  'MUTATION_GATE: no mutable changed files (.ts/.js/.py, ≤4000 lines) — nothing to probe.'
/**
 * Differs from NO_FILE: source files were read, but none of their changed lines gave a plan.
 */
export const NO_PLAN =
  'MUTATION_GATE: no safe mutation point found on the changed lines — the gate approves this diff by default (nothing breakable).'
export const NOTHING_RAN = 'MUTATION_GATE: budget exhausted before any mutated run completed.'

export const unexpected = (error: string): string =>
  `MUTATION_GATE failed unexpectedly (workspace untouched): ${error}`

export const tooSlow = (ms: number): string =>
  `MUTATION_GATE skipped: the tests take ${Math.round(ms / 1000)}s, too long to run them once for each mutation.`

/**
 * A failing baseline makes every later failure meaningless, since a mutant could not be told from
 * the fault that was there before. The tail of the output shows why it failed.
 */
export function redBaseline(command: string, exitCode: number, output: string): string {
  const verdict = 'The suite must be green before the gate can judge the changed lines.'
  return `MUTATION_GATE INCONCLUSIVE: baseline "${command}" exited ${exitCode}. ${verdict}${tailOf(output)}`
}

/**
 * For a file that differs from what was read before its mutant was written, so there is no line to
 * check, unlike in savedMeanwhile.
 */
export const savedBefore = (file: string): string =>
  `MUTATION_GATE skipped: ${file} was saved by somebody else while the gate was at work.`

/** An editor may have loaded the mutant and saved it with the rest. */
export const savedMeanwhile = ({ file, lineNo, before }: MutationPlan): string =>
  `MUTATION_GATE skipped: ${file} was saved by somebody else while a mutation stood in it, and was left alone. Check that line ${lineNo} still reads: ${quotedLine(before)}`

/**
 * The mutant may still stand in the file, so the text carries the line to put back by hand. The
 * note on disk stays too, for the next start.
 */
export const restoreFailed = ({ file, lineNo, before }: MutationPlan, error: string): string =>
  `MUTATION_GATE RESTORE_FAILED on ${file}: ${error}. Restore line ${lineNo} to: ${quotedLine(before)}`

/**
 * The caller counts the boundary survivors; 0 leaves the note out.
 */
export function killedEnough({ killed, ran, killRate, outOfTime }: Rated, boundary: number): string {
  const note = ` Note: ${boundary} boundary mutant(s) survived — likely equivalent for the exercised domain, listed in the report.`
  return [
    `MUTATION_GATE PROVEN: tests killed ${killed}/${ran} mutations on the changed lines (kill rate ${percent(killRate)}). The suite protects this diff.`,
    boundary > 0 ? note : '',
    outOfTime ? ' (budget stopped the remaining mutants)' : '',
  ].join('')
}

/**
 * Only hard survivors are counted in the opening, but the list holds the boundary ones as well, so
 * it can be longer than that number.
 */
export function survived(trials: Rated, threshold: number, workspace: string): string {
  const { killed, ran, killRate, survivors } = trials
  const hard = survivors.filter(({ severity }) => severity === 'hard').length
  const figures = `(kills ${killed}/${ran}, rate ${percent(killRate)}, need ≥${percent(threshold)})`
  return `MUTATION_GATE FAILED: ${hard} hard mutation(s) survived on the changed lines ${figures}. The suite does NOT protect what was just changed. Survivors: ${listed(survivors, workspace)}`
}

export const onlyBoundaries = ({ killed, ran, survivors }: Rated, workspace: string): string =>
  `MUTATION_GATE INCONCLUSIVE (equivalent-mutant candidates): tests killed ${killed}/${ran} mutations; only boundary flips survived (${survivors.length}). Boundary flips are often UNOBSERVABLE for the tested domain (e.g. integer clamp) — this is not evidence of weak tests. Listed for review: ${listed(survivors, workspace)}`

/**
 * The 100% is fixed text, so this fits only trials in which killed equals ran, such as 2/2.
 */
export const smallSample = ({ killed, ran }: Rated): string =>
  `MUTATION_GATE STRONG (small sample): tests killed ${killed}/${ran} mutations on the changed lines (100%). Confidence is limited by the sample size, not by the tests — the claim stands.`

/**
 * killRate is a share from 0 to 1, not a percentage.
 */
type Rated = Trials & { killRate: number }

/**
 * Rounded for display only: 2 of 3 reads as 67%.
 */
const percent = (share: number): string => `${Math.round(share * 100)}%`

/**
 * The indentation is trimmed away, so whoever restores a line from this must add it again. JSON
 * quoting keeps quotes and control characters inside the line readable.
 */
const quotedLine = (line: string): string => JSON.stringify(line.trim().slice(0, 120))

/**
 * A gate may try up to 40 mutants; survivors after the eighth are left out without a mark, though
 * the counts include them.
 */
const MAX_LISTED = 8

const listed = (survivors: readonly MutationSurvivor[], workspace: string): string =>
  survivors
    .slice(0, MAX_LISTED)
    .map(({ file, lineNo, op, before, after }) => {
      return `${relative(workspace, file)}:${lineNo} (${op}) — "${before}" survived as "${after}"`
    })
    .join('; ')

/**
 * The order matters. Colour codes go first, as they could split a secret and hide it from the
 * redaction, and the cut comes last, as half a secret might no longer be recognised. Empty output
 * gives an empty string, so no label is left dangling.
 */
function tailOf(output: string): string {
  const tail = oneLine(redactSecrets(stripVTControlCharacters(output))).slice(-200)
  return tail && ` Output tail: ${tail}`
}
