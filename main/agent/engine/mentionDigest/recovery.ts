/*
 * Turns the failure of a tool or provider into advice: what kind it is, whether a retry makes
 * sense, what to do next and what to fall back on. errorRecoveryHint prefers the status that an
 * error carries and reads the message only when that status is not in the table. Either way the
 * category leads to one rule, whose advice is then extended by a sentence that suits the tool.
 * Nothing is retried or changed here; the caller only gets words and a flag.
 */
import { messageOf } from '../../../../shared/base/messageOf.ts'
import { CONTEXT_OVERFLOW } from '../errors.ts'
import { cleanLine, stripAnsi } from './text.ts'

export interface RecoveryHint {
  category: RecoveryCategory
  retryable: boolean
  tool: string
  /**
   * The advice of the category, with that for the tool appended where there is some.
   */
  nextAction: string
  /**
   * Depends on the category alone, not on the tool.
   */
  fallback: string
  /** What the category was read from. */
  note: string
}

/**
 * Each of these but "unknown" has its rule in the table below. A new category without one could
 * not be found, and its failures would get the advice for unknown ones.
 */
export type RecoveryCategory =
  | 'rate-limit'
  | 'context-overflow'
  | 'auth'
  | 'permission'
  | 'not-found'
  | 'content-filter'
  | 'timeout'
  | 'network'
  | 'bad-request'
  | 'unknown'

/**
 * The part of a hint that the category settles; the tool and the note are added for each call.
 */
type Advice = Pick<RecoveryHint, 'category' | 'retryable' | 'nextAction' | 'fallback'>

/** The first whose pattern the message holds. */
const RECOVERY_RULES: readonly (Advice & { pattern: RegExp })[] = [
  {
    category: 'rate-limit',
    retryable: true,
    pattern: /\b429\b|rate[ -]?limit|too many requests|quota exhausted|throttl/i,
    nextAction: 'Wait a few seconds and retry the same call; back off if it repeats.',
    fallback: 'Switch to another provider/model or ask the user to check the quota.',
  },
  {
    category: 'context-overflow',
    retryable: true,
    pattern: CONTEXT_OVERFLOW,
    nextAction: 'Compact the conversation (drop old tool output) and retry with a smaller context.',
    fallback: 'Summarise and retry, or ask the user to narrow the scope.',
  },
  {
    category: 'auth',
    retryable: false,
    pattern: /\b40[13]\b|unauthori[sz]ed|api[ _-]?key|authentication failed|token expired/i,
    nextAction: 'Stop retrying — check Settings → AI providers for a valid key/credentials.',
    fallback: 'Ask the user for a valid API key or switch to a different provider.',
  },
  {
    category: 'permission',
    retryable: false,
    pattern:
      /permission denied|eacces|eperm|approval required|read[ -]?only|\bdenied\b|access denied|forbidden by policy/i,
    nextAction: 'Do not bypass the gate — request approval or switch to an allowed approach.',
    fallback: 'Ask the user to approve the action or pick a permitted tool.',
  },
  {
    category: 'not-found',
    retryable: false,
    pattern: /\b404\b|not found|enoent|does not exist|unknown model/i,
    nextAction: 'Verify the model name or file path, correct it, then retry once.',
    fallback: 'Ask the user for the correct path/model or list the available options.',
  },
  {
    category: 'content-filter',
    retryable: false,
    pattern: /content[ _-]?filter|safety (?:filter|block)|blocked by (?:the )?(?:safety|policy)/i,
    nextAction: 'Rephrase the request to avoid the blocked content, then try again.',
    fallback: 'Ask the user to rephrase it or switch to a different model.',
  },
  {
    category: 'timeout',
    retryable: true,
    pattern: /etimedout|timeout|timed out|deadline exceeded/i,
    nextAction: 'Retry once with a smaller scope or a longer timeout.',
    fallback: 'Split the work into smaller steps or switch to a faster model.',
  },
  {
    category: 'network',
    retryable: true,
    pattern:
      /fetch failed|\bnetwork\b|enotfound|econnrefused|econnreset|socket hang ?up|eai_again|connection reset|offline/i,
    nextAction: 'Retry once; check the connection/proxy first.',
    fallback: 'Try a different provider endpoint or ask the user to verify the network/VPN.',
  },
  {
    category: 'bad-request',
    retryable: false,
    pattern:
      /\b400\b|invalid (?:argument|request|payload)|validation (?:error|failed)|malformed|unsupported parameter/i,
    nextAction: 'Fix the malformed argument/payload and retry once.',
    fallback: 'Ask the user for the correct input.',
  },
]

