import { messageOf } from '../../../../shared/base/messageOf.ts'
import type { MCPServerConfig } from '../../../../shared/mcp.ts'
import { describe, isRemote, McpAnswerError } from './contract.ts'

const MAX_LINE = 420
/** Of what a server answers: its words are all there is to go by. */
const MAX_ANSWER = 4000

interface Rule {
  signs: RegExp
  hint: string
  /** Also where the server itself has answered; other hints speak of the way to it. */
  ofAnswers?: true
  /** Nobody else has a command that could be missing. */
  ofStdio?: true
}

/** The first that fits the lower-cased text gives the hint. */
const RULES: Rule[] = [
  {
    signs: /timed out|timeout|etimedout/,
    hint: 'the server did not respond in time — first-run npx/uvx downloads are slow; check the command in Settings → MCP, run it manually, or raise its timeoutMs',
  },
  {
    signs: /enoent|spawn .*einval|not found|no such file|is not recognized/,
    hint: 'the command was not found — install it (or use its full path) in Settings → MCP; on Windows .cmd shims are wrapped automatically',
    ofStdio: true,
  },
  {
    signs: /econnrefused|fetch failed|network|enotfound/,
    hint: 'nothing is listening — start the server and check its URL',
  },
  {
    signs: /\b401\b|unauthori[sz]ed/,
    hint: 'authentication failed — sign in / check the token in Settings → MCP',
    ofAnswers: true,
  },
  {
    signs: /\b403\b|forbidden/,
    hint: 'access denied — check this server’s permissions',
    ofAnswers: true,
  },
  {
    signs: /\b404\b|not found/,
    hint: 'the endpoint was not found — check the URL/path in Settings → MCP',
  },
  {
    signs: /protocol.?version/,
    hint: 'protocol mismatch — the client retried older MCP revisions; update the server if it persists',
  },
  {
    signs: /quarantin|denied|blocked by the allow/,
    hint: 'open Settings → MCP to review this server/tool’s permissions',
  },
  {
    signs: /traceback|runtimeerror|exception|error:/,
    hint: 'the server crashed — open Settings → MCP → Test to read its stderr and check its command/args',
  },
  {
    signs: /^\s*$/,
    hint: 'open Settings → MCP → Test to see the server’s stderr',
  },
]

/** What a refused request means, by its status. */
const STATUS_HINTS: Record<number, string> = {
  401: 'authentication failed — check the OAuth/token settings for this server',
  403: "access denied — check this server's permissions",
  404: 'the URL or session was not found — check the endpoint path in the MCP server settings (an expired streamable-HTTP session is reinitialized automatically)',
  405: 'the server does not accept this MCP method at that URL',
  429: 'the server is rate-limiting requests — retry later',
}
const UNAVAILABLE = 'the server is temporarily unavailable — it will be retried'

export const statusHint = (status: number): string | undefined =>
  status >= 500 ? UNAVAILABLE : STATUS_HINTS[status]

/** What can be done when a request has met nobody. */
export const UNREACHED = 'check the URL and network connection'

/** One of them in a text is enough. */
const ALL_HINTS = [...RULES.map(({ hint }) => hint), ...Object.values(STATUS_HINTS), UNAVAILABLE, UNREACHED]

/** A failure as the user and the model read it: which server, what it says, and what can be done. */
export function mcpFriendlyError(server: MCPServerConfig, failure: unknown): string {
  const isAnswer = failure instanceof McpAnswerError
  // biome-ignore lint/suspicious/noControlCharactersInRegex: colours of a terminal
  const text = messageOf(failure).replace(/\x1b\[[\d;]*m|\r/g, '')
  const words = isAnswer ? cut(text.trim(), MAX_ANSWER) : cut(firstLine(text), MAX_LINE)
  const label = describe(server)
  const isNamed = /^(?:MCP\s|\[mcp\])/.test(words) || words.includes(label)
  const hint = hintFor(text, server, isAnswer)
  return `${isNamed ? '' : `MCP ${label}: `}${words || 'the connection failed'}${hint ? ` — ${hint}` : ''}`
}

function hintFor(text: string, server: MCPServerConfig, isAnswer: boolean): string {
  if (ALL_HINTS.some((hint) => text.includes(hint))) return ''
  const lowered = text.toLowerCase()
  const fits = ({ signs, ofAnswers, ofStdio }: Rule) =>
    (ofAnswers || !isAnswer) && (!ofStdio || !isRemote(server)) && signs.test(lowered)
  return RULES.find(fits)?.hint ?? ''
}

const firstLine = (text: string): string =>
  text
    .split('\n')
    .map((line) => line.trim())
    .find(Boolean) ?? ''

const cut = (text: string, limit: number): string =>
  text.length > limit ? `${text.slice(0, limit)}… [truncated]` : text

/** A shorter value would be found in ordinary words. */
const SHORTEST_SECRET = 4

/** What a server prints or refuses with, without the keys that it was given. */
export function withoutOwnSecrets({ env = {}, headers = {} }: MCPServerConfig, text: string): string {
  const given = [...Object.values(env), ...Object.values(headers)].map(String)
  // "Bearer <token>": the token stands alone elsewhere.
  const secrets = given.flatMap((value) => [value, ...value.split(/\s+/).slice(1)])
  return secrets
    .filter((secret) => secret.trim().length >= SHORTEST_SECRET)
    .sort((a, b) => b.length - a.length)
    .reduce((clean, secret) => clean.replaceAll(secret, '[REDACTED]'), text)
}
