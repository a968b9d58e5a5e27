/*
 * Turns a free-text request into a short chain of steps by fixed word patterns. The text is
 * cleaned and cut, split into clauses, and each clause takes its wording from the first template
 * that matches it; a closing check is then added at the end. Each step after the first depends on
 * the one before it. What did not fit is reported through the notes and the truncated flag.
 */
import { oneLine } from '../../../../shared/base/text.ts'

export interface TaskPlan {
  /** In one line. */
  request: string
  steps: TaskStep[]
  /**
   * Counts the closing check too, so a plan for a non-empty request has at least 2.
   */
  stepCount: number
  /** When the task as a whole is done. */
  totalDoneWhen: string
  notes: string[]
  /** Not all of the request has become steps. */
  truncated: boolean
}

export interface TaskStep {
  /** From 1. */
  index: number
  title: string
  intent: string
  doneWhen: string
  verify: string
  /**
   * Indexes of earlier steps, counted from 1; empty for the first step.
   */
  dependsOn: number[]
}

interface Template {
  /**
   * Must stay without the g flag, because test() on a global pattern remembers its position
   * between calls.
   */
  words: RegExp
  title: string
  intent: string
  doneWhen: string
  verify: string
}

const MAX_REQUEST = 600
const MAX_CONSTRAINT = 120
const MAX_CONSTRAINTS = 6

const CHECKS = "the project's own test and typecheck commands, as detected in the repository"

/** The first whose words stand in the clause. */
const TEMPLATES: readonly Template[] = [
  {
    words: /\b(?:tests?|verify|validate|check|assert|coverage)\b/i,
    title: 'Verify',
    intent: 'Add or run checks',
    doneWhen: 'All relevant tests and typecheck pass with real output',
    verify: CHECKS,
  },
  {
    words: /\b(?:fix|bug|broken|error|crash|regression|repair)\b/i,
    title: 'Fix',
    intent: 'Diagnose and fix',
    doneWhen: 'The failing case now passes and no regression was introduced',
    verify: 'targeted failing test, then the full suite',
  },
  {
    words: /\b(?:read|inspect|explore|find|search|locate|understand|review|investigate)\b/i,
    title: 'Inspect',
    intent: 'Locate and read context',
    doneWhen: 'The relevant files/symbols are identified and actually read',
    verify: 'repo_map / find_refs / read tool results in evidence',
  },
  {
    words: /\b(?:refactor|rename|restructure|clean up)\b/i,
    title: 'Refactor',
    intent: 'Restructure without changing behaviour',
    doneWhen: 'Behaviour is unchanged and the full suite still passes',
    verify: 'full test suite before and after',
  },
  {
    words: /\b(?:document|docs|readme|comment|explain)\b/i,
    title: 'Document',
    intent: 'Write documentation',
    doneWhen: 'The docs reflect the change and contain no fabricated results',
    verify: 'review the documentation diff',
  },
  {
    words: /\b(?:add|implement|create|write|build|introduce|support)\b/i,
    title: 'Implement',
    intent: 'Make the change',
    doneWhen: 'The change is applied and typecheck/build passes',
    verify: "the project's typecheck and build",
  },
  {
    words: /^/,
    title: 'Complete',
    intent: 'Carry out',
    doneWhen: 'The stated outcome is achieved with a real artifact to show',
    verify: 'compare the result against the step intent',
  },
]

/** A request as steps that build on each other, each with its own proof; the last one checks them all. */
export function taskDecomposer(task: {
  request: string
  maxSteps?: number
  constraints?: readonly string[]
}): TaskPlan {
  const whole = cleaned(task.request)
  const request = whole.slice(0, MAX_REQUEST)
  // Past this point there is text, so clausesOf yields at least one clause.
  if (!request) {
    return {
      request,
      steps: [],
      stepCount: 0,
      totalDoneWhen: 'Nothing to verify — no request was provided.',
      notes: ['empty request — no steps generated'],
      truncated: false,
    }
  }

  const clauses = clausesOf(request)
  // A missing, zero or NaN maxSteps becomes 6; other values are rounded down and held between 2
  // and 12. One place is kept for FINAL: 3 takes two clauses, while 1 is raised to 2 and takes
  // one.
  const taken = clauses.slice(0, Math.min(12, Math.max(2, Math.floor(task.maxSteps || 6))) - 1)
  const parts = [...taken.map(stepFor), FINAL]
  // The position from 0 equals the index of the step before: position 2 gives index 3 and
  // dependsOn [2].
  const steps = parts.map((part, at) => ({ index: at + 1, ...part, dependsOn: at > 0 ? [at] : [] }))
  // Blank constraints are dropped before the cap, so they use up none of the six places.
  const constraints = (task.constraints ?? [])
    .map((each) => cleaned(each).slice(0, MAX_CONSTRAINT))
    .filter(Boolean)
    .slice(0, MAX_CONSTRAINTS)

  const left = clauses.length - taken.length
  const notes: string[] = []
  if (left > 0) notes.push(`${left} clause(s) folded into the final verification step`)
  if (whole.length > MAX_REQUEST) notes.push(`request text truncated at ${MAX_REQUEST} characters`)
  // Read before the constraint note is added; after it, every plan with constraints would count as
  // truncated.
  const truncated = notes.length > 0
  if (constraints.length > 0)
    notes.push(`${constraints.length} constraint(s) carried into the completion check`)
  const respected = constraints.length > 0 ? ` and respect: ${constraints.join('; ')}` : ''
  return {
    request,
    steps,
    stepCount: steps.length,
    totalDoneWhen: `All ${steps.length} step checks pass in order, with no unverified claims${respected}.`,
    notes,
    truncated,
  }
}

const FINAL = {
  title: 'Verify',
  intent: 'Run the full verification sweep across all changed files',
  doneWhen: 'Every step above has tool evidence and all tests/typecheck pass',
  verify: CHECKS,
}

function stepFor(clause: string) {
  // The order of the templates decides: "fix the login test" becomes Verify, not Fix, because the
  // test words are tried first. The last pattern matches any text, so FINAL here only satisfies
  // the type of find.
  const { title, intent, doneWhen, verify } = TEMPLATES.find(({ words }) => words.test(clause)) ?? FINAL
  return { title, intent: `${intent}: ${clause}`, doneWhen, verify }
}

function clausesOf(request: string): string[] {
  // "read the log; fix the crash and add tests" gives three clauses. Trimming goes first so that a
  // list mark such as "1." stands at the very start, where the pattern looks for it.
  const clauses = request
    .split(/;| (?:then|and) /i)
    .map((clause) => clause.trim().replace(/^(?:[-*•]|\d+[.)])\s*/, ''))
    .filter((clause) => clause.length > 1)
  // A request such as ";" leaves no clause longer than one character, so the request itself
  // becomes the only one.
  return clauses.length > 0 ? clauses : [request]
}

/**
 * The double negative matches control characters that are not whitespace. Tabs and line breaks are
 * left for oneLine, since deleting them here would join the words on either side.
 */
const cleaned = (text: string): string => oneLine(text.replace(/[^\P{Cc}\s]/gu, ''))