/**
 * Serves both a failure without any text and one that fits no rule. It has no pattern, so it
 * stands outside the table.
 */
const UNKNOWN: Advice = {
  category: 'unknown',
  retryable: false,
  nextAction: 'Inspect the raw error; retry once only if it looks transient, otherwise report it honestly.',
  fallback: 'Ask the user for more detail or try a different tool.',
}

/**
 * The keys are typed as unknown so that whatever an error holds as its status can be looked up.
 * Only numbers match: the string "429" finds nothing, and the message decides. A 403 counts as
 * auth here, not as permission, and the server errors count as network, which makes them
 * retryable.
 */
const BY_STATUS: ReadonlyMap<unknown, RecoveryCategory> = new Map([
  [400, 'bad-request'],
  [401, 'auth'],
  [403, 'auth'],
  [404, 'not-found'],
  [413, 'context-overflow'],
  [429, 'rate-limit'],
  [500, 'network'],
  [502, 'network'],
  [503, 'network'],
  [529, 'network'],
])

/** What helps beside the rest, by the name of the tool. */
const TOOL_ADVICE: readonly [tool: RegExp, advice: string][] = [
  [/edit|write|patch/i, ' Re-read the file and retry with an exact match.'],
  [/shell|terminal|execute/i, ' Split the command and check each subcommand/permission.'],
  [/lsp/i, ' Fall back to repo_map/find_refs and state LSP is unavailable.'],
  [/webfetch|websearch/i, ' Verify the URL/network or try the other web tool.'],
]

/** What to do about the failure of a tool or provider. */
export function errorRecoveryHint(error: unknown, toolName: string): RecoveryHint {
  // The cleaned name goes into the hint and is also what the tool patterns are tried on.
  const tool = cleanLine(toolName, 40) || 'unknown'
  // Null and undefined become an empty text, which ends in the next line.
  const message = stripAnsi(messageOf(error ?? '')).trim()
  // Returns before the tool patterns are tried, so this hint carries the general advice only.
  if (!message) return { ...UNKNOWN, tool, note: 'No usable error information was provided.' }

  // Only real Error objects are asked for a status; a plain object that has one is judged by its
  // message.
  const status = error instanceof Error && 'status' in error ? error.status : undefined
  const known = BY_STATUS.get(status)
  // With a known status the patterns are not tried at all: "unauthorized" with status 503 is
  // network. Without one, the order of the table decides: a text that fits both timeout and
  // network is a timeout, because that rule stands first.
  const rule = RECOVERY_RULES.find(({ category, pattern }) =>
    known ? category === known : pattern.test(message),
  )
  const { category, retryable, nextAction, fallback } = rule ?? UNKNOWN
  // Only the first fitting pattern counts, so a tool called "patch_shell" gets the advice on
  // editing. Each advice begins with a space because it is joined straight onto the sentence
  // before it; no match adds nothing.
  const advice = TOOL_ADVICE.find(([name]) => name.test(tool))?.[1] ?? ''
  // A status that the table lacks, such as 418, counts as reading from the text, even when no
  // pattern fits.
  const note = known
    ? `Classified from error status ${status}.`
    : 'Classified from the error text; advisory only, no action was taken.'
  return { category, retryable, tool, nextAction: nextAction + advice, fallback, note }
}
